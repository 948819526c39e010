/*
 * Keeps two kinds of size for an element: a stored one, held in a box that set_height may
 * overwrite, and a measured one, written to the states current_width and current_height. Measuring
 * needs both a call of setup_sizing and a drawn node; observe_canvas does nothing until it finds
 * the two. Observers and listeners begun here end when the instance is destroyed.
 */
import $ from 'jquery';
import { observe, unobserve } from '@/client/resize_observer';
import type { Dimension } from '@/core/element_instance';
import { preset_state } from '@/core/element_instance/states';
import { BoxClass } from '@/u/shared/async/autorun';
import type { HeightOptions } from '../containers';
import { debounce } from '../debounce';
import type { WebElementInstance } from './WebElementInstance';

/** What the older layouts made of the element's stored size. */
export function dimension_box(
  instance: WebElementInstance,
  dimension: Dimension,
  value?: number,
): number {
  const { element } = instance;
  instance._dimension_boxes ??= {};
  const boxes = instance._dimension_boxes;
  // The stored size is read only when the box is made; from then on the box gives what was last
  // set.
  boxes[dimension] ??= new BoxClass(
    dimension === 'width' ? element.get_width() : element.get_height(),
  );
  if (value !== undefined) boxes[dimension].set(value);
  return boxes[dimension].get();
}

export function set_height(
  instance: WebElementInstance,
  height: number,
  options?: HeightOptions,
): void {
  if (instance.destroy_started()) return;
  instance._dimension_box('height', height);
  if (instance.container) instance.container.set_height(instance, height, options);
  else instance.drawn_node?.css('height', height);
}

/** The size of most elements is nobody's concern: this begins with the first who asks for it. */
export function setup_sizing(instance: WebElementInstance): void {
  if (instance._sizing_setup) return;
  // Has to be set before the call below, since observe_canvas gives up without it.
  instance._sizing_setup = true;
  const { drawn_node } = instance;
  const stands = !!drawn_node?.[0]?.isConnected;
  // A node outside the document can't be measured, so both states begin at 0.
  preset_state(instance, 'current_width', (stands && drawn_node.outerWidth()) || 0);
  preset_state(instance, 'current_height', (stands && drawn_node.outerHeight()) || 0);
  instance._observe_canvas();
}

export function observe_canvas(instance: WebElementInstance): void {
  const node = instance.drawn_node?.[0];
  if (!instance._sizing_setup || !node) return;
  const tell = debounce(
    ({ borderBoxSize: [box] }: ResizeObserverEntry) => {
      // The border box counts padding and border, as outerWidth does above. An entry with an empty
      // list falls back to the offset sizes.
      instance.state('current_width', box?.inlineSize ?? node.offsetWidth);
      instance.state('current_height', box?.blockSize ?? node.offsetHeight);
    },
    { wait: 50, max_wait: 100, leading: true },
  );
  observe(node, tell);
  instance.on_destroy(() => {
    unobserve(node);
    // A call still held back could otherwise write states after the instance is gone.
    tell.cancel();
  });
}

/** Calls back with each new width of the window, or of the editor's preview of one. */
export function on_resize(instance: WebElementInstance, callback: (width: number) => void): void {
  if (!instance.element.root()?.use_responsive_algorithm()) return;
  if (instance.run_mode()) {
    const event = `resize.${instance.element.type()}-${instance.toUniqueString()}`;
    const hear = () => {
      const width = $(window).width() as number;
      // The window also tells of a change in height alone: going from 1200 by 800 to 1200 by 600
      // stops here.
      if (width === instance._old_width) return;
      instance._old_width = width;
      callback(width);
    };
    $(window).on(event, hear);
    instance.on_destroy(() => void $(window).off(event, hear));
  } else if (instance.responsive_mode()) {
    const { container } = instance;
    container?.on?.('resize_width', callback);
    instance.on_destroy(() => container?.removeListener?.('resize_width', callback));
  }
}
