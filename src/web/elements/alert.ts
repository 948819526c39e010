import { less, limited } from '@/core/core_elements/components/css_lengths';
import type { StyleRecord } from '@/core/core_elements/components/css_text';
import { keep_styled } from '@/core/core_elements/components/hook_styles';
import type { ElementInstance } from '@/core/element_instance';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as sizes from '@/lang/evaluation/element_props';
import { bbcode_to_html } from '@/web/bbcode_to_html';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { stop_velocity, velocity } from '@/web/velocity';
import { centre, keeps_lines, write_text } from './text';

/** What an alert is asked to show, and how long it comes, stays and goes, in milliseconds. */
export interface AlertMessage {
  message: string;
  fade_in: number;
  hold: number;
  fade_out: number;
  /** Of one that was asked for before it could be drawn: how far it would have come by now. */
  fin_starting_opacity?: number;
  fout_starting_opacity?: number;
}

interface PendingAlert {
  orig_props: AlertMessage;
  /** In milliseconds since the epoch. */
  start_time: number;
}

/** A phase without length is over. */
const share_of = (phase: number, passed: number): number =>
  phase > 0 ? Math.min(1, Math.max(0, passed / phase)) : 1;

/** What is left of the request by now. */
export function _convert_pending_alert({ orig_props, start_time }: PendingAlert): AlertMessage {
  const { fade_in, hold, fade_out } = orig_props;
  const passed = Date.now() - start_time;
  const come = share_of(fade_in, passed);
  const stayed = share_of(hold, passed - fade_in);
  const gone = share_of(fade_out, passed - fade_in - hold);
  return {
    ...orig_props,
    fin_starting_opacity: come,
    fade_in: fade_in * (1 - come),
    hold: hold * (1 - stayed),
    fout_starting_opacity: 1 - gone,
    fade_out: fade_out * (1 - gone),
  };
}

/** Shows what was asked for before the alert was drawn, as far as its time isn't over. */
export function show_pending(instance: WebElementInstance): void {
  const pending: PendingAlert | undefined = instance.state('pending_alert', undefined, true);
  if (pending) instance.message('do_show_alert', _convert_pending_alert(pending));
}

/** Above everything else in the window. */
const ABOVE_ALL = 20000;

const margin = (instance: ElementInstance, side: string): number =>
  Number(evaluate_property(instance, `margin_${side}`)) || 0;

export function top_style(instance: ElementInstance): StyleRecord {
  const [left, right] = [margin(instance, 'left'), margin(instance, 'right')];
  const max = sizes.max_width_css(instance);
  const fits_width = sizes.is_fitting_width(instance);
  const fits_height = sizes.is_fitting_height(instance);
  return {
    position: instance.run_mode() ? 'fixed' : 'absolute',
    'margin-left': 'auto',
    'margin-right': 'auto',
    'margin-top': '',
    'margin-bottom': '',
    'min-width': sizes.min_width_css(instance),
    'min-height': sizes.min_height_css(instance),
    'max-height': sizes.max_height_css(instance),
    'z-index': ABOVE_ALL,
    left,
    right,
    top: margin(instance, 'top'),
    bottom: fits_height ? 'unset' : margin(instance, 'bottom'),
    width: fits_width ? 'auto' : 'initial',
    'max-width': fits_width ? limited(less('100%', left + right), max) : max,
    height: fits_height ? 'auto' : 'initial',
  };
}

const stands_above = ({ element }: WebElementInstance): boolean =>
  !!element.get_static_property('at_to_top');

const is_newer = ({ element }: WebElementInstance): boolean => element.is_responsive_v1();

/** Newer pages may keep the room of an alert that is hidden. */
const collapses = (instance: WebElementInstance): boolean =>
  stands_above(instance) || !is_newer(instance) || instance.element.collapse_when_hidden();

/** One showing of an alert. */
interface Showing {
  hold?: ReturnType<typeof setTimeout>;
}

/** Has the alert come, stay and go. */
export function play_alert(
  instance: WebElementInstance,
  { fade_in, hold, fade_out, ...given }: AlertMessage,
  hide: () => void,
): Showing {
  const canvas = instance.drawn_node as JQuery;
  const showing: Showing = {};
  const leave = () => {
    canvas.css('opacity', given.fout_starting_opacity ?? 1);
    velocity(canvas, { opacity: 0 }, { duration: fade_out, complete_cb: hide });
  };
  const complete_cb = () => {
    showing.hold = instance.setTimeout(leave, hold);
  };
  // Screen readers say it as soon as it is shown.
  canvas.attr('role', 'alert').css({ display: '', opacity: given.fin_starting_opacity ?? 0 });
  velocity(canvas, { opacity: 1 }, { duration: fade_in, complete_cb });
  return showing;
}

export function write_alert(instance: WebElementInstance, text: unknown, is_centred = false): void {
  const node = instance.drawn_node?.[0];
  if (node) write_text(node, { html: bbcode_to_html(text, keeps_lines()) }, is_centred);
  centre(node, is_centred);
}

export const alert_hooks: WebHalf = {
  get_html: () => '<div></div>',
  no_size_when_hidden: (element) =>
    !!element.get_static_property('at_to_top') || element.collapse_when_hidden(),

  register(instance) {
    instance.on_message('show_alert', (orig_props: AlertMessage) => {
      // On older pages its container draws it, unless it stands apart.
      const is_own_concern = is_newer(instance) || stands_above(instance);
      if (instance.run_mode() && is_own_concern) instance.ensure_drawn();
      if (instance.is_drawn) instance.message('do_show_alert', orig_props);
      else instance.state('pending_alert', { orig_props, start_time: Date.now() });
    });
  },

  initialize(instance) {
    const canvas = instance.drawn_node;
    if (!canvas) return;
    const shut = () => {
      if (collapses(instance)) canvas.css('display', 'none');
      instance._hide_me();
      instance._is_visible_me = false;
      instance._update_visible();
    };
    if (instance.edit_mode()) canvas.css('visibility', 'hidden');
    else if (!instance.thumbnail_mode()) shut();
    const is_centred = () => !!evaluate_property(instance, 'vertical_centering');
    instance.autorun(() =>
      write_alert(instance, evaluate_property(instance, 'text'), is_centred()),
    );
    let last: Showing | undefined;
    instance.on_message('do_show_alert', (shown: AlertMessage) => {
      // A later message takes the alert over.
      stop_velocity(canvas);
      instance.clearTimeout(last?.hold);
      write_alert(instance, shown.message, !!instance.get_static_property('vertical_centering'));
      instance._display_me();
      instance._is_visible_me = true;
      instance._update_visible();
      last = play_alert(instance, shown, shut);
    });
    show_pending(instance);
  },

  position_canvas(canvas, instance) {
    if (!stands_above(instance)) {
      instance.container?.add(instance);
      return;
    }
    keep_styled(instance, canvas, top_style);
    canvas.appendTo(instance.run_mode() ? document.body : '.canvas');
    instance.on_destroy(() => void canvas.remove());
  },
};
