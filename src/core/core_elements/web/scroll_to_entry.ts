import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { RepeatingGroupLayout } from './repeating_group_layout';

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

/** Scrolls to the cell that shows the entry, once there is one. A list with pages stays where it is. */
export function scroll_to_entry(layout: RepeatingGroupLayout, scroll: Scroll): void {
  const { instance } = layout;
  if (layout.fixed_list()) return;
  run_once(TIMEOUT, (): number => {
    const type = ktypes.get(instance.get_static_property('group_type'));
    return layout.list_data()?.position(scroll.entry, type) ?? -1;
  }).callback((error, position = -1) => {
    if (error) log(error);
    else if (position >= 0) follow_until_drawn(instance, position, scroll);
  });
}

function follow_until_drawn(instance: WebElementInstance, position: number, scroll: Scroll): void {
  instance.message('draw_till', position);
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
