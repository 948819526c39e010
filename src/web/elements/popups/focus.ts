import { is_same_target, type Target, target_of } from '@/core/core_elements/shared/touch_targets';
import type { ElementInstance } from '@/core/element_instance';
import { LUID } from '@/u/shared/ids';
import { instance_at, nearest_instance } from '@/web/instance/canvas';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { standing_in_body } from './greyout';
import { get_top_layer } from './layers';

/*
 * While a popup is open, the keyboard and screen readers stay in it: what lies behind it rests. Then the
 * focus returns to where it was.
 */

interface Origin {
  node: HTMLElement;
  /** The row of a list may show another thing by then. */
  target: Target | undefined;
}

const origins = new WeakMap<WebElementInstance, Origin>();
let resting: readonly Element[] = [];

const is_within = (instance: ElementInstance, holder: ElementInstance): boolean => {
  for (let at: ElementInstance | null | undefined = instance; at; at = at.parent()) {
    if (at === holder) return true;
  }
  return false;
};

/** Alerts speak to whoever is there. What stands for no element may belong to the popup. */
function lies_behind(node: Element, popup: WebElementInstance): boolean {
  const instance = instance_at(node);
  if (!instance || instance.element.type() === 'Alert' || is_within(instance, popup)) return false;
  return !popup.drawn_node?.[0] || !node.contains(popup.drawn_node[0]);
}

/** To be called when another popup is on top, or none. */
function rest_behind_top(): void {
  const top = get_top_layer();
  for (const node of resting) node.removeAttribute('inert');
  resting = top ? standing_in_body().filter((node) => lies_behind(node, top)) : [];
  for (const node of resting) node.setAttribute('inert', '');
}

/** Of a popup that opens. */
export function take_focus(popup: WebElementInstance): void {
  const canvas = popup.drawn_node?.[0];
  const { activeElement: node } = document;
  if (node instanceof HTMLElement && !canvas?.contains(node)) {
    const instance = nearest_instance(node);
    origins.set(popup, { node, target: instance && target_of(instance) });
    // A field tells what was typed in it.
    node.blur();
  }
  rest_behind_top();
  canvas?.setAttribute('role', 'dialog');
  canvas?.setAttribute('aria-modal', 'true');
  popup._set_immediate(() => enter(popup));
}

/** Whether somebody is at work in a popup that is open, or in a calendar that he has opened from there. */
export const is_busy = (popup: WebElementInstance): boolean =>
  document.activeElement !== document.body && document.activeElement !== popup.drawn_node?.[0];

/** Unless somebody is in there already. */
export function enter(popup: WebElementInstance): void {
  const canvas = popup.drawn_node?.[0];
  if (!canvas) return;
  name_dialog(canvas);
  if (is_busy(popup) || get_top_layer() !== popup) return;
  if (!canvas.hasAttribute('tabindex')) canvas.tabIndex = -1;
  canvas.focus({ preventScroll: true });
}

/** By the first words in it. */
function name_dialog(canvas: HTMLElement): void {
  const words = canvas.querySelector('.Text');
  if (!words) return;
  words.id ||= LUID();
  canvas.setAttribute('aria-labelledby', words.id);
}

/** Of a popup that has closed. */
export function give_focus_back(popup: WebElementInstance): void {
  rest_behind_top();
  const origin = origins.get(popup);
  origins.delete(popup);
  const { activeElement } = document;
  const is_free =
    activeElement === document.body || !!popup.drawn_node?.[0]?.contains(activeElement);
  if (!origin || !is_free) return;
  const { node, target } = origin;
  if (!target || is_same_target(target, target_of(target.instance))) {
    node.focus({ preventScroll: true });
  }
}
