import { ERROR_SOURCES } from '@/constants/workflow';
import {
  dehydrate_wf_params,
  generate_wf_param_datasource,
} from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import { handle_failure } from '@/core/core_elements/core_elements_utilities/element_workflows';
import { handle_uncaught_error, tell_uncaught_error } from '@/core/core_events/uncaught_errors';
import type { ElementInstance } from '@/core/element_instance';
import { rehydrate_tree } from '@/db/hydrate';
import type { StartingContext, WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { WorkflowCallOutcome } from '@/lang/contracts/workflow_start';
import { evaluate_action_clientside } from '@/lang/evaluation/node_eval';
import type { Action } from '@/lang/workflow/Action';
import { FrozenState } from '@/lang/workflow/FrozenState';
import { or_throw } from '@/lib';
import { error as log_error, warn } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { PromiseClass, WaitFor } from '@/u/shared/async/k_async';
import { get_uuid_seed } from '@/u/shared/ids';
import { go_on_in_callers, ways_through_caller } from './custom_workflows';
import { add_error_handling, follow_server_share } from './failures';
import { type KeptPlace, type KeptRun, keep_run, take_run } from './kept_runs';
import { find_instance, find_left, without_instances } from './left_elements';
import { ResumedElementInstance } from './ResumedElementInstance';
import { read_return } from './return_to_page';
import { type Ending, log_result } from './run_actions';
import { create_context, ways_to_server } from './run_context';
import { start_server_call } from './server_call';
import type { WorkflowEngine } from './WorkflowEngine';

type FromOutside = Record<string, unknown>;
/** What was brought from outside, or how the action that has left reads it. */
export type Brought = FromOutside | ((action: Action) => FromOutside);

/** Seconds that the page may take to show the element again. */
const TIMEOUT = 30;

/** Goes on at an action that has left the app, with what it has brought back. */
export function resume_local(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  action: Action,
  from_outside?: FromOutside,
): PromiseClass<Ending> {
  note_resumption(context, action);
  record_draws(context);
  end_stream(context);
  start_server_call(engine, [{ context, item: action, send_to_server: from_outside }]);
  share_call(context);
  return go_on(engine, context, action);
}

function go_on(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  action: Action,
): PromiseClass<Ending> {
  const result = resume_action(engine, context, action)
    .then<Ending>((ending) => ending ?? go_on_in_callers(engine, context))
    .then<Ending>((ending) => context.server_initiation_promise?.then(() => ending) ?? ending);
  add_error_handling(engine, context, result);
  // Whoever started the run has long been told that it ended.
  result.then(null, (error) => context.tell_failure?.(error));
  follow_server_share(engine, context, result);
  return result;
}

const note_resumption = ({ log }: WorkflowRunContext, action: Action) =>
  log(`resuming workflow at action ${action.id()} ${action.type()}`);

/** Whoever continues the run draws no number twice. All contexts of the run hold the same generator. */
function record_draws({ uid_generator, UUID_SEED }: WorkflowRunContext): void {
  uid_generator.iterations = UUID_SEED.iterations;
  Object.assign(UUID_SEED, get_uuid_seed(uid_generator));
}

/** One client reads one reply. What the server does from here on, it tells at the end. */
function end_stream(context: WorkflowRunContext): void {
  for (let one: WorkflowRunContext | undefined = context; one; one = one.triggered_by?.caller) {
    Object.assign(one, { stream_client: undefined, should_stream: undefined });
  }
}

/** The new call also carries those that triggered the custom workflow from which the app was left. */
function share_call(context: WorkflowRunContext): void {
  const { server_call_id, server_initiation_promise, server_completion_promise } = context;
  for (let one: WorkflowRunContext | undefined = context; one; one = one.triggered_by?.caller) {
    Object.assign(one, {
      server_call_id,
      server_initiation_promise,
      server_completion_promise,
      server_call_context: '',
      server_workflow_completed: undefined,
      ...ways_to_server(one),
    });
  }
}

export function resume_action(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  action: Action,
): PromiseClass<Ending> {
  const promise = new PromiseClass<Ending>(undefined, `Resuming ${action.id()}`);
  context.log(`about to resume ${action.type()} ${action.id()}`);
  action.resume(context, (error, result) => {
    if (error != null) {
      promise.reject(error);
      return;
    }
    log_result(context, `successfully resumed ${action.type()}`, action, result);
    const properties = evaluate_action_clientside(action, context);
    promise.resolve(
      context
        .update_from_action(action, properties, result)
        .then(() => engine.run_subsequent_actions(context, action)),
    );
  });
  return promise;
}

/** The last one first. */
function callers_of({ triggered_by }: WorkflowRunContext) {
  const callers: Array<NonNullable<WorkflowRunContext['triggered_by']>> = [];
  for (let one = triggered_by; one; one = one.caller.triggered_by) callers.push(one);
  return callers;
}

const place_of = (context: WorkflowRunContext): KeptPlace => ({
  element_instance: context.element.dehydrate(),
  element_id: context.element.element_id(),
  current_wf_params: dehydrate_wf_params(context, (value) => value?.dehydrate?.() ?? value),
});

/** The workflows that have triggered the one that goes on, which do so behind it. */
function link_callers(
  context: WorkflowRunContext,
  callers: NonNullable<KeptRun['callers']>,
  elements: Array<ElementInstance | null>,
): void {
  let child = context;
  for (const [index, kept] of callers.entries()) {
    const trigger = or_throw().app().action(kept.trigger) as Action;
    const caller: WorkflowRunContext = {
      ...context,
      event: trigger.event(),
      element:
        elements[index] ?? new ResumedElementInstance(kept.element_instance, kept.element_id),
      datasources: with_parameters(context, kept),
      triggered_by: undefined,
    };
    Object.assign(caller, ways_to_server(caller));
    Object.assign(child, { triggered_by: { caller, trigger } }, ways_through_caller(child));
    child = caller;
  }
}

const with_parameters = (
  { datasources }: WorkflowRunContext,
  { current_wf_params }: KeptPlace,
): WorkflowRunContext['datasources'] => ({
  ...datasources,
  get_wf_param: generate_wf_param_datasource(
    rehydrate_tree(or_throw().db_instance(), current_wf_params),
  ),
});

/** Stores what the run needs to go on after the page was left, and gives the key to it. */
export function make_resume_key(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  action: Action,
  server_workflow_terminated?: boolean,
): string | undefined {
  const callers = callers_of(context);
  const has_next = [action, ...callers.map(({ trigger }) => trigger)].some((one) => one.next());
  if (!has_next && !engine.resume_uses_server(action, server_workflow_terminated)) {
    return undefined;
  }
  const outcome = context.server_completion_promise?.inspect();
  if (outcome?.state !== 'fulfilled') {
    warn('bad server outcome before navigation', { state: outcome?.state });
  }
  const { run_id, uid_generator, UUID_SEED, frozen_state } = context;
  uid_generator.iterations = UUID_SEED.iterations;
  keep_run({
    ...place_of(context),
    callers: callers.map(({ caller, trigger }) => ({
      ...place_of(caller),
      trigger: trigger.id() as string,
    })),
    to_resume: action.id() as string,
    frozen_state: frozen_state.serialize(),
    run_id,
    server_workflow_terminated,
    uid_generator,
    server_outcome_value: outcome?.state === 'fulfilled' ? outcome.value : undefined,
    is_user_action: (context.original_context ?? context).event.isUserAction(),
  });
  return run_id;
}

/** Takes up a run that a page has left behind. False when there is none under the key. */
export function resume(
  engine: WorkflowEngine,
  resume_key: string,
  brought?: Brought,
): PromiseClass<Ending | false> {
  const record = take_run(resume_key);
  if (!record) {
    log_error('Could not resume workflow, was not able to retrieve data', { resume_key });
    return new PromiseClass<Ending | false>(false);
  }
  const action = or_throw().app().action(record.to_resume) as Action;
  const from_outside = typeof brought === 'function' ? brought(action) : brought;
  const { callers = [] } = record;
  const shown = run_once(TIMEOUT, () =>
    [record, ...callers].map((place) => find_instance(place.element_instance)),
  );
  shown.then(null, (error) => tell_failure(record, null, error));
  return shown.then(([found = null, ...elements]) => {
    const { element_instance, element_id, run_id, uid_generator } = record;
    const element = found ?? new ResumedElementInstance(element_instance, element_id);
    const { page_context_id } = engine;
    const starting: StartingContext = {
      element,
      run_id,
      uid_generator,
      page_context_id,
      tell_failure: (error) => tell_failure(record, found, error),
      left_element: (id: string) => find_left(record.frozen_state, id),
    };
    FrozenState.deserialize(starting, without_instances(record.frozen_state));
    const context = create_context(starting, action.event());
    context.datasources = with_parameters(context, record);
    note_resumption(context, action);
    const outcome = record.server_outcome_value;
    if (engine.resume_uses_server(action, record.server_workflow_terminated)) {
      const is_done = outcome?.outcome === 'success' || outcome?.outcome === 'redirect';
      const resume_token = is_done ? outcome.resume_token : undefined;
      start_server_call(engine, [
        { context, item: action, send_to_server: from_outside, resume_token },
      ]);
      link_callers(context, callers, elements);
      share_call(context);
    } else {
      context.server_completion_promise = new PromiseClass<WorkflowCallOutcome>(outcome);
      context.server_initiation_promise = new PromiseClass();
      link_callers(context, callers, elements);
    }
    return go_on(engine, context, action);
  });
}

/** As if the page had never been left. */
function tell_failure(
  { is_user_action }: KeptRun,
  element: ElementInstance | null,
  error: unknown,
) {
  if (!is_user_action) {
    const caught_from = ERROR_SOURCES.GENERAL_WORKFLOW;
    handle_uncaught_error({ original_error: error, caught_from, cb: () => {} });
  } else if (element) handle_failure(element, error);
  else tell_uncaught_error(error, ERROR_SOURCES.ELEMENT_WORKFLOW);
}

/** At the start of a page: takes up what its address says was left, and that out of the address. */
export function initialize(engine: WorkflowEngine): void {
  const { location, element } = or_throw();
  const left = read_return(location.get_query());
  if (left) {
    const url = new URL(location.base_url);
    url.search = '';
    for (const [name, value] of Object.entries(left.query)) {
      if (value != null) url.searchParams.set(name, String(value));
    }
    location.set_url_without_refresh({ url: url.href });
    // Its steps are for what the page shows.
    WaitFor(element.ready_key, () => {
      // Its user has heard of a failure.
      engine.resume(left.resume_key, left.brought).then(null, () => {});
    });
  }
  engine._initialized.turn();
}
