import $ from 'jquery';
import { POPUP_ZINDEX } from '@/constants/runmode';
import { BODY_PORTAL } from '@/core/core_elements/components/body_portal_class';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { stop_velocity, velocity } from '@/web/velocity';
import { get_previous_layer, height_of_layer } from './layers';

/*
 * What lies between a popup and the page: a layer that darkens all behind it, and perhaps blurs it.
 */

const FADE = { duration: 300 };

/** The popup's own, which its component has made, or which is made now. */
export function get_greyout(instance: WebElementInstance): JQuery {
  const known: JQuery | undefined = instance.state('greyout');
  if (known) return known;
  const runs = instance.run_mode();
  const greyout = $('<div class="greyout">').css({
    display: 'none',
    position: runs ? 'fixed' : 'absolute',
    top: 0,
    left: 0,
    width: '100%',
    height: '100%',
    'background-color': 'rgba(0,0,0,0.7)',
    'z-index': runs ? POPUP_ZINDEX : POPUP_ZINDEX - 1,
  });
  if (runs && instance.drawn_node) greyout.insertBefore(instance.drawn_node);
  else greyout.appendTo('.canvas');
  instance.state('greyout', greyout);
  instance.on_destroy(() => void greyout.remove());
  return greyout;
}

export function apply_greyout_color(instance: WebElementInstance, color: string): void {
  get_greyout(instance).css('background-color', color);
}

export function fade_greyout_in(instance: WebElementInstance): void {
  const greyout = get_greyout(instance);
  stop_velocity(greyout);
  greyout.css({
    display: 'block',
    opacity: 0,
    'z-index': POPUP_ZINDEX + height_of_layer(instance),
  });
  velocity(greyout, { opacity: 1 }, { ...FADE, complete_cb: () => greyout.css('opacity', '') });
}

export function fade_greyout_out(instance: WebElementInstance): void {
  const greyout = get_greyout(instance);
  stop_velocity(greyout);
  const complete_cb = () => greyout.css({ display: 'none', opacity: '' });
  velocity(greyout, { opacity: 0 }, { ...FADE, complete_cb });
}

/**
 * What stays sharp, whatever opens. Alerts lie above, and so do the calendars and menus of fields, which the popup
 * itself may have. Of a layer of one colour only the edge would change.
 */
const NEVER_BLURRED =
  '.Alert, .picker, .tt-dropdown-menu, #nprogress, .greyout, .debugger-canvas, .highlight-box, .bad-revision, .GroupFocus, .db-limit-reached';
const OTHER_LAYERS = '.element.Popup, .element.CustomElement.non-draggable, .element.Sheet';

/** Of a box that stands for no element, what it holds: blurred itself it would move that. */
const shown_in = (child: Element): Element[] =>
  child.classList.contains(BODY_PORTAL) ? [...child.children] : [child];

/** The page, and what lies above it. */
export const standing_in_body = (): Element[] => [...document.body.children].flatMap(shown_in);

function behind_running(popup: Element): Element[] {
  return [...document.body.children]
    .filter((child) => !child.contains(popup))
    .flatMap(shown_in)
    .filter((node) => node.matches('div') && !node.matches(NEVER_BLURRED));
}

const behind_edited = (): Element[] =>
  $('.tabcanvas.tabs-1')
    .first()
    .find('.element')
    .toArray()
    .filter((node) => !node.closest(OTHER_LAYERS));

/** What lies behind the popup in the document. */
export function get_elements_to_blur(instance: WebElementInstance): Set<Element> {
  const popup = instance.drawn_node?.[0];
  const runs = instance.run_mode();
  if (!popup || !(runs || instance.edit_mode())) return new Set();
  const behind = runs ? behind_running(popup) : behind_edited();
  return new Set([...behind, ...document.querySelectorAll('.stripe-container')]);
}

const blur = (nodes: Iterable<Element>, filter: string): void => {
  for (const node of nodes) (node as HTMLElement).style.filter = filter;
};

const is_hidden_layer = (node: Element): boolean =>
  node.matches('.Popup, .Sheet') && !node.getClientRects().length;

/** Also takes away what only the popup below had blurred. The popup is on top already. */
export function apply_blur_effect_to_greyout(instance: WebElementInstance, radius: number): void {
  const below = get_previous_layer();
  const blurred = [...get_elements_to_blur(instance)].filter((node) => !is_hidden_layer(node));
  if (below) blur(get_elements_to_blur(below), '');
  blur(blurred, `blur(${radius}px)`);
}

export function remove_blur_effect_to_greyout(instance: WebElementInstance): void {
  blur(get_elements_to_blur(instance), '');
}

/** In the editor the page is blurred by nothing, too, so that it can be seen at once when that changes. */
export const blurs = (instance: WebElementInstance): boolean =>
  instance.edit_mode() || !!instance.get_static_property('greyout_blur');
