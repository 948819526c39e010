/*
 * Puts a panel into a layer above the page, keeps it beside its reference element and limits its
 * width to the window. In run mode, showing first waits for the reference instance to be found and
 * then starts listening for window resizes; hiding or destroying the panel ends that listening.
 * The steps share a WeakMap with one AbortController for a panel, so a panel has at most one live
 * resize listener.
 */
import { page_width } from '@/lang/evaluation/page_state';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { is_on_mobile_or_tablet } from '@/u/client/device';
import { run_once } from '@/u/shared/async/autorun';
import { WaitFor } from '@/u/shared/async/k_async';
import {
  follow_reference,
  group_focus_hooks,
  is_open,
  reference_position,
} from '@/web/elements/group_focus';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { keep_styled } from '../../components/hook_styles';
import { resize_container_width } from '../../shared/resize_container_width';
import type { LegacyElementModification } from './element_modifications';

const TIMEOUT_SECONDS = 30;
/** Pixels between the panel and the edge of the window. */
const GAP = 20;

/** Panels that are shown, each with what ends its listening to the window. */
const listening = new WeakMap<WebElementInstance, AbortController>();

/** Its user has turned to something else. On phones the window changes as the keyboard comes. */
function close_on_resize(instance: WebElementInstance): void {
  // Being shown twice without a hide between would otherwise leave two listeners. Aborting a
  // controller that is already aborted does nothing.
  listening.get(instance)?.abort();
  if (is_on_mobile_or_tablet()) return;
  const life = new AbortController();
  listening.set(instance, life);
  let last: number | undefined;
  const hear = () => {
    // Only the width is compared, so once it is known, a change of height alone leaves the panel
    // open.
    const has_changed = innerWidth !== last;
    last = innerWidth;
    if (has_changed && is_open(instance)) instance.do_hide();
  };
  addEventListener('resize', hear, { signal: life.signal });
}

/** No wider than the window lets it be where it stands. */
function fit_window(instance: WebElementInstance): void {
  const { element } = instance;
  instance.autorun(() => {
    if (!instance.is_visible()) return;
    const left = Number.parseFloat(instance.state('gf_reference_position')?.left) || 0;
    const room = element.root()?.use_responsive_algorithm()
      ? page_width() - GAP - left
      : element.get_width();
    // With a page 1000 wide and the panel at 700, the room is 1000 - 20 - 700 = 280, so a panel of
    // 400 becomes 280. The least width wins over the room: with a minimum of 300 it stays 300.
    const width = Math.max(element.get_min_width(), Math.min(element.get_width(), room));
    instance.drawn_node?.css('width', width);
    // The content can take the new width only when the children are there, hence the wait for
    // their key.
    WaitFor(instance.get_children_drawn_key(), () => resize_container_width(instance, width));
  });
}

/** A panel of an older page that opens below another element. */
export const group_focus: LegacyElementModification = {
  position_canvas(canvas, instance) {
    const { element } = instance;
    const [width, height] = [element.get_width(), element.get_height()];
    const layer = or_throw().rv().MAX_POPUP_ZINDEX + (element.get_zindex() ?? 0);
    canvas.css({ display: 'none', width, height, 'z-index': layer });
    canvas.appendTo(instance.edit_mode() ? '.canvas' : document.body);
    keep_styled(instance, canvas, reference_position);
    instance.on_destroy(() => {
      canvas.remove();
      listening.get(instance)?.abort();
    });
  },

  initialize(instance) {
    follow_reference(instance);
    if (!instance.run_mode()) return;
    fit_window(instance);
    instance.on_message('child_movement', (movement: number) =>
      instance.drawn_node?.css('height', instance.element.get_height() + (movement ?? 0)),
    );
  },

  do_show(instance, ...action) {
    const show = () => group_focus_hooks.do_show?.(instance, ...action);
    // Outside run mode the panel opens at once, without looking for its reference and without
    // closing on a resize.
    if (!instance.run_mode()) {
      show();
      return;
    }
    const reference: string | null = instance.get_static_property('reference');
    run_once(
      TIMEOUT_SECONDS,
      () => (reference ? instance.find_instance_by_id(reference) : null),
      (error, found) => {
        if (error) log(error);
        // It may have been hidden again meanwhile.
        if (!found || instance._has_been_hidden) return;
        show();
        close_on_resize(instance);
      },
    );
  },

  do_hide(instance, ...action) {
    listening.get(instance)?.abort();
    group_focus_hooks.do_hide?.(instance, ...action);
  },
};
