import { preset_state } from '@/core/element_instance/states';
import { is_on_mobile_or_tablet } from '@/u/client/device';
import type { WebElementInstance } from './WebElementInstance';

/*
 * Whether the pointer is over an element, or holds it, is followed for those of whom somebody asks: the
 * first reader of the state begins it.
 */

const follow = { is_pressed: follow_presses, is_hovered: setup_hover };

export function first_pointer_state(
  instance: WebElementInstance,
  state: keyof typeof follow,
): boolean {
  preset_state(instance, state, false);
  if (!instance.run_mode() || instance.element.E.dont_add_hover_pressed) return false;
  if (instance.drawn_node) return follow[state](instance);
  instance.wait_for_first_draw(() => instance.state(state, follow[state](instance)));
  return false;
}

/** Of the document, which outlives the element. */
function listener_of(instance: WebElementInstance) {
  const life = new AbortController();
  instance.on_destroy(() => life.abort());
  return (event: string, hear: () => void) =>
    document.addEventListener(event, hear, { once: true, signal: life.signal });
}

/** A finger that goes on to scroll held nothing. */
const AFTER_TOUCH = 100;

function follow_presses(instance: WebElementInstance): boolean {
  const node = instance.drawn_node;
  const once = listener_of(instance);
  const press = (is_pressed: boolean) => instance.state('is_pressed', is_pressed);
  const hold = () => {
    press(true);
    if (!is_on_mobile_or_tablet()) {
      once('mouseup', () => press(false));
      return;
    }
    once('touchend', () => {
      const timer = instance.setTimeout(() => press(false), AFTER_TOUCH);
      once('scroll', () => {
        instance.clearTimeout(timer);
        press(false);
      });
    });
  };
  node?.on(is_on_mobile_or_tablet() ? 'touchstart' : 'mousedown', hold);
  const is_held = !!node?.[0]?.matches(':active');
  if (is_held) queueMicrotask(hold);
  return is_held;
}

const hovered = new Set<WebElementInstance>();
/** Where the pointer was last. */
let place = { clientX: -1, clientY: -1 };

type IsUnderPointer = (node: Element | undefined) => boolean;

function leave_all_but(is_under_pointer: IsUnderPointer): void {
  for (const instance of hovered) {
    const stays = is_under_pointer(instance.drawn_node?.[0]);
    if (!stays && instance.element.type() !== 'TableMainAxis') leave(instance);
  }
}

/** Browsers forget to tell that the pointer has left a node which went from under it. */
function follow_pointer(event: MouseEvent): void {
  place = event;
  leave_all_but((node) => !!node?.matches(':hover'));
}

let is_looking = false;

/** To be called when nodes have moved: the browser may not find out before the pointer moves. */
export function look_for_pointer(): void {
  if (!hovered.size || is_looking) return;
  is_looking = true;
  requestAnimationFrame(() => {
    is_looking = false;
    const found = document.elementFromPoint(place.clientX, place.clientY);
    leave_all_but((node) => !!node?.contains(found));
  });
}

function enter(instance: WebElementInstance): void {
  if (!hovered.size) addEventListener('mousemove', follow_pointer);
  hovered.add(instance);
  instance.state('is_hovered', true);
}

function leave(instance: WebElementInstance): void {
  hovered.delete(instance);
  if (!hovered.size) removeEventListener('mousemove', follow_pointer);
  if (!instance.is_destroyed()) instance.state('is_hovered', false);
}

/** Gives whether the pointer is over the element now. */
export function setup_hover(instance: WebElementInstance): boolean {
  const node = instance.drawn_node;
  if (!node || is_on_mobile_or_tablet()) return false;
  node.on('mouseenter', ({ clientX = -1, clientY = -1 }) => {
    place = { clientX, clientY };
    enter(instance);
  });
  node.on('mouseleave', () => leave(instance));
  instance.on_destroy(() => leave(instance));
  const is_hovered = !!node[0]?.matches(':hover');
  if (is_hovered) queueMicrotask(() => enter(instance));
  return is_hovered;
}
