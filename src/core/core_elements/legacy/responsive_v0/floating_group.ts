/*
 * Positions a floating group in one of two ways: as an ordinary element among its neighbours, or
 * held at the edges of the window. The second needs run or responsive mode and a page as direct
 * parent; its vertical place is set first, then its horizontal one, either once or anew with each
 * width of the container. Apart from that, movements of the children arrive as messages, are kept
 * in the instance's state and change the height from there. Groups held at both top and bottom
 * take no part in this.
 */
import $ from 'jquery';
import { FLOATING_GROUP_ZINDEX_OFFSET, POPUP_ZINDEX } from '@/constants/runmode';
import { get_container_width } from '@/lang/evaluation/element_edit_eval';
import { WaitFor } from '@/u/shared/async/k_async';
import { is_debug_mode } from '@/u/shared/run_environment';
import { cover_edge, follow_parallax } from '@/web/elements/floating_group';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { resize_container_width } from '../../shared/resize_container_width';
import type { LegacyElementModification } from './element_modifications';
import { fit_across } from './fit_across';

/**
 * Added to the distance from the bottom in debug mode: a group drawn 40 above the page's end is
 * then held at 90.
 */
const DEBUGGER_HEIGHT = 50;

const is_held_on_both_sides = ({ element }: WebElementInstance): boolean =>
  element.get_static_property('floating_reference') === 'both';

/** Below popups, however deep the first of them lies. */
function layer({ element }: WebElementInstance): number {
  // The element's own z-index is not added in this case.
  if (element.get_static_property('float_zindex') === 'back') return 0;
  const greyout = $('.greyout').first();
  const popups = greyout.length ? Number.parseInt(greyout.css('z-index'), 10) : POPUP_ZINDEX;
  const base = popups - FLOATING_GROUP_ZINDEX_OFFSET;
  // A base that isn't above 0 becomes 2. This also covers a greyout whose z-index is `auto`, which
  // parses to NaN and fails the comparison.
  return (base > 0 ? base : 2) + (element.get_zindex() ?? 0);
}

function resize(instance: WebElementInstance, width: number): void {
  WaitFor(instance.get_children_drawn_key(), () => resize_container_width(instance, width));
}

/** Where it was drawn, among the elements around it. */
function place_as_drawn(canvas: JQuery, instance: WebElementInstance): void {
  const { element, legacy_container: container } = instance;
  container.add_to_instances(instance);
  container.get_canvas()?.append(canvas);
  instance.wait_for_visible_lite(() => {
    const [left, top] = [element.get_left(), element.get_top()];
    const [width, height] = [element.get_width(), element.get_height()];
    canvas.css({ position: 'absolute', left, top, width, height });
    resize(instance, width);
  });
}

/** Its distance from the edge of the window that it is held at. */
function place_down(instance: WebElementInstance, follows_page: boolean): JQuery.PlainObject {
  const { element } = instance;
  const [top, height] = [element.get_top(), element.get_height()];
  const below = (element.parent()?.get_height() ?? 0) - top - height;
  const bottom = below + (is_debug_mode() ? DEBUGGER_HEIGHT : 0);
  const position = instance.run_mode() ? 'fixed' : 'absolute';
  const reference: unknown = element.get_static_property('floating_reference');
  if (reference === 'top') return { position, height, top };
  if (reference === 'bottom') return { position, height, bottom };
  // No height is given here: top and bottom together determine it, and content that is taller
  // scrolls inside.
  if (reference === 'both' && follows_page) return { position, top, bottom, 'overflow-y': 'auto' };
  return { position: 'absolute', height, top };
}

/** On a page that doesn't follow its window. */
function place_across({ element }: WebElementInstance): JQuery.PlainObject {
  const [left, width] = [element.get_left(), element.get_width()];
  const page_width = element.parent()?.get_width() ?? 0;
  const reference: unknown = element.get_static_property('floating_reference_horizontal');
  if (reference === 'left') return { width, left };
  if (reference === 'right') return { width, right: page_width - left - width };
  // Keeps the distance from the middle of the page: drawn at 300 on a page of 1000, the margin is
  // -200, so at a width of 1200 the group starts at 600 - 200 = 400.
  return { width, left: '50%', 'margin-left': left - page_width / 2 };
}

/** As its page gets narrower it shrinks, and then its distance from the edge does. */
function follow_container(canvas: JQuery, instance: WebElementInstance): void {
  const { element, legacy_container: container } = instance;
  const page = element.parent();
  // Read once and kept, so each fit starts from the drawn sizes and not from the result of the
  // last one.
  const drawn = {
    width: element.get_width(),
    least: element.get_min_width(),
    most: element.get_max_width(),
    left: element.get_left(),
    page_width: page ? get_container_width(page) : 0,
  };
  const side =
    element.get_static_property('floating_reference_horizontal_resp') === 'right'
      ? 'right'
      : 'left';
  const fit = (available: number) => {
    const { width, ...sides } = fit_across(drawn, available);
    // Only the side that it is held at is written; the other follows from the width.
    canvas.css({ width, [side]: sides[side] });
    resize(instance, width);
  };
  container.on?.('resize_width', fit);
  // It has to be the same function that was passed to `on`, or the listener would outlive the
  // group.
  instance.on_destroy(() => container.removeListener?.('resize_width', fit));
  // While the container has no width yet, the drawn page width stands in, which leaves nothing to
  // take or give.
  WaitFor(container.ready_key(), () => fit(container.container_width ?? drawn.page_width));
}

/** A group of an older page that keeps its place in the window while the page scrolls. */
export const floating_group: LegacyElementModification = {
  position_canvas(canvas, instance) {
    const { element } = instance;
    const is_shown = instance.run_mode() || instance.responsive_mode();
    if (!is_shown || element.parent()?.type() !== 'Page') {
      place_as_drawn(canvas, instance);
      return;
    }
    // Both are needed: a responsive page with a fixed width still gets the fixed horizontal
    // placing.
    const follows_page =
      !!element.root()?.use_responsive_algorithm() &&
      !element.parent()?.get_static_property('fixed_width');
    instance.wait_for_visible_lite(() => {
      // In run mode the group hangs on the body, outside its container's node.
      const around = instance.run_mode() ? document.body : instance.legacy_container.get_canvas();
      canvas.appendTo(around ?? document.body).addClass('floating-group');
      canvas.css({ 'z-index': layer(instance), ...place_down(instance, follows_page) });
      if (follows_page) follow_container(canvas, instance);
      else {
        canvas.css(place_across(instance));
        resize(instance, element.get_width());
      }
      cover_edge(instance);
      follow_parallax(instance);
    });
    // Removing the container's node would not take along a canvas that hangs on the body.
    instance.on_destroy(() => canvas.remove());
  },

  register(instance) {
    if (is_held_on_both_sides(instance)) return;
    // An undefined movement is stored as null, which the height below ignores.
    instance.on_message('child_movement', (movement) =>
      instance.state('child_movement_delta', movement ?? null),
    );
  },

  initialize(instance) {
    if (is_held_on_both_sides(instance)) return;
    instance.autorun(() => {
      const movement = instance.state('child_movement_delta') ?? null;
      // Zero must pass: after a movement of 30 on a drawn height of 200 it brings 230 back to 200.
      if (movement === null) return;
      instance.drawn_node?.css('height', instance.element.get_height() + movement);
    });
  },
};
