import type { AuthorValue } from '@/lang/contracts/values';
import { perform_animate_in, perform_animate_out, stop_effect } from '../effects';
import type { WebElementInstance } from './WebElementInstance';

/** Newer pages keep the room of a hidden element, unless its layout lets it collapse. */
export const hidden_css = ({ element }: WebElementInstance): JQuery.PlainObject =>
  element.is_responsive_v1() ? { visibility: 'hidden', display: null } : { display: 'none' };

/** Types whose elements are as large as their texts. */
const sized_by_text = new Set(['Text', 'Link', 'Button', 'Checkbox']);

/** Whether its text is needed for the room that it keeps while it, or something around it, is hidden. */
export function is_measured_unseen(instance: WebElementInstance): boolean {
  const { element } = instance;
  if (!instance.run_mode() || !sized_by_text.has(element.type())) return false;
  if (!element.is_responsive_v1()) return false;
  let place: WebElementInstance | null | undefined = instance;
  while (place && (place._is_visible_me || !place.element.no_size_when_hidden())) {
    place = place.parent();
  }
  return !place;
}

/** For what an element consists of: nothing is worked out for one that nobody has seen or measures. */
export function wait_for_use(instance: WebElementInstance, callback: () => void): void {
  if (is_measured_unseen(instance)) callback();
  else instance.wait_for_visible_lite(callback);
}

export function display_node(instance: WebElementInstance): void {
  if (!instance.element.is_responsive_v1()) instance.drawn_node?.css('display', '');
  else if (!instance.rendering_using_solid()) instance.drawn_node?.css('visibility', '');
}

export function hide_node(instance: WebElementInstance): void {
  if (!instance.rendering_using_solid()) instance.drawn_node?.css(instance.get_hidden_css());
}

/** How an element is shown whose type has no way of its own. */
export function do_show_by_default(
  instance: WebElementInstance,
  fields: AuthorValue,
  animation: AuthorValue,
  animate: boolean,
): void {
  if (animate) {
    perform_animate_in(instance, fields, animation);
    return;
  }
  stop_effect(instance);
  instance._is_visible_me = true;
  instance._display_me();
  instance._update_visible();
}

export function do_hide_by_default(
  instance: WebElementInstance,
  fields: AuthorValue,
  animation: AuthorValue,
  animate: boolean,
): void {
  if (animate) {
    instance.with_canvas(() => {
      if (instance._has_been_hidden) perform_animate_out(instance, fields, animation);
    });
    return;
  }
  stop_effect(instance);
  instance._hide_me();
  instance._is_visible_me = false;
  instance._update_visible();
}

export function do_show(
  instance: WebElementInstance,
  fields: AuthorValue,
  animation: AuthorValue,
  animate: boolean,
): void {
  instance.with_canvas(() => {
    if (instance._has_been_hidden === false && !animate) return;
    const is_first = instance._has_been_hidden === null;
    instance._has_been_hidden = false;
    const { E } = instance.element;
    if (E.do_show) E.do_show(instance, fields, animation, animate, is_first);
    else do_show_by_default(instance, fields, animation, animate);
  });
}

/** Counts at once, also for an element that is still to be drawn. */
export function do_hide(
  instance: WebElementInstance,
  fields: AuthorValue,
  animation: AuthorValue,
  animate: boolean,
): void {
  if (instance._has_been_hidden && !animate) return;
  // Who was seen from the start was never shown by anybody.
  const is_first = instance._has_been_hidden === null && !instance.has_been_visible;
  instance._has_been_hidden = true;
  const { E } = instance.element;
  if (E.do_hide) E.do_hide(instance, fields, animation, animate, is_first);
  else do_hide_by_default(instance, fields, animation, animate);
}
