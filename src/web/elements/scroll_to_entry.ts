import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { log } from '@/logger';
import { autorun_once, run_once } from '@/u/shared/async/autorun';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { ListLayout } from './list_layout';

/** Seconds that the list may take to load as far as the entry. */
const TIMEOUT = 30;
/** Milliseconds between two looks for its cell. */
const LOOK_AGAIN = 50;

interface Scroll {
  entry: AuthorValue;
  /** Pixels further. */
  offset?: number;
  animate?: boolean;
}

/** Scrolls to the cell that shows the entry, once there is one. */
export function scroll_to_entry(layout: ListLayout, scroll: Scroll): void {
  const { instance } = layout;
  run_once(TIMEOUT, (): number => {
    const type = ktypes.get(instance.get_static_property('group_type'));
    return layout.list_data()?.position(scroll.entry, type) ?? -1;
  }).callback((error, position = -1) => {
    if (error) log(error);
    else if (position >= 0) follow_until_drawn(layout, position, scroll);
  });
}

function follow_until_drawn(layout: ListLayout, position: number, scroll: Scroll): void {
  const { instance } = layout;
  // What stands below the entry lets it come up to the top.
  autorun_once(() =>
    instance.message('draw_till', position + layout.guess_number_of_cells(instance)),
  );
  const latest = Date.now() + TIMEOUT * 1000;
  const look = () => {
    const cell = instance.current_children[position] as WebElementInstance | undefined;
    const node = cell?.drawn_node?.[0];
    if (!node?.offsetParent && Date.now() < latest) return;
    instance.clearInterval(timer);
    if (node?.offsetParent) scroll_to(node, scroll);
  };
  const timer = instance.setInterval(look, LOOK_AGAIN);
  look();
}

const scrolls = (node: Element): boolean =>
  /auto|scroll/.test(getComputedStyle(node).overflow) &&
  (node.scrollHeight > node.clientHeight || node.scrollWidth > node.clientWidth);

function scroll_to(cell: HTMLElement, { offset, animate }: Scroll): void {
  let scroller = cell.parentElement;
  while (scroller && !scrolls(scroller)) scroller = scroller.parentElement;
  const target = scroller ?? document.documentElement;
  // Where it stands in the window counts, whatever its list is moved by.
  const place = cell.getBoundingClientRect();
  const around = scroller?.getBoundingClientRect() ?? { top: 0, left: 0 };
  target.scrollBy({
    top: place.top - around.top + (offset ?? 0),
    left: place.left - around.left,
    behavior: animate ? 'smooth' : 'instant',
  });
}
