import type { TellText } from '../runtime/host.ts';

type Event = Parameters<TellText>;

/** What a run has told. Whoever joins it later hears all from the beginning. */
export class ToldEvents {
  /** The steps that are done, named as in the events. */
  readonly steps = new Set<string>();
  private readonly events: Event[] = [];
  private readonly listeners: TellText[] = [];

  readonly tell: TellText = (step, event) => {
    if (JSON.parse(event).data.type === 'stepRes') this.steps.add(step);
    this.events.push([step, event]);
    for (const listener of this.listeners) listener(step, event);
  };
  follow(listener: TellText): void {
    for (const event of this.events) listener(...event);
    this.listeners.push(listener);
  }
}
