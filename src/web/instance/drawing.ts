import { batch } from 'solid-js';
import { watchDraw } from '@/core/core_elements/core_elements_utilities/deferred_drawing';
import { LAYOUT_PROPERTIES } from '@/core/layout_css';
import { or_throw } from '@/lib';
import {
  type DrawReason,
  element_counts,
  get_current_phase,
  record_lifecycle,
  with_draw_reason,
} from '@/monitoring/element_performance_counts';
import { WaitFor } from '@/u/shared/async/k_async';
import { Pieces } from './pieces';
import type { WebElementInstance } from './WebElementInstance';

/*
 * An element is drawn when it can be seen, or earlier when others need its size or its type can't
 * wait. Its own drawing and that of its children begin apart: a group may stand while what it holds
 * is still hidden.
 */

export function create_draw_signals(instance: WebElementInstance): void {
  if (instance.is_solid_initialized) return;
  instance.mark_solid_initialized();
  instance._update_visible();
  const { element } = instance;
  if (!element.E.solid_component) return;
  if (!element.can_have_children() || draws_children_itself(instance)) {
    instance.children = [];
  } else if (instance.children_are_registered) prepare_children(instance);
}

/** As lists do when they run. The editor's previews draw what those hold. */
const draws_children_itself = (instance: WebElementInstance): boolean =>
  instance.element.draws_own_children() && instance.run_mode();

/** What belongs to a component is drawn by components. */
export function prepare_children(instance: WebElementInstance): void {
  const { element } = instance;
  if (!element.E.solid_component || draws_children_itself(instance)) return;
  const children = instance.children;
  for (const child of children) child.create_draw_signals();
  const layout = LAYOUT_PROPERTIES[element.container_layout() ?? ''];
  if (layout) children.sort(layout.sort_fn);
}

export const rendering_using_solid = (instance: WebElementInstance): boolean => {
  const { element } = instance;
  const { solid_component, use_legacy_in_thumbnail } = element.E;
  if (!instance.is_solid_initialized || !solid_component) return false;
  if (instance.edit_mode()) return !element.use_legacy_in_editor();
  return !(instance.thumbnail_mode() && use_legacy_in_thumbnail);
};

export function start_draw_tree(instance: WebElementInstance): void {
  watchDraw(instance, {
    onDraw(seen) {
      const is_first = get_current_phase() === 'InitialDraw';
      seen.do_draw(is_first ? 'VisibleOnPageLoad' : 'BecameVisible');
    },
    onSizeDraw: (unseen) => unseen.do_size_only_draw(),
  });
  instance.handle_individual_draw();
}

/** For a page, whose children begin one after another. */
export function start_in_pieces(page: WebElementInstance): void {
  page.pieces = new Pieces(page);
  page._has_begun_children = true;
  page.do_draw('VisibleOnPageLoad');
}

/** Whether it has children that the hooks of its type draw, once it stands itself. */
const draws_children_late = (instance: WebElementInstance): boolean =>
  instance.is_solid_initialized &&
  !instance.element.E.solid_component &&
  instance.children.length > 0;

export function handle_individual_draw(instance: WebElementInstance): void {
  if (!instance.run_mode()) instance.do_draw('DeferFlagOff');
  else if (!instance.element.can_defer_drawing() || draws_children_late(instance)) {
    instance.do_draw('CantDefer');
  }
  instance.start_child_drawing();
}

export function do_size_only_draw(instance: WebElementInstance): void {
  if (instance.is_drawn) return;
  const { element } = instance;
  const { E } = element;
  // Only on pages of the older layout do types answer for themselves.
  const can_wait = E.attempt_size_only_draw?.(instance) ?? element.no_size_when_hidden();
  if (!can_wait) instance.do_draw('SizeNeeded');
}

export function do_draw(instance: WebElementInstance, reason: DrawReason): void {
  if (instance.is_drawn || instance._is_drawing || instance.draw_signal.is_on) return;
  instance._is_drawing = true;
  try {
    with_draw_reason(reason, () => {
      if (!instance.is_solid_initialized) {
        // What is around it made no node for it: a table that components alone can draw.
        if (instance.canvas) instance.initialize_canvas();
        return;
      }
      instance.draw_signal.set(true);
      const parent = instance.parent();
      if (parent?.is_solid_initialized) parent.do_draw(reason);
    });
  } finally {
    instance._is_drawing = false;
  }
}

export function count_drawn({ element }: WebElementInstance): void {
  record_lifecycle('Drawn');
  element_counts.element_instances.add(element.type());
}

export function start_child_drawing(instance: WebElementInstance): void {
  if (or_throw().styles_tab?.is_active() || instance._has_begun_children) return;
  instance._has_begun_children = true;
  const { element } = instance;
  if (element.draws_own_children() && element.E.draw_children) {
    element.E.draw_children(instance);
    return;
  }
  const draw_children = () => {
    for (const child of instance.children) {
      if (child.element.added_to_container()) child.handle_individual_draw();
      else child.start_draw_tree();
    }
  };
  if (draws_children_late(instance)) WaitFor(instance.get_skeleton_ready_key(), draw_children);
  else if (element.can_have_children() && !element.draws_own_children()) {
    WaitFor(instance.get_children_registered_key(), draw_children);
  }
  instance.mark_children_drawn();
}

export function ensure_drawn(instance: WebElementInstance): void {
  if (instance.is_drawn || instance.edit_mode()) return;
  const draw = () => {
    instance.do_draw('Unknown');
    instance.start_child_drawing();
  };
  if (instance.is_solid_initialized) batch(draw);
  else draw();
}
