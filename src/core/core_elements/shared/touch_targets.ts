import { GroupItem } from '@/core/core_elements/shared/group_item_node';
import { key_of } from '@/core/core_elements/shared/lists';
import type { ElementInstance } from '@/core/element_instance';
import * as k_object from '@/u/shared/k_object';

/** What a finger is on: an element and, in the cells of lists, what these show. */
export interface Target {
  instance: ElementInstance;
  things: unknown[];
}

export function target_of(instance: ElementInstance): Target {
  const things: unknown[] = [];
  for (let at: ElementInstance | null | undefined = instance; at; at = at.parent()) {
    if (at.element instanceof GroupItem) things.push(key_of(at.element.shown));
  }
  return { instance, things };
}

export const is_same_target = (a: Target, b: Target): boolean =>
  a.instance === b.instance && k_object.compare(a.things, b.things);

/** Milliseconds and points within which two taps count as one that was repeated. */
const SOON = 500;
const NEAR = 24;

let last: { target: Target; x: number; y: number; time: number } | undefined;

/**
 * Whether a tap only repeats the last one, and hits what has come to that place since: the next row
 * of a list, or a button of the next view. Nobody can have meant that.
 */
export function is_repeated_elsewhere(target: Target, x: number, y: number): boolean {
  const time = Date.now();
  const is_repeated =
    !!last && time - last.time < SOON && Math.hypot(x - last.x, y - last.y) < NEAR;
  const is_elsewhere = !!last && is_repeated && !is_same_target(last.target, target);
  // A third tap still repeats the first.
  last = { target: is_elsewhere && last ? last.target : target, x, y, time };
  return is_elsewhere;
}
