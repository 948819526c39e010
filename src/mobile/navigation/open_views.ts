import { HOUR_MS } from '@/constants/time';
import { holds_input } from '@/core/core_elements/shared/inputs/states';
import { is_sheet } from '@/core/core_elements/shared/sheets';
import type { ElementInstance } from '@/core/element_instance';
import { or_throw } from '@/lib';
import { catch_up } from '@/u/shared/async/autorun';

/**
 * Workflows speak to the view on which they began, also when their user has left it by then. So it is
 * known which views are open, and which of them has the focus and can act for one that has closed.
 */
const open = new Set<ElementInstance>();
let focused: ElementInstance | undefined;

type Callback = (page: ElementInstance) => void;
let waiting: Callback[] = [];

export const is_open = (page: ElementInstance): boolean => open.has(page);

/** After so long nobody remembers where he was. A display on a wall may never be touched. */
const FORGOTTEN_AFTER = 4 * HOUR_MS;
let touched_at = Date.now();
export function note_touch(): void {
  touched_at = Date.now();
}

/**
 * Whether a restart would take something from its user: what he has typed, where he is, such as the page
 * on which he pays, or what he has made of the first view, as who fills a basket there.
 */
export function views_are_in_use(): boolean {
  if ([...open].some(holds_input)) return true;
  // The device's clock may be set back.
  if (Math.abs(Date.now() - touched_at) > FORGOTTEN_AFTER) return false;
  const first = or_throw().app().get_public_setting('initial_mobile_view');
  return focused?.element.id() !== first || [...open].some(is_changed);
}

/** A state without a value has its default, and a sheet is open while it is shown. */
function is_changed(instance: ElementInstance): boolean {
  const { element, _states } = instance;
  if (is_sheet(element) && instance._is_visible_me) return true;
  for (const [name, state] of _states ?? []) {
    if (name.startsWith('custom.') && state.dangerously_peek() != null) return true;
  }
  return instance.current_children.some(is_changed);
}

export function view_opens(page: ElementInstance): void {
  open.add(page);
}

export function view_closes(page: ElementInstance): void {
  open.delete(page);
  if (page === focused) focused = undefined;
}

/** All make way for a new first view. */
export function all_close(): void {
  open.clear();
  focused = undefined;
}

export function gets_focus(page: ElementInstance): void {
  if (!is_open(page)) return;
  focused = page;
  const callbacks = waiting;
  waiting = [];
  for (const callback of callbacks) callback(page);
}

/** Calls back at once if a view has the focus, else as soon as one has. */
export function with_focused_view(callback: Callback): void {
  if (focused) callback(focused);
  else waiting.push(callback);
}

/** Makes a step that gives the focus to another view, and settles when that has it. */
export function move_focus(step: () => void): Promise<void> {
  focused = undefined;
  catch_up();
  step();
  return new Promise((settle) => with_focused_view(() => settle()));
}
