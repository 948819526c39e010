import $ from 'jquery';
import type { ElementInstance } from '@/core/element_instance';
import { covered } from './covered_edges';
import type { WebElementInstance } from './instance/WebElementInstance';

const DURATION = 300;
/** Something of what stands above it stays in view. */
const ROOM_ABOVE = 100;

const node_of = (instance: ElementInstance): HTMLElement | undefined =>
  (instance as WebElementInstance).drawn_node?.[0];

/** Where it stands, the window doesn't move it. */
export function fixed_ancestor(node: HTMLElement): HTMLElement | undefined {
  let place: HTMLElement | null = node;
  while (place && getComputedStyle(place).position !== 'fixed') place = place.parentElement;
  return place ?? undefined;
}

function scroll(to: number, duration: number, callback?: () => void): void {
  $(document.documentElement).animate({ scrollTop: to }, duration, callback);
}

/** Calls back when the element is in view, which may be at once. */
export function scroll_into_view(instance: ElementInstance, callback: () => void): void {
  const node = node_of(instance);
  const { top = 0, bottom = 0 } = node?.getBoundingClientRect() ?? {};
  const hidden_above = covered('top');
  const is_in_view = top >= hidden_above && bottom <= innerHeight - covered('bottom');
  if (!node || is_in_view || fixed_ancestor(node)) callback();
  else scroll(scrollY + top - hidden_above - ROOM_ABOVE, DURATION, callback);
}

/** Brings the element to the top of the window, or so many pixels beyond that. */
export function scroll_to_element(instance: ElementInstance, offset: number): void {
  const node = node_of(instance);
  if (!node) return;
  const place = fixed_ancestor(node) ?? top_container(node);
  const find = () => {
    const { top, bottom } = place.getBoundingClientRect();
    const wanted = node.getBoundingClientRect().top + offset;
    return scrollY + Math.min(Math.max(wanted, top), bottom);
  };
  // There the browser's own bars move meanwhile, and the window stops short.
  const correct = /iPhone|iPod/.test(navigator.userAgent)
    ? () => scroll(find(), DURATION + 1)
    : undefined;
  scroll(find(), DURATION, correct);
}

/** The child of the page that holds the node. */
function top_container(node: HTMLElement): HTMLElement {
  let place = node;
  while (place.parentElement && !place.parentElement.matches('body, .main-page')) {
    place = place.parentElement;
  }
  return place;
}
