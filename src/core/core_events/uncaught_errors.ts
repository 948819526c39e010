/*
 * Offers an error to the registered catcher workflows and reports what is left of it.
 * handle_uncaught_error turns the error into a code and a message, runs the catchers whose setting
 * covers its source and waits for their outcomes before it calls back. tell_uncaught_error builds
 * on it and shows an alert for a remainder. The set of catchers is shared by the whole module, so
 * whoever registers one has to call the returned function when its element goes.
 */
import { LEGACY_PARAM_ID } from '@/constants/core';
import { CAUGHT_ERROR_SOURCES, DEFAULT_CATCHER_TYPE, type ErrorSource } from '@/constants/workflow';
import { generate_wf_param_datasource } from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import type { ElementInstance } from '@/core/element_instance';
import { StaticObject } from '@/db/values/StaticObject';
import type { DataSources } from '@/lang/contracts/context';
import type { StartingContext } from '@/lang/contracts/workflow_run';
import type { Root } from '@/lang/elements/Root';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { human_friendly } from '@/logger';
import { alert } from '@/platform/alert';
import { alert_text } from '@/shared/alert_text';
import { PromiseClass, promise_array } from '@/u/shared/async/k_async';
import { ExpectedError, ensure_kestro_error } from '@/u/shared/errors';

/** A workflow that runs when nobody else has taken an error. */
interface Catcher {
  event: GenericEvent;
  element: ElementInstance;
}

/** Of all views that are alive, in the order in which they came. */
const catchers = new Set<Catcher>();

export function register_catcher(event: GenericEvent, element: ElementInstance): () => void {
  // A new object for each call, so the same event on two elements makes two entries, and each
  // cleanup removes just its own.
  const catcher = { event, element };
  catchers.add(catcher);
  return () => void catchers.delete(catcher);
}

/** What a workflow that handles an error is told of it. */
export function build_wf_error_object(thrown: unknown): { code: string; message: string } {
  const error = ensure_kestro_error(thrown);
  const otherwise = error instanceof ExpectedError ? 'MISCELLANEOUS' : 'TEMPORARY_BUG';
  // The message itself serves as the code. An ExpectedError with an empty message gets
  // MISCELLANEOUS, another error without one gets TEMPORARY_BUG.
  return { code: error.message || otherwise, message: human_friendly(error) };
}

export function error_context(
  element: ElementInstance,
  record: ReturnType<typeof build_wf_error_object>,
  more?: DataSources,
): StartingContext {
  const value = new StaticObject(record, undefined, 'sys.error');
  const datasources = get_basic_datasources(element.element.root() as Root, more);
  // Set last, so that it replaces a get_wf_param that the datasources may already have; the
  // workflow reads the error as the parameter LEGACY_PARAM_ID.
  datasources.get_wf_param = generate_wf_param_datasource({ [LEGACY_PARAM_ID]: value });
  return { element, datasources };
}

interface UncaughtError {
  original_error: unknown;
  caught_from?: ErrorSource;
  cb: (error?: unknown) => void;
}

/** Hands the error to the pages' catchers. Calls back once: with null when one has dealt with it. */
export function handle_uncaught_error({ original_error, caught_from, cb }: UncaughtError): void {
  if (original_error == null) {
    cb(null);
    return;
  }
  const record = build_wf_error_object(original_error);
  // Works on a copy, so a catcher that comes or goes while the runs start does not change this
  // round.
  const runs = [...catchers]
    .filter((catcher) => catches(catcher, caught_from))
    .map((catcher) => {
      const context = error_context(catcher.element, record);
      return outcome_of(or_throw().workflow.run_workflows(context, [catcher.event], true));
    });
  promise_array(runs).callback((_, outcomes = []) => {
    // A failing catcher outweighs one that succeeded: if one has run and another failed with X,
    // the callback gets X and not null. If no catcher matched, or none ran an event, it gets the
    // original error.
    const failed = outcomes.find(({ failure }) => failure != null);
    if (failed) cb(failed.failure);
    else cb(outcomes.some(({ has_run }) => has_run) ? null : original_error);
  });
}

/** The same, and an alert tells the user of what no catcher has dealt with. */
export function tell_uncaught_error(original_error: unknown, caught_from: ErrorSource): void {
  const cb = (error?: unknown) => {
    if (error != null) alert(alert_text(error));
  };
  handle_uncaught_error({ original_error, caught_from, cb });
}

function catches({ event }: Catcher, source: ErrorSource | undefined): boolean {
  // An error without a source goes to every catcher, whatever its setting.
  if (!source) return true;
  const type = event.get_static_property('caught_error_origins');
  // A catcher whose setting is unset or unknown is treated as one of the default type.
  const caught = CAUGHT_ERROR_SOURCES.get(type) ?? CAUGHT_ERROR_SOURCES.get(DEFAULT_CATCHER_TYPE);
  return !!caught?.includes(source);
}

interface Outcome {
  failure: unknown;
  has_run: boolean;
}

function outcome_of(run: PromiseClass<GenericEvent[]>): PromiseClass<Outcome> {
  const outcome = new PromiseClass<Outcome>(undefined, run);
  // A failure is put into the outcome instead of rejecting it, so one failing catcher does not cut
  // short the wait for the others.
  run.callback((failure, events) => outcome.resolve({ failure, has_run: !!events?.length }));
  return outcome;
}
