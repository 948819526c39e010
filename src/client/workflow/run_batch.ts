/*
 * Takes the events of one trigger from freezing their inputs to finished workflows. Each event
 * gets a context, and the two travel together as a Run through the condition check, a second
 * freeze and the dropping of invalid states. What remains goes to the server in a single call and
 * is then run here in order. The server step writes promises and the stream client into the
 * contexts, and the local run reads them, so that step has to come first.
 */
import type { StartingContext, WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { evaluate_event_condition } from '@/lang/evaluation/node_eval';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import { FrozenState } from '@/lang/workflow/FrozenState';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { cookies_enabled } from '@/u/client_storage';
import { run_once } from '@/u/shared/async/autorun';
import { PromiseClass, promise_array, WaitFor } from '@/u/shared/async/k_async';
import { OwnerError, UnexpectedError, UserError } from '@/u/shared/errors';
import { run_workflow } from './run_actions';
import { create_context } from './run_context';
import { type ServerCall, start_server_call } from './server_call';
import { make_stream_client } from './stream_clients';
import type { WorkflowEngine } from './WorkflowEngine';

/** One workflow of a batch. */
export interface Run {
  event: GenericEvent;
  context: WorkflowRunContext;
}

/** Seconds that a batch may wait for the data that its workflows begin with. */
const TIMEOUT = 30;
/** Milliseconds between looks at whether everything is done. */
const LOOK_AGAIN = 100;

/**
 * Runs the workflows of one trigger: one after another here, all at once on the server. Gives the
 * events whose conditions held.
 */
export function run_workflows(
  engine: WorkflowEngine,
  starting: StartingContext,
  events: Iterable<GenericEvent>,
  warns_on_leave: boolean,
): PromiseClass<GenericEvent[]> {
  const { element } = starting;
  if (!element) throw new UnexpectedError('context must contain an element');
  starting.datasources ??= get_basic_datasources(element.element.root());
  // Runs are given up once the engine's number is higher: a batch begun at 3 starts no further
  // action after the engine has moved to 4.
  starting.page_context_id = engine.page_context_id;
  const frozen_state = starting.frozen_state ?? new FrozenState(starting);

  // Both keys are taken before the first asynchronous step, so that whoever waits for the engine's
  // work also waits for a batch that is still freezing.
  const sending = engine.all_sent_to_server.make(TIMEOUT, 'freezing workflows');
  const beginning = engine.all_client_completed.make(TIMEOUT, 'starting workflows');
  if (warns_on_leave) warn_until_done(engine);

  const result = new PromiseClass<GenericEvent[]>(undefined, 'running workflows');
  // An iterable may be good for one pass only, and the events are needed for the freeze and again
  // for the contexts.
  const all = [...events];
  const frozen = new PromiseClass<void>(undefined, 'freezing workflows');
  frozen_state.freeze_workflows(all, frozen.make_cb());
  frozen
    .then(() =>
      should_events_run(
        engine,
        all.map((event) => ({ event, context: create_context(starting, event) })),
      ),
    )
    .then((runs) => refreeze_states(runs))
    .then((runs) => {
      const valid = filter_invalid_states(engine, runs);
      start_workflows_on_server(engine, valid);
      sending.turn();
      // Handed to the result but not returned, so the callback below lets go of the keys without
      // waiting for the workflows to end.
      result.resolve(run_in_order(engine, valid));
    })
    .callback((error) => {
      // A failure before or in the server step skips the turn above, and this key would go on
      // holding those who wait.
      sending.turn();
      beginning.turn();
      if (error != null) result.reject(error);
    });
  return result;
}

/** A failure ends the chain. */
function run_in_order(engine: WorkflowEngine, runs: readonly Run[]): PromiseClass<GenericEvent[]> {
  let chain = new PromiseClass<unknown>();
  for (const { context, event } of runs) {
    // If the second of three runs fails, the third never starts here, though the server was
    // already asked for the shares of all three.
    chain = chain.then(() => run_workflow(engine, context, event));
  }
  return chain.then(() => runs.map(({ event }) => event));
}

/** Beside the batch, whose own keys it waits for too. */
function warn_until_done(engine: WorkflowEngine): void {
  engine.warn_on_page_change = true;
  WaitFor(engine.all_client_completed, engine.all_sent_to_server, () =>
    setTimeout(() => {
      // New work may have begun during the pause, so the engine is asked again and the warning
      // stays until it agrees.
      if (engine.can_change_page()) engine.warn_on_page_change = false;
      else warn_until_done(engine);
    }, LOOK_AGAIN),
  );
}

export function should_events_run(
  engine: WorkflowEngine,
  runs: readonly Run[],
): PromiseClass<Run[]> {
  const answers = runs.map(({ context, event }) => {
    const answer = run_once(TIMEOUT, () => should_workflow_run(context, event));
    if (!engine.is_debugged()) return answer;
    return answer.then((runs) => runs || show_skipped(engine, context, event));
  });
  // Answers keep the order of the runs: true, false, true keeps the first and the third.
  return promise_array(answers).then((holds) => runs.filter((_, at) => holds[at]));
}

/** An author who looks at each step sees also what does not run. */
const show_skipped = (engine: WorkflowEngine, context: WorkflowRunContext, event: GenericEvent) =>
  engine.debug(event, new PromiseClass(), context).then(() => {
    engine.debug_done(context.run_id);
    return false;
  });

export function should_workflow_run(
  context: Pick<WorkflowRunContext, 'element'> & Partial<WorkflowRunContext>,
  event: GenericEvent,
): boolean {
  context.log?.(`in should_workflow run for ${event.id()}`);
  const runs = !!evaluate_event_condition(event, context);
  context.log?.(`should_workflow_run: ${runs}`);
  return runs;
}

/**
 * The first freeze covered all events on one state; now each run's own clone is frozen for its
 * event alone.
 */
export function refreeze_states(runs: readonly Run[]): PromiseClass<Run[]> {
  const refrozen = runs.map((run) => {
    const promise = new PromiseClass<Run>(undefined, 'refreezing');
    run.context.frozen_state.freeze_workflows([run.event], (error) =>
      error == null ? promise.resolve(run) : promise.reject(error),
    );
    return promise;
  });
  return promise_array(refrozen);
}

/**
 * Drops just the run concerned, after reporting it; its event is then missing from the batch's
 * result, too.
 */
export function filter_invalid_states(engine: WorkflowEngine, runs: readonly Run[]): Run[] {
  return runs.filter(({ context }) => {
    if (!context.frozen_state.has_invalid_state()) return true;
    const error = new OwnerError('Cannot run workflow -- relies on invalid inputs');
    engine.report_error(error, context);
    return false;
  });
}

export function start_workflows_on_server(engine: WorkflowEngine, runs: readonly Run[]): void {
  // Thrown only when an event needs the server, so a batch that stays on the client still runs.
  const refusal = engine.abort_server_calls();
  const calls: ServerCall[] = [];
  for (const { context, event } of runs) {
    if (!cookies_enabled() && engine.uses_cookies(event)) {
      throw new UserError(
        null,
        'Oops! Your browser seems to have cookies disabled. Make sure cookies are enabled.',
      );
    }
    if (!engine.uses_server(event)) {
      // Made without arguments, these are settled from the start: run_workflow has no server share
      // to wait for.
      context.server_completion_promise = new PromiseClass();
      context.server_initiation_promise = new PromiseClass();
      continue;
    }
    if (refusal) throw refusal;
    if (engine.uses_stream(event)) {
      // The request takes one stream client. If the first and third runs stream, the first makes
      // it and the third adds its event.
      const shared = calls.find((call) => call.context.stream_client)?.context.stream_client;
      context.should_stream = true;
      shared?.addEvent(event);
      context.stream_client = shared ?? make_stream_client(event);
    }
    calls.push({ context, item: event });
    context.is_running_on_server = true;
  }
  // Called after the loop, so a throw for any event means that nothing of the batch is sent.
  start_server_call(engine, calls);
}
