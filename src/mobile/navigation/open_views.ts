import { holds_input } from '@/core/core_elements/shared/inputs/states';
import type { ElementInstance } from '@/core/element_instance';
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

export const views_hold_input = (): boolean => [...open].some(holds_input);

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
