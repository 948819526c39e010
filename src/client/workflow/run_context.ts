import { rehydrate_tree } from '@/db/hydrate';
import type { ActionCallback } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import type { StartingContext, WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { StateChange, StepResult, WorkflowCallOutcome } from '@/lang/contracts/workflow_start';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import type { Action } from '@/lang/workflow/Action';
import { FrozenState } from '@/lang/workflow/FrozenState';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { error as log_error } from '@/logger';
import { PromiseClass, WaitFor } from '@/u/shared/async/k_async';
import type { KeyBase } from '@/u/shared/async/keys';
import { timestamp } from '@/u/shared/dates';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { get_random_seed, get_uuid_seed, Random, UUID } from '@/u/shared/ids';
import { ChangedThings } from './ChangedThings';
import { follow_skipping } from './skipped_steps';

type StateChanges = Record<string, StateChange>;

/** A context for one run of the event's workflow, with a frozen state of its own. */
export function create_context(starting: StartingContext, event: GenericEvent): WorkflowRunContext {
  const uid_generator = starting.uid_generator ?? {
    timestamp: timestamp(),
    seed: get_random_seed(),
  };
  const random_seed = starting.random_seed ?? Math.random();
  const lines: string[] = [];
  const context = {
    ...starting,
    recursive_depth: 0,
    inputs_must_be_valid: true,
    datasources: starting.datasources ?? get_basic_datasources(starting.element.element.root()),
    event,
    uid_generator,
    UUID_SEED: get_uuid_seed(uid_generator),
    random_seed,
    random_generator: new Random(random_seed),
    changed_things: new ChangedThings(),
    log: (line: string) => void lines.push(line),
    dump_log: () => lines,
    run_id: starting.run_id ?? UUID(),
    update_from_action,
  } as WorkflowRunContext;
  (starting.frozen_state ?? new FrozenState(starting)).clone(context);
  return Object.assign(context, ways_to_server(context));
}

/** How a run reads what its own server call has brought. */
export function ways_to_server(
  context: WorkflowRunContext,
): Pick<WorkflowRunContext, 'get_server_outcome' | '_fetch_updates'> {
  return {
    get_server_outcome: (action, callback) => get_server_outcome(context, action, callback),
    _fetch_updates: (action) => fetch_updates(context, action),
  };
}

/** Milliseconds that a run waits for what the server has changed. */
const LONGEST_LOAD = 10_000;

/** By the promise of an answer: the same, once the data are here that were on their way when it came. */
const completions = new WeakMap<object, PromiseClass<WorkflowCallOutcome>>();

/** Whoever has waited for the server goes by what that has left, no longer by what he saw when he tapped. */
function completion_of({
  server_completion_promise,
}: WorkflowRunContext): PromiseClass<WorkflowCallOutcome> {
  if (!server_completion_promise) {
    return new PromiseClass<never>(() => {
      throw new UnexpectedError('the run has no server call');
    });
  }
  return get_or_make(completions, server_completion_promise, () =>
    server_completion_promise.then((outcome) => load_newer_data().then(() => outcome)),
  );
}

/** For what is on its way by now alone: who taps on has newer data come all the time. */
function load_newer_data(): PromiseClass<void> {
  const on_their_way = or_throw().db_instance().newer_data.make_transient();
  return on_their_way.is_turned() ? new PromiseClass<void>() : loading([on_their_way]);
}

/** Ends when all is here, or has taken too long. */
export function loading(
  keys: readonly KeyBase[],
  when_loaded = (): void => {},
): PromiseClass<void> {
  const loaded = new PromiseClass<void>(undefined, 'loading what the server has changed');
  const limit = setTimeout(() => loaded.resolve(), LONGEST_LOAD);
  WaitFor(...keys, () => {
    clearTimeout(limit);
    // Lists hear of a thing just after it is ready.
    setTimeout(() => {
      when_loaded();
      loaded.resolve();
    });
  });
  return loaded;
}

/** The completions for which a run has stopped. */
const awaited = new WeakSet<object>();

export const is_awaited = (completion: PromiseClass<unknown>): boolean => awaited.has(completion);

function get_server_outcome(
  context: WorkflowRunContext,
  action: Action,
  callback: ActionCallback,
): void {
  const id = action.id() as string;
  if (context.server_completion_promise) awaited.add(context.server_completion_promise);
  const read = (result?: StepResult) => {
    const { return_value } = read_step(context, result);
    callback(null, rehydrate_tree(or_throw().db_instance(), return_value));
  };
  const streamed = context.stream_client?.getServerActionOutcome(id, context);
  streamed?.callback((error: unknown, outcome?: AuthorValue) => {
    if (error != null) callback(error);
    else if (outcome?.getRes) callback(null, outcome.getRes());
    else read(outcome?.step_results?.[id]);
  });
  completion_of(context).callback((error, outcome) => {
    context.server_workflow_completed = true;
    // The stream's client hands out the final outcome, too.
    if (streamed) return;
    if (error != null) callback(error);
    else read(outcome?.step_results?.[id]);
  });
}

/** Goes on where the server's draws have ended, so that what is drawn next is the same on both. */
export function read_step(
  { UUID_SEED, random_generator }: WorkflowRunContext,
  result: StepResult = {},
): StepResult {
  const { UUID_iterations = 0, random_interations = 0 } = result;
  while (UUID_SEED.iterations < UUID_iterations) UUID_SEED.randn();
  while (random_generator.iterations < random_interations) random_generator.next();
  return result;
}

function fetch_updates(context: WorkflowRunContext, action: Action): PromiseClass<StateChanges> {
  const id = action.id() as string;
  const streamed = context.stream_client?.getServerActionOutcome(id, context);
  if (streamed) {
    return streamed.then((outcome: AuthorValue) =>
      outcome.getRes ? {} : (outcome.state_changes?.[id] ?? {}),
    );
  }
  return completion_of(context).then((outcome) => {
    const changes = rehydrate_tree(or_throw().db_instance(), outcome.state_changes?.[id] ?? {});
    if (changes) return changes;
    log_error('unexpected null _fetch_updates result', { outcome, item_id: id });
    return {};
  });
}

/** What the server has made of an action counts as soon as it is known. */
function update_from_action(
  this: WorkflowRunContext,
  action: Action,
  properties: PromiseClass<AuthorValue>,
  result: AuthorValue,
): PromiseClass<void> {
  const outermost = this.original_context ?? this;
  const is_known =
    outermost.server_workflow_completed ??
    outermost.stream_client?.isServerActionFinished(action.id() as string, this);
  const { frozen_state } = this;
  if (!is_known || !action.can_fall_back_to_server()) {
    const updated = frozen_state.update_from_action(action, result, properties, this);
    follow_skipping(this, action);
    return updated;
  }
  return this._fetch_updates(action).then((changes) => {
    for (const [key, change] of Object.entries(changes)) {
      if ('x' in change) frozen_state.clear(key);
      else frozen_state.set(key, change.v);
    }
  });
}
