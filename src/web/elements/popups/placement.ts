import $ from 'jquery';
import { add_layout_resizing_key } from '@/core/core_elements/core_elements_utilities/layout_resizing';
import { resize_container_width } from '@/core/core_elements/shared/resize_container_width';
import { is_on_mobile_or_tablet } from '@/u/client/device';
import { autorun_top } from '@/u/shared/async/autorun';
import { WaitFor } from '@/u/shared/async/k_async';
import { on_wrapped_web_app } from '@/u/shared/run_environment';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { set_body_overflow } from './layers';

/*
 * A popup stands in the window, and the page behind it stays still. One that is too high for the window
 * stands on the page instead, which then scrolls with it.
 */

const TOP_ON_PHONE = 20;
const TOP_ON_PAGE = 50;

/** The higher a popup, the closer to the edge it begins. In pixels. */
export function get_popup_top(
  instance: WebElementInstance,
  height: number = instance.element.get_height(),
): number {
  if (is_on_mobile_or_tablet()) return TOP_ON_PHONE;
  const room = $(window).height() as number;
  if (height > room - 100) return 30;
  return height > room - 200 ? 50 : 100;
}

/** Places the popup for its height, which is measured unless it is given. */
export function get_popup_positioning(instance: WebElementInstance, given_height?: number): void {
  const canvas = instance.drawn_node;
  if (instance._has_been_hidden || !canvas) return;
  const height = given_height ?? canvas.outerHeight() ?? 0;
  const top = get_popup_top(instance, height);
  const first_scroll: number | null = instance.state('has_been_absolutely_positioned') ?? null;
  const stands_on_page = first_scroll !== null || height > innerHeight - top + 10;
  instance.state('body_positioning', stands_on_page ? 'visible' : 'hidden');
  hold_touches(stands_on_page ? undefined : instance);
  set_body_overflow();
  if (!stands_on_page) {
    canvas.css({ position: 'fixed', top });
    return;
  }
  if (first_scroll === null) instance.state('has_been_absolutely_positioned', scrollY);
  canvas.css({ position: 'absolute', top: (first_scroll ?? scrollY) + TOP_ON_PAGE });
}

const holds_list = ({ children }: WebElementInstance): boolean =>
  children.some((child) => child.element.type() === 'RepeatingGroup' || holds_list(child));

const hold = (event: Event) => event.preventDefault();

/** Pages within an app of their own scroll by touch whatever their style says, and so do lists. */
export function hold_touches(popup?: WebElementInstance): void {
  removeEventListener('touchmove', hold);
  if (!popup || !on_wrapped_web_app() || holds_list(popup)) return;
  addEventListener('touchmove', hold, { passive: false });
}

/** Places it anew when its own height changes, or that of the window. */
export function follow_heights(instance: WebElementInstance): void {
  let last: number | undefined;
  const resize = () => {
    if (innerHeight === last) return;
    last = innerHeight;
    get_popup_positioning(instance);
  };
  addEventListener('resize', resize);
  instance.on_destroy(() => removeEventListener('resize', resize));
  instance.autorun(() => {
    if (!instance.is_visible()) return;
    const height: number = instance.current_height();
    if (height) autorun_top(() => get_popup_positioning(instance, height));
  });
}

/** Gives a popup of an older page its width around the middle of the window, and lays out its content. */
export function resize_popup(instance: WebElementInstance, width: number): void {
  instance.drawn_node?.css({ width, 'margin-left': -width / 2 });
  lay_out(instance, width);
}

/** The same for a reusable element of the older layout whose place a newer page gives it. */
export function resize_popup_if_legacy(instance: WebElementInstance): void {
  if (instance.element.uses_css_responsive()) return;
  lay_out(instance, instance.drawn_node?.outerWidth() ?? 0);
}

/** Effects wait until the content has its places. */
function lay_out(instance: WebElementInstance, width: number): void {
  const key = add_layout_resizing_key();
  WaitFor(instance.get_children_drawn_key(), () => {
    resize_container_width(instance, width);
    instance._set_immediate(() => {
      get_popup_positioning(instance);
      key.turn();
    });
  });
}
