import { FILL_POPUP_BOTTOM, HORIZONTAL_SPACING, INITIAL_POPUP_TOP } from '@/constants/popup';
import { POPUP_ZINDEX } from '@/constants/runmode';
import { ERROR_SOURCES } from '@/constants/workflow';
import type { StyleRecord } from '@/core/core_elements/components/css_text';
import { keep_styled } from '@/core/core_elements/components/hook_styles';
import { tell_uncaught_error } from '@/core/core_events/uncaught_errors';
import type { ElementInstance } from '@/core/element_instance';
import { show_progress_line } from '@/core/status_bar';
import type { WebHalf } from '@/lang/contracts/element_definition';
import type { StartingContext } from '@/lang/contracts/workflow_run';
import { on_property_change } from '@/lang/evaluation/element_eval';
import * as sizes from '@/lang/evaluation/element_props';
import { or_throw } from '@/lib';
import { PromiseClass } from '@/u/shared/async/k_async';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { container_hooks } from '../group';
import { apply_greyout_color } from './greyout';
import { height_of_layer } from './layers';
import { follow_heights } from './placement';
import { forget_popup, hide_popup, show_popup } from './showing';

/*
 * Above a web page stand popups, panels, floating groups and alerts, each in a box of its own at the end
 * of the document (`components/BodyPortal`). This folder keeps the layers of the popups that are open,
 * what darkens and blurs the page behind them, whether that scrolls, and the focus, which stays in them.
 * Where an element stands is told once, as a style: its component follows it, and so do the hooks that
 * draw it elsewhere (`components/hook_styles`).
 */

export const popup_layer = (instance: ElementInstance): number =>
  POPUP_ZINDEX + height_of_layer(instance as WebElementInstance);

/** As wide as the window lets it be, in its middle. */
export function popup_box(instance: ElementInstance): StyleRecord {
  const fits = sizes.is_fitting_height(instance);
  return {
    left: 0,
    right: 0,
    'margin-left': 'auto',
    'margin-right': 'auto',
    width: sizes.is_fitting_width(instance)
      ? 'fit-content'
      : `calc(100% - ${2 * HORIZONTAL_SPACING}px)`,
    height: fits ? 'auto' : 'initial',
    bottom: fits ? '' : FILL_POPUP_BOTTOM,
    'overflow-y': 'auto',
    'grid-template-rows': fits ? 'minmax(100%, max-content)' : undefined,
    'z-index': popup_layer(instance),
  };
}

export const popup_limits = (instance: ElementInstance): StyleRecord => ({
  'min-width': sizes.min_width_css(instance),
  'max-width': sizes.max_width_css(instance),
  'min-height': sizes.min_height_css(instance),
  'max-height': sizes.max_height_css(instance),
});

/** Runs the popup's own workflows, which nobody has pressed anything for. */
function run_popup_workflows(popup: WebElementInstance, event_type: string): void {
  popup.start_child_drawing();
  const events = [...popup.element.get_related_workflows(event_type)];
  if (!events.length) return;
  const end_progress = show_progress_line('popup workflows');
  const tell_failure = (error: unknown) =>
    tell_uncaught_error(error, ERROR_SOURCES.ELEMENT_WORKFLOW);
  const context = { element: popup, tell_failure } as StartingContext;
  const run = new PromiseClass(() => or_throw().workflow.run_workflows(context, events, true));
  run.callback((error) => {
    end_progress();
    if (error != null) tell_failure(error);
  });
}

export const popup_hooks: WebHalf = {
  ...container_hooks,
  no_size_when_hidden: true,

  register(instance) {
    instance._has_been_hidden = true;
    instance.on_message('popup_opened', () => run_popup_workflows(instance, 'PopupOpened'));
    instance.on_message('popup_closed', () => run_popup_workflows(instance, 'PopupClosed'));
    instance.on_destroy(() => forget_popup(instance));
  },

  do_show: (instance, transition, options, animate) =>
    show_popup(instance, transition, options, !!animate),
  do_hide: (instance, transition, options, animate) =>
    hide_popup(instance, transition, options, !!animate),

  position_canvas(canvas, instance) {
    const runs = instance.run_mode();
    canvas.css({ top: INITIAL_POPUP_TOP, position: runs ? 'fixed' : 'absolute' });
    canvas.appendTo(runs ? document.body : '.canvas');
    instance.on_destroy(() => void canvas.remove());
    keep_styled(instance, canvas, (popup) => ({ ...popup_box(popup), ...popup_limits(popup) }));
    if (!runs) return;
    canvas.css('display', 'none');
    follow_heights(instance);
  },

  initialize(instance) {
    on_property_change(instance, 'greyout_color', (color) => apply_greyout_color(instance, color));
  },
};
