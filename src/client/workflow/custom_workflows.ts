import {
  build_duplicate_per_item_context,
  wf_params_from_properties,
} from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import { StaticObject } from '@/db/values/StaticObject';
import type { ActionCallback } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { StepResult } from '@/lang/contracts/workflow_start';
import { evaluate_wf_properties } from '@/lang/evaluation/node_eval';
import type { Action } from '@/lang/workflow/Action';
import { find_custom_event_element } from '@/lang/workflow/custom_events';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { run_once } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { OwnerError, UnexpectedError } from '@/u/shared/errors';
import { is_record, own } from '@/u/shared/k_object';
import type { Ending } from './run_actions';
import { read_step } from './run_context';
import { outcome_at } from './skipped_steps';
import type { WorkflowEngine } from './WorkflowEngine';

/** Seconds that a condition may wait for its data. */
const TIMEOUT = 30;

/** Runs the workflow that the action triggers, as a part of the run that triggers it. */
export function run_custom_workflow(
  engine: WorkflowEngine,
  caller: WorkflowRunContext,
  trigger: Action,
): PromiseClass<Ending> {
  const event = trigger.get_custom_event();
  return evaluate_wf_properties(trigger, caller).then<Ending>((properties) => {
    if (!event?.exists()) return undefined;
    if (!properties.condition || was_passed_over(caller, trigger)) {
      return return_nothing(caller, trigger, event);
    }
    const context = child_context(caller, trigger, event, properties);
    const has_to_run = run_once(TIMEOUT, () => engine.should_workflow_run(context, event));
    return has_to_run.then<Ending>((runs) => {
      if (!runs) return return_nothing(caller, trigger, event);
      return engine._run_workflow(context, event).then<Ending>((ending) => {
        if (!ending) hand_back(context);
        return ending;
      });
    });
  });
}

/**
 * The server may be done by now, and its later steps have changed the data: whether this one runs was
 * decided there, by what it was then.
 */
function was_passed_over(
  { server_completion_promise, server_call_context = '' }: WorkflowRunContext,
  trigger: Action,
): boolean {
  const known = server_completion_promise?.inspect();
  if (known?.state !== 'fulfilled' || !trigger.requires_server()) return false;
  const triggers = server_call_context.split('.').slice(0, -1);
  const { step_results } = outcome_at(triggers, known.value);
  return is_empty_record(own(step_results, trigger.id() as string)?.return_value);
}

/** Of a custom workflow that the server has passed over it tells no results. */
const is_empty_record = (results: unknown): boolean =>
  is_record(results) && !Object.keys(results).length;

/** What the custom workflow returns is the result of its trigger. */
function hand_back({ triggered_by, return_values, event }: WorkflowRunContext): void {
  if (!triggered_by) return;
  const { caller, trigger } = triggered_by;
  if (return_values) give_result(caller, trigger, return_values);
  else return_nothing(caller, trigger, event);
}

/** The trigger may have run before, in the same run: what it gave then is no longer true. */
function return_nothing(
  caller: WorkflowRunContext,
  trigger: Action,
  event: GenericEvent,
): undefined {
  const nothing = nothing_returned(event);
  if (nothing) give_result(caller, trigger, nothing);
}

/** The result of a trigger whose workflow has returned nothing, where that declares a result. */
export function nothing_returned(event: GenericEvent): StaticObject | undefined {
  const fields = event.returnFields();
  if (!fields.length) return undefined;
  const nothing = Object.fromEntries(fields.map(({ return_id }) => [return_id, null]));
  return new StaticObject(nothing, undefined, event.returnValueKtype().id());
}

/** The result can be read at once; a trigger changes nothing that its properties would tell. */
function give_result(caller: WorkflowRunContext, trigger: Action, result: AuthorValue): void {
  caller.update_from_action(trigger, new PromiseClass(undefined, 'fake_properties'), result);
}

/** After the app was left from a custom workflow, those that triggered it go on behind their triggers. */
export function go_on_in_callers(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
): PromiseClass<Ending> {
  const { triggered_by } = context;
  if (!triggered_by) return new PromiseClass<Ending>();
  const { caller, trigger } = triggered_by;
  hand_back(context);
  return engine
    .run_subsequent_actions(caller, trigger)
    .then<Ending>((ending) => ending ?? go_on_in_callers(engine, caller));
}

/** What a custom workflow is evaluated with. */
export function child_context(
  caller: WorkflowRunContext,
  trigger: Action,
  event: GenericEvent,
  properties: AuthorValue,
): WorkflowRunContext {
  const id = trigger.id() as string;
  const passed = caller._previously_run_custom_events ?? {};
  if (Object.hasOwn(passed, id)) {
    throw new OwnerError(
      'Circular custom workflow -- custom workflows cannot call themselves (either directly or indirectly)',
    );
  }
  const child = build_duplicate_per_item_context(caller, wf_params_from_properties(properties));
  return Object.assign(child, {
    event,
    triggered_by: { caller, trigger },
    return_values: undefined,
    _previously_run_custom_events: { ...passed, [id]: true as const },
    original_context: caller.original_context ?? caller,
    element: find_custom_event_element(trigger, caller.element),
    server_call_context: `${caller.server_call_context ?? ''}${id}.`,
    ...ways_through_caller(child),
  });
}

/** How a custom workflow reads what the server call of the whole run has brought. */
export const ways_through_caller = (
  child: WorkflowRunContext,
): Pick<WorkflowRunContext, 'get_server_outcome' | '_fetch_updates'> => ({
  get_server_outcome: (action, callback) => get_inner_outcome(child, action, callback),
  _fetch_updates(action) {
    const { caller, trigger } = triggered(child);
    return caller
      ._fetch_updates(trigger)
      .then((changes) => own(changes, action.id() as string) ?? ({} as AuthorValue));
  },
});

const triggered = ({ triggered_by }: WorkflowRunContext) =>
  triggered_by as NonNullable<WorkflowRunContext['triggered_by']>;

/** The server tells the results of a custom workflow as the result of its trigger. */
function get_inner_outcome(
  child: WorkflowRunContext,
  action: Action,
  callback: ActionCallback,
): void {
  const { caller, trigger } = triggered(child);
  const id = action.id() as string;
  const read = (step?: StepResult) => callback(null, read_step(child, step).return_value);
  const streamed = child.stream_client?.getServerActionOutcome(id, child);
  if (streamed) {
    streamed.callback((error: unknown, outcome?: AuthorValue) => {
      if (error != null) callback(error);
      else if (outcome?.getRes) callback(null, outcome.getRes());
      else read(outcome?.step_results?.[id]);
    });
    return;
  }
  caller.get_server_outcome(trigger, (error, outcomes) => {
    child.server_workflow_completed = true;
    if (error != null) callback(error);
    else if (Object.hasOwn(outcomes ?? {}, id)) read(outcomes[id]);
    // The workflow ends here, too. An action that may leave the app would seem to have left it.
    else if (is_empty_record(outcomes)) callback(action.A.resume ? null : 'aborted');
    else {
      callback(
        new UnexpectedError('Error Getting Server Outcome', {
          outcome_for: id,
          have_outcomes: Object.keys(outcomes ?? {}),
        }),
      );
    }
  });
}
