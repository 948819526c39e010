/*
 * Takes a popup through opening and closing. Opening gives it a layer and a greyout, then either
 * reveals it with an effect in run mode or simply displays it in the editor. Closing plays the
 * effect out, but gives up the layer at once, so the popup below is on top while this one is still
 * fading. The layer must exist before the popup is revealed. One variable, closing, is shared by
 * all popups and holds the single Escape listener.
 */
import { is_composing } from '@/u/client/dom';
import { is_stray } from '@/web/clicks';
import { perform_animate_in, perform_animate_out, stop_effect } from '@/web/effects';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { VelocityOptions } from '@/web/velocity';
import { enter, give_focus_back, is_busy, take_focus } from './focus';
import {
  apply_blur_effect_to_greyout,
  blurs,
  fade_greyout_in,
  fade_greyout_out,
  get_greyout,
  remove_blur_effect_to_greyout,
} from './greyout';
import { add_layer, get_top_layer, remove_layer, set_body_overflow } from './layers';
import { get_popup_positioning, hold_touches, resize_popup_if_legacy } from './placement';

/** How popups come and go, whoever draws them. */

interface Transition {
  animation: string;
}

const FADE = { duration: 300 };
/** Until the popup stands, in milliseconds. */
const TIME_TO_STAND = 400;

/** Gives the popup its place above all others. */
export function open_layer(instance: WebElementInstance): void {
  // Forgets the scroll position of the last opening. While one is remembered,
  // get_popup_positioning keeps the popup on the page at that place, even if it would now fit the
  // window.
  instance.state('has_been_absolutely_positioned', null);
  add_layer(instance);
  get_greyout(instance);
  blur_behind(instance);
}

/**
 * Needed at opening and again when the popup above closes, since each popup brings its own
 * strength of blur.
 */
function blur_behind(popup: WebElementInstance): void {
  if (!blurs(popup)) return;
  apply_blur_effect_to_greyout(popup, popup.get_static_property('greyout_blur') ?? 0);
}

export function show_popup(
  instance: WebElementInstance,
  transition: Transition,
  options: VelocityOptions,
  animate: boolean,
): void {
  open_layer(instance);
  if (instance.run_mode()) reveal(instance, transition, options, animate);
  else show_while_edited(instance);
}

/**
 * The editor gets no effect, focus or Escape handling. A thumbnail goes without the greyout, too.
 */
export function show_while_edited(instance: WebElementInstance): void {
  instance.drawn_node?.css('display', '');
  instance._is_visible_me = true;
  instance._display_me();
  instance._update_visible();
  if (!instance.thumbnail_mode()) get_greyout(instance).css('display', 'block');
}

/** Shows a popup that has its layer. */
export function reveal(
  instance: WebElementInstance,
  transition: Transition,
  options: VelocityOptions,
  animate: boolean,
): void {
  // An effect that still hides the popup would end in display none and take away what is shown
  // here.
  stop_effect(instance);
  // Another popup may have blurred it.
  instance.drawn_node?.css({ display: '', filter: '' });
  // Comes after display is cleared, because the height is measured on the node as it will stand.
  get_popup_positioning(instance);
  if (animate) perform_animate_in(instance, transition, options);
  else perform_animate_in(instance, { animation: 'transition.fadeIn' }, FADE);
  instance._set_immediate(() => resize_popup_if_legacy(instance));
  fade_greyout_in(instance);
  take_focus(instance);
  // The plain fade takes 300 ms, so it is over when the focus moves at 400 ms. A longer effect
  // from the options may still be running.
  instance.setTimeout(() => {
    focus_first_input(instance);
    enter(instance);
  }, TIME_TO_STAND);
  // The property speaks of Escape, but it also keeps a click on the greyout from closing the
  // popup.
  if (!instance.get_static_property('prevent_user_from_closing_through_esc')) {
    close_with_escape(instance);
    // The old handler goes first, or a popup opened twice would answer one click twice.
    get_greyout(instance)
      .off('click.popup')
      .on('click.popup', ({ originalEvent }) => {
        // A double click may have opened it.
        if (!originalEvent || !is_stray(instance, originalEvent)) instance.do_hide();
      });
  }
  instance.message('popup_opened');
}

export function hide_popup(
  instance: WebElementInstance,
  transition: Transition,
  options: VelocityOptions,
  animate: boolean,
): void {
  if (!instance.is_drawn) return;
  stop_effect(instance);
  if (blurs(instance)) remove_blur_effect_to_greyout(instance);
  const canvas = instance.drawn_node;
  // Only what can be seen in run mode fades out. Otherwise popup and greyout vanish at once, and
  // no popup_closed message is sent.
  if (instance.run_mode() && canvas?.is(':visible') && canvas.css('visibility') !== 'hidden') {
    // It counts as hidden from now on, and yet is seen until the effect ends.
    instance.set_animating(true);
    const gone = { display: 'none' };
    if (animate) perform_animate_out(instance, transition, { ...options, ...gone });
    else perform_animate_out(instance, { animation: 'transition.fadeOut' }, { ...FADE, ...gone });
    fade_greyout_out(instance);
    instance.message('popup_closed');
  } else {
    canvas?.css('display', 'none');
    get_greyout(instance).css('display', 'none');
  }
  instance._is_visible_me = false;
  instance._update_visible();
  close_layer(instance);
}

function close_layer(instance: WebElementInstance): void {
  hold_touches();
  // The layer goes before get_top_layer is asked, which would otherwise answer with the popup that
  // is closing.
  remove_layer(instance);
  set_body_overflow();
  const below = get_top_layer();
  if (below) {
    blur_behind(below);
    // It may still be seen going.
    instance.drawn_node?.css('filter', '');
  }
  if (instance.run_mode()) give_focus_back(instance);
}

/** What a popup leaves behind that goes while it is open. */
export function forget_popup(instance: WebElementInstance): void {
  if (closing?.popup === instance) stop_listening();
  // Without a layer the popup was not open, so body, blur and focus stay as they are.
  if (!remove_layer(instance)) return;
  if (blurs(instance)) remove_blur_effect_to_greyout(instance);
  close_layer(instance);
}

/** The popup that the next Escape closes: the one that was shown last. */
let closing: { popup: WebElementInstance; hear: (event: KeyboardEvent) => void } | undefined;

/**
 * Removing a listener takes the very function that was added, which is why closing keeps it beside
 * the popup.
 */
function stop_listening(): void {
  if (closing) document.removeEventListener('keydown', closing.hear);
  closing = undefined;
}

function close_with_escape(popup: WebElementInstance): void {
  // Showing B over A replaces A's listener, so one press of Escape never closes both.
  stop_listening();
  const hear = (event: KeyboardEvent) => {
    // While an input method is composing, Escape belongs to the composition.
    if (event.key !== 'Escape' || is_composing(event)) return;
    // Stops before hiding, so that a further Escape doesn't reach a popup already on its way out.
    stop_listening();
    popup.do_hide();
  };
  closing = { popup, hear };
  document.addEventListener('keydown', hear);
}

/** The first by the order of the tab key, unless somebody is at work already. */
function focus_first_input(popup: WebElementInstance): void {
  if (is_busy(popup)) return;
  const order = (input: WebElementInstance): number => input.state('tab_index') ?? 0;
  // Inputs without a tab index, or with 0, drop out: of 3, 0 and 1 the one with 1 gets the focus.
  // Equal numbers keep the order of the tree.
  const [first] = inputs_in(popup)
    .filter((input) => order(input) && input.is_visible(true))
    .sort((one, other) => order(one) - order(other));
  // One for dates would open its calendar.
  if (first && first.element.type() !== 'DateInput') first.message('set_focus');
}

/**
 * Searches depth first. An input that isn't drawn is left out together with all it holds, while a
 * plain container is only passed through.
 */
const inputs_in = (holder: WebElementInstance): WebElementInstance[] =>
  holder.children.flatMap((child) => {
    const takes_focus = child.get_messages().includes('set_focus');
    if (!takes_focus) return inputs_in(child);
    return child.drawn_node ? [child, ...inputs_in(child)] : [];
  });
