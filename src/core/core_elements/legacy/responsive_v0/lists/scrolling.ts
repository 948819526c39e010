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

interface Growth {
  /** Gives how many items have room. */
  count_room(): number;
  /** Has the list go on, if its end is near. */
  look(): void;
}

type Follow = (list: OlderList, canvas: HTMLElement) => Growth;

const on_windows = (): boolean => /Windows/.test(navigator.userAgent);
/** Where scrollbars take room, they stand there from the start. */
const scrollbars = (): 'scroll' | 'auto' => (on_windows() ? 'scroll' : 'auto');

const by_style: Partial<Record<LayoutStyle, Follow>> = {
  infinite_scroll(list, canvas) {
    const { grid, instance, rows } = list;
    rows.style.minHeight = `${instance.element.get_height() + 1}px`;
    canvas.style.overflowY = instance.responsive_mode() ? 'hidden' : scrollbars();
    const height = canvas.offsetHeight;
    const lets_page_scroll = !is_on_mobile_or_tablet() && !on_windows();
    const look = () => {
      // The cells float: the box around them doesn't grow.
      if (canvas.scrollTop + canvas.clientHeight > canvas.scrollHeight - NEAR_END) {
        list.extend(2 * grid.columns);
      }
    };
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
      look();
    };
    for (const event of ['scroll', 'wheel']) canvas.addEventListener(event, scroll);
    return { count_room: () => grid.rows * grid.columns, look };
  },

  horizontal_scroll(list, canvas) {
    const { grid, instance, rows } = list;
    canvas.style.overflowX = scrollbars();
    if (grid.look().side === 'right') {
      rows.style.direction = getComputedStyle(canvas).direction;
      canvas.style.direction = 'rtl';
    }
    const look = () => {
      // From right to left it scrolls to negative places.
      const end = Math.abs(canvas.scrollLeft) + canvas.clientWidth;
      if (end > rows.offsetWidth - grid.cell_width()) list.extend(2);
    };
    const scroll = (event: Event) => {
      if (list.is_extending) event.preventDefault();
      else look();
    };
    for (const event of ['scroll', 'wheel']) canvas.addEventListener(event, scroll);
    const count_room = () =>
      instance.get_static_property('fixed_width')
        ? grid.rows * grid.columns
        : Math.max(grid.columns, Math.ceil(canvas.clientWidth / grid.cell_width()));
    return { count_room, look };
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
    const count_room = () => {
      const height = grid.cell_height();
      if (height <= 0) return 0;
      const room = Math.ceil((innerHeight - canvas.getBoundingClientRect().top) / height);
      return grid.columns * Math.max(grid.rows, room) - 1;
    };
    return { count_room, look };
  },
};

/** Has the list go on as somebody scrolls. Gives the items with which it begins. */
export function follow_scrolling(list: OlderList): number {
  const { grid, instance } = list;
  const canvas = instance.drawn_node?.[0];
  const growth = canvas && by_style[grid.style]?.(list, canvas);
  if (!growth) return 0;
  const at_first = growth.count_room();
  instance.setTimeout(() => {
    const more = growth.count_room() - at_first;
    if (more > 0) list.extend(more);
  }, TIME_TO_SETTLE);
  fill_after_resize(list, canvas, growth);
  return at_first;
}

/**
 * In a larger window there may be nothing to scroll before the list has gone on. The list itself may
 * get its new size long after the window.
 */
function fill_after_resize(list: OlderList, canvas: HTMLElement, { look }: Growth): void {
  const { instance, layout } = list;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const fill = (shown?: number) => {
    instance.clearTimeout(timer);
    timer = instance.setTimeout(() => {
      const { count } = layout;
      // The new items may stand there a while before the list is ready for more.
      if (list.is_extending) fill(shown);
      else if (count !== shown && instance.is_visible(true)) {
        look();
        if (list.is_extending) fill(count);
      }
    }, TIME_TO_SETTLE);
  };
  const begin = () => fill();
  const observer = new ResizeObserver(begin);
  observer.observe(canvas);
  addEventListener('resize', begin);
  instance.on_destroy(() => {
    observer.disconnect();
    removeEventListener('resize', begin);
  });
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
