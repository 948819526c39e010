import type { TellText } from './workflows/host.ts';

type Event = Parameters<TellText>;

/** What a run has told. Whoever joins it later hears all from the beginning. */
export class ToldEvents {
  private readonly events: Event[] = [];
  private readonly listeners: TellText[] = [];

  readonly tell: TellText = (...event) => {
    this.events.push(event);
    for (const listener of this.listeners) listener(...event);
  };
  follow(listener: TellText): void {
    for (const event of this.events) listener(...event);
    this.listeners.push(listener);
  }
}
