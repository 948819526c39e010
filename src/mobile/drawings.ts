import type { ReactNode } from 'react';
import type { ElementInstance } from '@/core/element_instance';
import { traits_of } from './element_notes';

/** What was drawn last of an element. Its instance keeps it, for as long as nothing of it changes. */
export interface Drawn {
  /** Nothing once it has to be drawn again. */
  node: ReactNode | undefined;
  /** What the draw depends on. */
  conditions: number;
  /** Whether it has no component of its own. What it holds is then drawn with it. */
  is_within: boolean | undefined;
  /** Whether it is on the screen as it was drawn, and so is all that is drawn with it. */
  is_shown: boolean;
}

export const drawn_of = (instance: ElementInstance | null | undefined) =>
  instance?.drawn as Drawn | undefined;

/** What an instance's listener hears of: one bit for each. */
export const conditions = ({ _is_visible_me, asked }: ElementInstance): number =>
  Number(_is_visible_me) + 2 * asked;

/** Has the element drawn again, and what it is drawn with, but nothing in it. */
function forget(instance: ElementInstance): void {
  let at: ElementInstance | null | undefined = instance;
  do {
    const drawn = drawn_of(at);
    if (drawn) Object.assign(drawn, { node: undefined, is_shown: false });
    at = at.parent();
  } while (at && drawn_of(at)?.is_within);
}

/** The elements that one component draws: it tells their instances of it, and hears of their changes. */
export class Drawings {
  /** Those without a component whose size somebody asks for. */
  measured: readonly ElementInstance[] = [];
  private outer: readonly ElementInstance[] = [];
  private is_outdated = false;
  private readonly redraw: () => void;

  constructor(redraw: () => void) {
    this.redraw = redraw;
  }

  private readonly hear = (changed: ElementInstance): void => {
    this.measure(changed);
    forget(changed);
    // It may be told while another component is drawn, when this one must not be.
    queueMicrotask(this.redraw);
  };

  /** To be called when what was drawn last is on the screen, with those that nothing here holds. */
  show(instances: readonly ElementInstance[]): void {
    if (instances !== this.outer) {
      for (const instance of this.outer) if (!instances.includes(instance)) this.remove(instance);
      this.outer = instances;
    }
    for (const instance of instances) this.enter(instance);
    if (!this.is_outdated) return;
    this.is_outdated = false;
    this.redraw();
  }

  leave(): void {
    for (const instance of this.outer) this.remove(instance);
    this.outer = [];
  }

  private enter(instance: ElementInstance): void {
    const drawn = drawn_of(instance);
    // Another component may have drawn it until now, which goes later.
    if (!drawn || (drawn.is_shown && instance.listener === this.hear)) return;
    drawn.is_shown = true;
    const is_there = drawn.node !== null;
    if (drawn.is_within) {
      for (const child of instance.current_children) {
        if (is_there) this.enter(child);
        else this.remove(child);
      }
    }
    instance.listener = this.hear;
    if (!traits_of(instance.element).draws_own_children) instance.mark_children_drawn();
    instance.mark_skeleton_ready();
    instance.mark_component(is_there);
    if (instance.asked && this.measure(instance)) this.is_outdated = true;
    if (conditions(instance) === drawn.conditions) return;
    forget(instance);
    this.is_outdated = true;
  }

  private measure(instance: ElementInstance): boolean {
    const is_new =
      instance.is_asked('run_on_layout') &&
      !!drawn_of(instance)?.is_within &&
      !this.measured.includes(instance);
    if (is_new) this.measured = [...this.measured, instance];
    return is_new;
  }

  private remove(instance: ElementInstance): void {
    if (instance.listener !== this.hear) return;
    const drawn = drawn_of(instance);
    if (drawn?.is_within) for (const child of instance.current_children) this.remove(child);
    if (drawn) drawn.is_shown = false;
    instance.listener = undefined;
    instance.mark_component(false);
    if (this.measured.length) this.measured = this.measured.filter((one) => one !== instance);
  }
}
