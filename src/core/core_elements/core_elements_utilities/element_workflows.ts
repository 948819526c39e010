/*
 * Takes a press from the event to the end of its workflows. run_element_workflow turns away
 * presses that don't count and marks the button as busy; check_and_run then freezes what the
 * workflows read, checks the inputs and either starts the workflows or moves the focus to an
 * invalid input. The state force_pressed spans all of this and serves as the lock against a second
 * press. A failure goes through handle_failure, which releases the lock after the error has been
 * dealt with.
 */
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { ERROR_SOURCES } from '@/constants/workflow';
import {
  build_wf_error_object,
  error_context,
  handle_uncaught_error,
} from '@/core/core_events/uncaught_errors';
import type { ElementInstance } from '@/core/element_instance';
import { show_progress_line } from '@/core/status_bar';
import type { DataSources } from '@/lang/contracts/context';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import type { StartingContext } from '@/lang/contracts/workflow_run';
import type { Root } from '@/lang/elements/Root';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import { FrozenState } from '@/lang/workflow/FrozenState';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { alert } from '@/platform/alert';
import { alert_text } from '@/shared/alert_text';
import { did_event_pass_through } from '@/u/client/dom';
import { run_once } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { DeprecatedVersionError } from '@/u/shared/errors';
import { element_hooks } from './element_hooks';
import { find_invalid_inputs } from './input_checks';

/** Of every type whose elements start workflows when they are pressed. */
export const start_workflow_field_names: Record<string, FieldRecord> = {
  start_workflow: { no_states: true },
  button_disabled: {},
};

/** The events that ran; true when an invalid input has the focus instead; nothing when disabled. */
type Press = PromiseClass<GenericEvent[] | true | undefined>;

/** Seconds. */
const TIME_FOR_DISABLED = 5;
const TIME_FOR_INPUTS = 30;

/**
 * Runs the workflows of an event of the element: those given, or all of that type. Nothing while
 * they already run, or when there are none. Somebody who is no user sets `is_programmatic`: plugins.
 */
export function run_element_workflow(
  instance: ElementInstance,
  event_type: string,
  ui_event?: Event | null,
  workflows?: Iterable<GenericEvent> | null,
  more?: DataSources,
  is_programmatic = false,
): Press | undefined {
  // A programmatic call skips these checks, leaves force_pressed alone and isn't stopped by
  // button_disabled.
  if (!is_programmatic) {
    const is_taken = ui_event && did_event_pass_through(ui_event, CLICKABLE_ELEMENT);
    if (is_taken || (ui_event && element_hooks.is_stray_click(instance, ui_event))) {
      return undefined;
    }
    if (instance.state('force_pressed')) return undefined;
  }
  const events = [...(workflows ?? instance.element.get_related_workflows(event_type))];
  // Must come before force_pressed is set: nothing after this return would clear it again.
  if (!events.length) return undefined;

  // Set before anything asynchronous starts, so a second press that follows at once already finds
  // it.
  if (!is_programmatic) instance.state('force_pressed', true);
  const release = () => {
    if (!is_programmatic) instance.state('force_pressed', false);
  };
  const tell_failure = (error: unknown, done?: () => void) =>
    handle_failure(instance, error, more, done);

  // Made before the work begins, so that the progress line and the release hang on one promise,
  // which the chain at the end settles either way.
  const press: Press = new PromiseClass(undefined, 'button press evaluation');
  const end_wait = show_progress_line(press);
  press.callback(() => end_wait());
  // On failure the release is passed on as done, and the button stays busy while the error
  // workflows run.
  press.then(release, (error) => tell_failure(error, release));
  const is_disabled = is_programmatic
    ? new PromiseClass(false)
    : run_once(TIME_FOR_DISABLED, () => !!evaluate_property(instance, 'button_disabled'));
  // A disabled button ends the press with undefined and without an error, so it is released in the
  // normal way.
  is_disabled
    .then<GenericEvent[] | true | undefined>((disabled) =>
      disabled ? undefined : check_and_run(instance, events, { more, tell_failure }),
    )
    .callback(press.make_cb());
  return press;
}

/** The same for the user's own taps, which somebody who debugs the app may want for other things. */
export function run_element_workflow_if_debugger_allow(
  ...call: Parameters<typeof run_element_workflow>
): Press | undefined {
  const is_taken = or_throw().workflow.debugger?.elementClicked?.(call[0]);
  // When the debugger takes the press, the caller still gets a promise instead of undefined, but
  // force_pressed isn't touched and no workflow starts.
  return is_taken ? new PromiseClass() : run_element_workflow(...call);
}

function check_and_run(
  element: ElementInstance,
  events: readonly GenericEvent[],
  { more, tell_failure }: { more?: DataSources; tell_failure: StartingContext['tell_failure'] },
): Press {
  const context = {
    element,
    inputs_must_be_valid: true,
    datasources: get_basic_datasources(element.element.root() as Root, more),
    tell_failure,
  } as StartingContext;
  // Freezing has to finish before the inputs are checked, because find_invalid_inputs also asks
  // the frozen state whether an input is invalid.
  const frozen_state = new FrozenState(context);
  const frozen = new PromiseClass<void>(undefined, 'freezing what the workflows read');
  frozen_state.freeze_workflows(events, frozen.make_cb());
  return frozen
    .then(() =>
      run_once(TIME_FOR_INPUTS, () =>
        find_invalid_inputs(element, events, { ...context, frozen_state }),
      ),
    )
    .then<GenericEvent[] | true | undefined>(({ min_top }) => {
      // No invalid input was found. One of them is enough to hold back all the events, not just
      // the one that reads it.
      if (!min_top) return or_throw().workflow.run_workflows(context, events, true) as AuthorValue;
      // The focus waits for the scrolling, while the press itself ends with true right away.
      element_hooks.scroll_into_view(min_top, () => min_top.message('set_focus'));
      return true;
    });
}

/** The element's own workflows for errors come first, then those of the pages, then an alert. */
export function handle_failure(
  instance: ElementInstance,
  original_error: unknown,
  more?: DataSources,
  done?: () => void,
): void {
  run_error_workflows(instance, original_error, more).callback((failure, is_handled) => {
    // Three cases: null when an error workflow ran, the new error when that workflow failed
    // itself, and the original one when none ran.
    handle_uncaught_error({
      original_error: is_handled ? null : (failure ?? original_error),
      caught_from: ERROR_SOURCES.ELEMENT_WORKFLOW,
      cb: (error) => {
        // Of an outdated app its own view tells.
        if (error != null && !(error instanceof DeprecatedVersionError)) alert(alert_text(error));
        // Called with or without an alert; otherwise the button would stay busy.
        done?.();
      },
    });
  });
}

/** Whether one has run. */
function run_error_workflows(
  instance: ElementInstance,
  error: unknown,
  more?: DataSources,
): PromiseClass<boolean> {
  const events = instance.element.get_related_workflows('OnError');
  if (!events.length) return new PromiseClass(false);
  const context = error_context(instance, build_wf_error_object(error), more);
  const run = new PromiseClass(() => or_throw().workflow.run_workflows(context, events, true));
  // An empty list means that the conditions of all these workflows failed, so the error still
  // counts as unhandled.
  return run.then((ran) => ran.length > 0);
}
