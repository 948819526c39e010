/*
 * Holds work back until an element is drawn, visible and larger than nothing. wait_for_visible
 * takes a callback and goes through these conditions in turn, ending with observers that watch for
 * the node to gain room. ensure_visible works with keys instead, and looks at the size on a timer.
 */
import { info } from '@/logger';
import { ensure_ready, MakeKey } from '@/u/shared/async/k_async';
import type { WebElementInstance } from './WebElementInstance';

/**
 * Milliseconds between two looks of ensure_visible.
 */
const LOOK_AGAIN = 150;

/**
 * One side is enough: a node of 300 by 0 takes up room. Without a node both sides count as 0.
 */
function takes_up_room({ drawn_node }: WebElementInstance): boolean {
  const { offsetWidth = 0, offsetHeight = 0 } = drawn_node?.[0] ?? {};
  return offsetWidth > 0 || offsetHeight > 0;
}

export function wait_for_visible(instance: WebElementInstance, callback: () => void): void {
  if (instance.is_destroyed()) return;
  // Each wait comes back to the start, because an element that has just been drawn may still be
  // hidden, or may be destroyed by then.
  const again = () => wait_for_visible(instance, callback);
  if (!instance.canvas) instance.wait_for_first_draw(again);
  else if (!instance.is_visible(true)) instance.wait_for_visible_lite(again, true);
  else if (takes_up_room(instance)) callback();
  else follow_until_seen(instance, callback);
}

/**
 * A style or a child of the node, or of anything that holds it, can give it room. So can a text or a
 * picture inside it, which shows in nothing but its size.
 */
function follow_until_seen(instance: WebElementInstance, callback: () => void): void {
  let polls = 0;
  const look = () => {
    // The observers stop before the callback runs, so changes that it makes to the nodes can't set
    // it off a second time.
    if (takes_up_room(instance)) {
      stop();
      callback();
    } else report_polls(instance, ++polls);
  };
  const stop = () => {
    changes.disconnect();
    sizes.disconnect();
  };
  const changes = new MutationObserver(look);
  const sizes = new ResizeObserver(look);
  for (const node of nodes_up_to_page(instance)) {
    changes.observe(node, { attributeFilter: ['style'], childList: true });
  }
  const own = instance.drawn_node?.[0];
  if (own) sizes.observe(own);
  instance.on_destroy(stop);
}

/**
 * Begins with the element's own node and ends before the topmost one: for a text in a group on a
 * page it gives the text and the group. An element without a parent still gives its own node.
 */
function* nodes_up_to_page(instance: WebElementInstance): Iterable<HTMLElement> {
  let place: WebElementInstance | null | undefined = instance;
  do {
    const node = place.drawn_node?.[0];
    if (node) yield node;
    place = place.parent();
  } while (place?.parent());
}

/** Tells of waits that look often, but only of a few of them. */
function report_polls(instance: WebElementInstance, polls: number): void {
  // Counted over all waits of this instance, while `polls` belongs to a single one. At a share of
  // 0.05 about one report in twenty is written.
  const all_polls = ++instance._wait_for_visible_polls;
  const report = (message: string, share: number) => {
    if (Math.random() >= share) return;
    const { element } = instance;
    info(message, {
      polls,
      all_polls,
      element_name: element.get_name(true),
      element_type: element.type(),
    });
  };
  if (all_polls % 100 === 0) report('poll from wait_for_visible increment of 100', 0.01);
  if (polls % 50 === 0) {
    report('polls from one wait_for_visible call over 50 increment of 50', 0.05);
  }
}

export function ensure_visible(instance: WebElementInstance): void {
  const lite_key = MakeKey(null, 'element visible lite key');
  instance.wait_for_visible_lite(() => lite_key.turn(), true);
  ensure_ready(lite_key);

  const key = MakeKey(null, 'element visible key');
  const look = () => {
    if (!takes_up_room(instance)) return;
    instance.clearInterval(poll);
    key.turn();
  };
  // The timer has to exist before the first look, which clears it if the node already has room;
  // reading `poll` any earlier would throw.
  const poll = instance.setInterval(look, LOOK_AGAIN);
  look();
  ensure_ready(key);
}
