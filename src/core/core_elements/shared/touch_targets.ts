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
 * of a list, or a button of the next view. Nobody can have meant that. Where `is_at` can tell that the
 * last target is still there, somebody has moved on to its neighbour.
 */
export function is_repeated_elsewhere(
  target: Target,
  x: number,
  y: number,
  near = NEAR,
  is_at: (instance: ElementInstance, x: number, y: number) => boolean = () => false,
): boolean {
  const time = Date.now();
  const before = last;
  const is_elsewhere =
    !!before &&
    time - before.time < SOON &&
    Math.hypot(x - before.x, y - before.y) < near &&
    !is_same_target(before.target, target) &&
    !(is_current(before.target) && is_at(before.target.instance, before.x, before.y));
  // A third tap still repeats the first.
  last = { target: is_elsewhere ? before.target : target, x, y, time };
  return is_elsewhere;
}

/** Whether its row still shows the same. */
const is_current = (target: Target): boolean => is_same_target(target, target_of(target.instance));
