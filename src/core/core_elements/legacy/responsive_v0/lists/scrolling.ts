import { is_on_mobile_or_tablet } from '@/u/client/device';
import { wait_for_attached } from '@/u/shared/async/autorun';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { LayoutStyle } from './cell_grid';
import type { OlderList } from './older_list';

/** Milliseconds until the page has settled, and until somebody has scrolled enough. */
const TIME_TO_SETTLE = 100;
const TIME_TO_SCROLL = 20;
/** Pixels before its end at which a list goes on. */
const NEAR_END = 50;

type Follow = (list: OlderList, canvas: HTMLElement) => () => number;

const on_windows = (): boolean => /Windows/.test(navigator.userAgent);
/** Where scrollbars take room, they stand there from the start. */
const scrollbars = (): 'scroll' | 'auto' => (on_windows() ? 'scroll' : 'auto');

/** Each gives how many items have room. */
const by_style: Partial<Record<LayoutStyle, Follow>> = {
  infinite_scroll(list, canvas) {
    const { grid, instance, rows } = list;
    rows.style.minHeight = `${instance.element.get_height() + 1}px`;
    canvas.style.overflowY = instance.responsive_mode() ? 'hidden' : scrollbars();
    const height = canvas.offsetHeight;
    const lets_page_scroll = !is_on_mobile_or_tablet() && !on_windows();
    const scroll = (event: Event) => {
      if (lets_page_scroll) {
        const below = canvas.getBoundingClientRect().top + height - innerHeight;
        if (list.is_extending && below < 0) {
          event.preventDefault();
          return;
        }
        // First the page brings all of the list into sight.
        const waits = event instanceof WheelEvent && event.deltaY > 0 && below > 0;
        canvas.style.overflowY = waits ? 'hidden' : 'auto';
        if (waits) return;
      }
      if (canvas.scrollTop + canvas.clientHeight > rows.offsetHeight - NEAR_END) {
        list.extend(2 * grid.columns);
      }
    };
    for (const event of ['scroll', 'wheel']) canvas.addEventListener(event, scroll);
    return () => grid.rows * grid.columns;
  },

  horizontal_scroll(list, canvas) {
    const { grid, instance, rows } = list;
    canvas.style.overflowX = scrollbars();
    const scroll = (event: Event) => {
      if (list.is_extending) {
        event.preventDefault();
        return;
      }
      // Where people write from right to left, it scrolls to negative places.
      const end = Math.abs(canvas.scrollLeft) + canvas.clientWidth;
      if (end > rows.offsetWidth - grid.cell_width()) list.extend(2);
    };
    for (const event of ['scroll', 'wheel']) canvas.addEventListener(event, scroll);
    if (instance.get_static_property('fixed_width')) return () => grid.rows * grid.columns;
    return () => Math.max(grid.columns, Math.ceil(canvas.clientWidth / grid.cell_width()));
  },

  vertical_extendable(list, canvas) {
    const { grid, instance } = list;
    canvas.style.overflowY = 'hidden';
    let timer: ReturnType<typeof setTimeout> | undefined;
    const look = () => {
      const height = grid.cell_height();
      const below = canvas.getBoundingClientRect().bottom - innerHeight;
      if (below >= Math.max(2 * height, 100 - innerHeight)) return;
      const rows = Math.ceil(-below / height + 2);
      list.extend(Math.max(rows + 1, 3) * grid.columns);
    };
    const scroll = () => {
      if (list.is_extending) return;
      instance.clearTimeout(timer);
      timer = instance.setTimeout(look, TIME_TO_SCROLL);
    };
    with_scroller(instance, canvas, (scroller) => {
      for (const event of ['scroll', 'wheel']) {
        scroller.addEventListener(event, scroll);
        instance.on_destroy(() => scroller.removeEventListener(event, scroll));
      }
    });
    return () => {
      const height = grid.cell_height();
      if (height <= 0) return 0;
      const room = Math.ceil((innerHeight - canvas.getBoundingClientRect().top) / height);
      return grid.columns * Math.max(grid.rows, room) - 1;
    };
  },
};

/** Has the list go on as somebody scrolls. Gives the items with which it begins. */
export function follow_scrolling(list: OlderList): number {
  const { grid, instance } = list;
  const canvas = instance.drawn_node?.[0];
  const count_room = canvas && by_style[grid.style]?.(list, canvas);
  if (!count_room) return 0;
  const at_first = count_room();
  instance.setTimeout(() => {
    const more = count_room() - at_first;
    if (more > 0) list.extend(more);
  }, TIME_TO_SETTLE);
  return at_first;
}

/** What moves the list when the page is scrolled. A floating group may scroll by itself. */
function with_scroller(
  instance: WebElementInstance,
  canvas: HTMLElement,
  callback: (scroller: EventTarget) => void,
): void {
  let group = instance.parent();
  while (group && group.element.type() !== 'FloatingGroup') group = group.parent();
  if (!group) {
    callback(window);
    return;
  }
  const names = [instance, group].map(({ element }) => `"${element.display()}"`);
  const error_message = `Dynamic data necessary to render vertically-extending Repeating Group ${names[0]} inside Floating Group ${names[1]} was not ready on page load.\nFor better performance, please set the repeating group to "full list" or re-structure the page to have the repeating group's data load earlier elsewhere on the page.`;
  wait_for_attached(instance.drawn_node as never, () => callback(outermost_fixed(canvas)), {
    error_message,
  });
}

function outermost_fixed(start: HTMLElement): EventTarget {
  let found: EventTarget = window;
  for (let node: HTMLElement | null = start; node && node !== document.body; ) {
    if (getComputedStyle(node).position === 'fixed') found = node;
    node = node.parentElement;
  }
  return found;
}
