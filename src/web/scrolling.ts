import $ from 'jquery';
import type { ElementInstance } from '@/core/element_instance';
import type { WebElementInstance } from './instance/WebElementInstance';

const DURATION = 200;
/** Something of what stands above it stays in view. */
const ROOM_ABOVE = 100;

/** Calls back when the element is in view, which may be at once. */
export function scroll_into_view(instance: ElementInstance, callback: () => void): void {
  const node = (instance as WebElementInstance).drawn_node?.[0];
  const { top = 0, bottom = 0 } = node?.getBoundingClientRect() ?? {};
  if (top >= 0 && bottom <= innerHeight) {
    callback();
    return;
  }
  const scrollTop = scrollY + top - ROOM_ABOVE;
  $(document.documentElement).animate({ scrollTop }, DURATION, callback);
}
