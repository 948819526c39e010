import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { Watcher } from '@/u/shared/async/autorun';

/**
 * To be called when a cell shows another item: what users and workflows did to the last one's
 * elements is undone, down to the cells of lists in there. The inputs know by themselves.
 */
export function begin_anew(instance: ElementInstance): void {
  reset_states(instance);
  for (const child of instance.current_children) {
    reset_visibility(child);
    if (child.element.type() === 'GroupItem') child.message('reset_group', true);
    begin_anew(child);
  }
}

/** A custom state without a value has its default. */
function reset_states(instance: ElementInstance): void {
  const { _states } = instance;
  if (!_states) return;
  for (const state of instance.element.element_custom_states()) {
    if (_states.has(state.name())) instance.state(state.name(), null);
  }
  // Whoever holds it holds what is gone.
  if (_states.get('is_pressed')?.dangerously_peek() === true) instance.state('is_pressed', false);
}

/**
 * Workflows may have shown or hidden the element, whatever its property says. One whose property still
 * loads follows it by itself as soon as it has. What was opened above the page closes, but for alerts,
 * which end by themselves.
 */
function reset_visibility(instance: ElementInstance): void {
  const { element } = instance;
  if (instance._has_been_hidden === null || element.type() === 'Alert') return;
  const watcher = Watcher(
    () => evaluate_property(instance, 'is_visible') ?? element.is_visible_on_page_load(),
  );
  const [is_ready, value] = watcher.get_current(true);
  watcher.destroy();
  if (!is_ready) return;
  if (value && !instance._is_visible_me) instance.do_show();
  if (!value && instance._is_visible_me) instance.do_hide();
  // Of one that stands on a web page its effects ask whether it has been shown before.
  if (!instance.is_drawn) instance._has_been_hidden = null;
}
