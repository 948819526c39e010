import type { StyleRecord } from '@/core/core_elements/components/css_text';
import { keep_styled } from '@/core/core_elements/components/hook_styles';
import type { ElementInstance } from '@/core/element_instance';
import { editor_lib } from '@/editor/host';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as sizes from '@/lang/evaluation/element_props';
import { or_throw } from '@/lib';
import { is_on_mobile_or_tablet } from '@/u/client/device';
import { WaitFor } from '@/u/shared/async/k_async';
import { perform_animate_in, perform_animate_out, stop_effect } from '@/web/effects';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { container_hooks } from './group';
import { reach_by_keys } from './panel_keys';

/*
 * A panel that opens below another element of the page, its reference, goes where that goes, and closes
 * when its user clicks elsewhere.
 */

/** Set while the click that opens the panel is on its way through the page. */
const LOADING = 'GroupWithFocus_loading';

/** Milliseconds, in which the click has started its workflows. */
const CLOSING_WAIT = 10;

export const focus_style = (instance: ElementInstance): StyleRecord => {
  const fits = sizes.is_fitting_height(instance);
  const runs = instance.run_mode();
  return {
    'min-width': sizes.min_width_css(instance),
    'max-width': sizes.max_width_css(instance),
    'min-height': sizes.min_height_css(instance),
    'max-height': sizes.max_height_css(instance),
    height: fits ? 'auto' : 'initial',
    right: 20,
    bottom: fits ? 'unset' : 20,
    'z-index': or_throw().rv().MAX_POPUP_ZINDEX + (instance.element.get_zindex() ?? 0),
    'overflow-y': runs ? 'auto' : 'hidden',
    ...(runs && { 'margin-right': 'auto' }),
  };
};

interface Place {
  position: string;
  left: string;
  top: string;
}

const at = (position: string, left: number, top: number): Place => ({
  position,
  left: `${left}px`,
  top: `${top}px`,
});

export const reference_position = (instance: ElementInstance): StyleRecord =>
  instance.state('gf_reference_position') ?? { position: 'absolute' };

const takes_up_room = (node: Element | null | undefined): node is HTMLElement =>
  !!node?.getClientRects().length;

const with_all_around = (node: HTMLElement | null): HTMLElement[] =>
  node ? [node, ...with_all_around(node.parentElement)] : [];
const position_of = (node: HTMLElement) => getComputedStyle(node).position;

/** Whether the node stays where it is in the window while the page scrolls. */
const is_fixed = (node: HTMLElement): boolean =>
  with_all_around(node).some((one) => position_of(one) === 'fixed');

/** The box from which the panel's own place is measured. */
function frame_of(instance: WebElementInstance): HTMLElement {
  const around = instance.get_outer_canvas()?.[0]?.parentElement ?? null;
  const positioned = with_all_around(around).find((one) => position_of(one) !== 'static');
  return positioned ?? document.documentElement;
}

/** Since this runtime version the panel also stands below the border of its reference. */
const heeds_border = () => or_throw().kestro_version() >= 20;

/** Where the window ends, a panel moves to the left: nobody could press what lies beyond. */
function within_window(x: number, instance: WebElementInstance): number {
  const width = instance.drawn_node?.[0]?.offsetWidth ?? 0;
  return Math.max(Math.min(x, document.documentElement.clientWidth - width), Math.min(x, 0));
}

function below(reference: HTMLElement, instance: WebElementInstance): Place {
  const { left, top } = reference.getBoundingClientRect();
  const height = heeds_border() ? reference.offsetHeight : reference.clientHeight;
  const [across, down] = [
    instance.get_static_property('offset_left'),
    instance.get_static_property('offset_top'),
  ];
  const wanted = left + (across ?? 0);
  const x = instance.run_mode() ? within_window(wanted, instance) : wanted;
  const y = top + (down ?? 0) + height;
  if (instance.run_mode() && is_fixed(reference)) return at('fixed', x, y);
  const frame = frame_of(instance);
  const origin = frame.getBoundingClientRect();
  const is_page = frame === document.documentElement;
  const [scrolled_x, scrolled_y] = is_page ? [0, 0] : [frame.scrollLeft, frame.scrollTop];
  return at(
    'absolute',
    x - origin.left - frame.clientLeft + scrolled_x,
    y - origin.top - frame.clientTop + scrolled_y,
  );
}

/** Gives what finds the reference's node, which may come later or go. */
function find_reference(instance: WebElementInstance): () => Element | null | undefined {
  const id = evaluate_property(instance, 'reference');
  if (!id) return () => undefined;
  if (instance.edit_mode()) {
    return () => editor_lib().design_tab.current_editor_canvas()?.getWrapper(id);
  }
  const found = instance.find_instance_by_id(id) as WebElementInstance | null;
  return () => found?.drawn_node?.[0];
}

/** Keeps the panel below its reference while it is seen, and closes it. */
export function follow_reference(instance: WebElementInstance): void {
  let is_placed_by_hand = false;
  let is_closing = false;
  let last: Place | undefined;
  const move = (place: Place) => {
    const { position, left, top } = last ?? {};
    if (position === place.position && left === place.left && top === place.top) return;
    last = place;
    instance.state('gf_reference_position', place);
  };
  instance.on_message('position_element', ({ X, Y, position }) => {
    is_placed_by_hand = true;
    move(at(position, X, Y));
  });

  /** The popup in which it opened has closed, and took the reference with it. */
  const is_left_behind = () => !!last && instance.parent()?.is_visible(true) === false;

  const begin_keys = reach_by_keys(instance);
  let frame = 0;
  let end_listening = () => {};
  const stop = () => {
    cancelAnimationFrame(frame);
    end_listening();
  };
  const following = instance.autorun(() => {
    stop();
    if (!instance.is_visible()) return;
    const get_reference = find_reference(instance);
    // Scrolling, a neighbour that grows, an effect: one look at each frame finds whatever moves it.
    const look = () => {
      frame = requestAnimationFrame(look);
      if (is_placed_by_hand) return;
      const reference = get_reference();
      if (takes_up_room(reference)) move(below(reference, instance));
      else if (instance.run_mode() && is_left_behind()) instance.do_hide();
      else if (!is_closing) move(at('absolute', 0, 0));
    };
    look();
    if (!instance.run_mode()) return;
    const end_keys = begin_keys();
    const end_clicks = on_click_elsewhere(instance, () => {
      is_closing = true;
      instance.setTimeout(() => {
        // What the click started may still read what the panel holds.
        WaitFor(or_throw().workflow.everything_done_key(), () => {
          is_closing = false;
          if (!instance.is_destroyed()) instance.do_hide();
        });
      }, CLOSING_WAIT);
    });
    end_listening = () => {
      end_listening = () => {};
      end_clicks();
      end_keys();
    };
  }, stop);
  following.set_run_immediately(true);
}

/** Lists that inputs open beside themselves belong to the inputs. */
const is_of_input = (target: Element): boolean =>
  [...target.classList].some((name) => name.startsWith('select2-')) ||
  !!target.closest('.tt-dropdown-menu, .picker');

/** Whether the panel can be closed: it is seen, and not just by the click that is on its way. */
export const is_open = (instance: WebElementInstance): boolean =>
  instance.is_visible(true) && !instance.drawn_node?.data(LOADING);

export function on_click_elsewhere(instance: WebElementInstance, close: () => void): () => void {
  const hear = ({ target }: Event) => {
    if (!(target instanceof Element) || !is_open(instance)) return;
    if (!instance.drawn_node?.[0]?.contains(target) && !is_of_input(target)) close();
  };
  // Some phones tell the body of no click on what can't be clicked.
  const event = is_on_mobile_or_tablet() ? 'touchend' : 'click';
  document.body.addEventListener(event, hear);
  return () => document.body.removeEventListener(event, hear);
}

/** How workflows show and hide a panel that closes with the next click elsewhere. */
export const focus_workflow_hooks = {
  workflow_show(instance, transition, options, animate) {
    instance.with_canvas((node) => {
      node.data(LOADING, true);
      instance.setTimeout(() => node.data(LOADING, false), 1);
      instance.do_show(transition, options, animate);
    });
  },
  workflow_hide: (instance, transition, options, animate) =>
    instance.do_hide(transition, options, animate),
} satisfies WebHalf;

export const group_focus_hooks: WebHalf = {
  ...container_hooks,
  ...focus_workflow_hooks,
  // Nothing stands around it that would need its size.
  no_size_when_hidden: true,

  do_show(instance, transition, options, animate) {
    stop_effect(instance);
    instance.drawn_node?.css('display', '');
    if (animate) {
      perform_animate_in(instance, transition, options);
      return;
    }
    instance._is_visible_me = true;
    instance._display_me();
    instance._update_visible();
  },

  do_hide(instance, transition, options, animate) {
    if (animate) {
      instance.with_canvas(() =>
        perform_animate_out(instance, transition, { ...options, display: 'none' }),
      );
      return;
    }
    stop_effect(instance);
    instance._is_visible_me = false;
    instance._update_visible();
    instance.drawn_node?.css('display', 'none');
  },

  position_canvas(canvas, instance) {
    canvas.css('display', 'none').appendTo(instance.edit_mode() ? '.canvas' : document.body);
    instance.on_destroy(() => void canvas.remove());
    keep_styled(instance, canvas, focus_style);
    keep_styled(instance, canvas, reference_position);
  },

  initialize: (instance) => follow_reference(instance),
};
