import { resize_container_width } from '@/core/core_elements/shared/resize_container_width';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { wait_for_updates } from '@/u/shared/async/autorun';
import { WaitFor } from '@/u/shared/async/k_async';
import { perform_animate_in, perform_animate_out, stop_effect } from '@/web/effects';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** A box that holds others, where no component draws it. */
export const container_hooks: WebHalf = {
  get_html: () => '<div></div>',
  get_children_canvas: ({ drawn_node }) => drawn_node,
  notify_width(instance, width) {
    WaitFor(instance.get_children_drawn_key(), () => resize_container_width(instance, width));
  },
};

const FADE = { duration: 400 };
/** Milliseconds. */
const SLIDE = 60;

/** What holds a folding group to its present size, whoever writes its style meanwhile. */
const holds = new WeakMap<WebElementInstance, Animation>();

type Size = 'Width' | 'Height';

const limits = (sizes: Partial<Record<Size, number>>): Keyframe =>
  Object.fromEntries(
    Object.entries(sizes).flatMap(([side, length]) => [
      [`min${side}`, `${length}px`],
      [`max${side}`, `${length}px`],
    ]),
  );

function hold(instance: WebElementInstance, frames: Keyframe[], duration = 0): void {
  const node = instance.drawn_node?.[0];
  holds.get(instance)?.cancel();
  if (node) holds.set(instance, node.animate(frames, { duration, fill: 'forwards' }));
}

/** Opens or shuts the group across or from below, from the size that it has now. */
function slide(instance: WebElementInstance, opens: boolean, done: () => void): void {
  const node = instance.drawn_node?.[0];
  if (!node) return;
  const { offsetWidth: Width, offsetHeight: Height } = node;
  const is_across = instance.get_static_property('animation_type') === 'slide_horiz';
  // Lines that get shorter would make it higher.
  const shut = limits(is_across ? { Width: 0, Height } : { Height: 0 });
  const open = limits(is_across ? { Width, Height } : { Height });
  hold(instance, opens ? [shut, open] : [open, shut], SLIDE);
  const running = holds.get(instance);
  if (running) running.onfinish = done;
}

function begin_folding(instance: WebElementInstance): void {
  instance.set_animating(true);
  instance.state('collapsing', true);
}

function end_folding(instance: WebElementInstance): void {
  const held = holds.get(instance);
  holds.delete(instance);
  if (instance.state('collapsing')) {
    instance.state('collapsing', false);
    instance.set_animating(false);
  }
  // One that has closed is let go once it is gone from the page.
  if (instance._is_visible_me) held?.cancel();
  else if (held) wait_for_updates(() => held.cancel());
}

function open_in_steps(instance: WebElementInstance): void {
  begin_folding(instance);
  hold(instance, [limits({ Width: 0, Height: 0 })]);
  // What it holds is drawn when it is first seen.
  wait_for_updates(() => {
    if (!instance._is_visible_me) return;
    holds.get(instance)?.cancel();
    slide(instance, true, () => end_folding(instance));
  });
}

function shut_in_steps(instance: WebElementInstance): void {
  begin_folding(instance);
  slide(instance, false, () => {
    instance._hide_me();
    end_folding(instance);
  });
}

function way_to_fold(instance: WebElementInstance, is_first = false): 'at once' | 'slide' | 'fade' {
  const { element } = instance;
  const folds = !is_first && element.collapse_when_hidden();
  if (!folds || !element.get_static_property('collapse_animation')) return 'at once';
  return element.get_static_property('animation_type') === 'fade' ? 'fade' : 'slide';
}

/** A group of a newer page: its component follows what these do, or they draw it by themselves. */
export const group_hooks: WebHalf = {
  ...container_hooks,
  attempt_size_only_draw: ({ element }) => element.no_size_when_hidden(),

  initialize(instance) {
    instance.autorun(() => instance.drawn_node?.css('overflow', overflow(instance)));
  },

  do_show(instance, transition, options, animate, is_first) {
    stop_effect(instance);
    end_folding(instance);
    instance._is_visible_me = true;
    instance._update_visible();
    instance._display_me();
    if (!instance.run_mode()) return;
    const way = way_to_fold(instance, is_first);
    if (animate) perform_animate_in(instance, transition, options);
    else if (way === 'slide') open_in_steps(instance);
    else if (way === 'fade') {
      perform_animate_in(instance, { animation: 'transition.fadeIn' }, FADE);
    }
  },

  do_hide(instance, transition, options, animate, is_first) {
    stop_effect(instance);
    const runs = instance.run_mode();
    const way = runs && !animate ? way_to_fold(instance, is_first) : 'at once';
    // One that is just opening closes from the size that it has reached.
    if (way !== 'slide') end_folding(instance);
    if (runs && (animate || way === 'fade')) {
      // It keeps its room until it is gone.
      instance.set_animating(true);
      const fade = { animation: 'transition.fadeOut' };
      instance.with_canvas(() =>
        perform_animate_out(instance, animate ? transition : fade, animate ? options : FADE),
      );
    } else if (way === 'slide') {
      shut_in_steps(instance);
    } else instance._hide_me();
    instance._is_visible_me = false;
    instance._update_visible();
  },
};

/** What sticks out of a group is seen, unless it scrolls, or folds. */
export function overflow(instance: WebElementInstance): string {
  if (instance.state('collapsing')) return 'hidden';
  if (!evaluate_property(instance, 'overflow_scroll')) return 'visible';
  return instance.run_mode() ? 'hidden auto' : 'hidden';
}
