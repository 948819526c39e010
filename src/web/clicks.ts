import { is_repeated_elsewhere, target_of } from '@/core/core_elements/shared/touch_targets';
import type { ElementInstance } from '@/core/element_instance';
import type { WebElementInstance } from './instance/WebElementInstance';

/*
 * A page changes while people click on it: others add a row, or a popup goes. A click counts only where
 * it hits what its user can have meant.
 */

/** Pixels within which two clicks count as one that was repeated. */
const NEAR_MOUSE = 4;
const NEAR_FINGER = 24;
/** Milliseconds in which nobody sees a change and decides what to press. */
const TIME_TO_SEE = 150;

/** When the button, or a finger, went down last. */
let pressed_at = 0;

let is_touched = false;
/** Whether this page's user has done anything yet. Browsers count what he did on the page before, too. */
export const was_touched = (): boolean => is_touched;

export function follow_presses(): void {
  const hear = ({ timeStamp, type }: Event) => {
    is_touched = true;
    if (type === 'pointerdown') pressed_at = timeStamp;
  };
  // Whoever has the page read to him, or speaks to it, presses neither a button nor a key.
  for (const event of ['pointerdown', 'keydown', 'click']) {
    addEventListener(event, hear, { capture: true, passive: true });
  }
}

const arrivals = new WeakMap<ElementInstance, number>();

/** To be called for a cell that now stands, with its item, where another item was. */
export const note_arrival = (cell: ElementInstance): void =>
  void arrivals.set(cell, performance.now());

function has_just_come(instance: ElementInstance): boolean {
  // Programs that try out a page are faster than its users.
  const seen_since = pressed_at - (navigator.webdriver ? 0 : TIME_TO_SEE);
  for (let at: ElementInstance | null | undefined = instance; at; at = at.parent()) {
    if ((arrivals.get(at) ?? 0) > seen_since) return true;
    // What was opened above the page doesn't move with its row.
    if (at.element.goes_on_document()) return false;
  }
  return false;
}

/** Whether the node of the element is what can be seen there. */
const is_at = (instance: ElementInstance, x: number, y: number): boolean =>
  !!(instance as WebElementInstance).drawn_node?.[0]?.contains(document.elementFromPoint(x, y));

/** Whether nobody can have meant the element with this click. */
export function is_stray(instance: ElementInstance, event: Event): boolean {
  // It is seen until its effect has ended.
  if (!instance.is_visible(true)) return true;
  const { detail, clientX, clientY, pointerType } = event as PointerEvent;
  // Keys press what has the focus, wherever that is.
  if (!detail) return false;
  const near = pointerType === 'touch' ? NEAR_FINGER : NEAR_MOUSE;
  const is_repeated = is_repeated_elsewhere(target_of(instance), clientX, clientY, near, is_at);
  return is_repeated || has_just_come(instance);
}
