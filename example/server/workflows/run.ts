/*
 * Runs the actions of one workflow call against the server's store and gives back step results and
 * state changes for the phone. A call names either an event, which starts at its condition, or an
 * action that had left the app, where the run goes on with what the phone brought back. Conditions
 * and actions are evaluated inside noted steps, so a repeated call replays what is noted and does
 * only the rest. After a step, its changes go into the frozen state that later steps read, and
 * into the records that become the outcome. Result states also gather in one shared map, which a
 * stop hands to the call that resumes it.
 */
import { child_context, nothing_returned } from '@/client/workflow/custom_workflows';
import { create_context, read_step } from '@/client/workflow/run_context';
import {
  ELEMENT_INSTANCE_DEHYDRATE,
  ESTATE_PREFIX,
  NULL_VALUE_TO_REGISTER,
} from '@/constants/hydration';
import {
  dehydrate_wf_params,
  generate_wf_param_datasource,
  rehydrate_wf_params,
} from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import type { ElementInstance } from '@/core/element_instance';
import { dehydrate_prefix, dehydrate_tree, rehydrate_tree } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import type { StartingContext, WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { ClientState, StateChange, StepResult } from '@/lang/contracts/workflow_start';
import {
  evaluate_action_properties,
  evaluate_event_condition,
  replay_random_numbers,
} from '@/lang/evaluation/node_eval';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import { PreviousStep } from '@/lang/evaluation/state_keys';
import type { Action } from '@/lang/workflow/Action';
import { FrozenState } from '@/lang/workflow/FrozenState';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { mock_auto_run } from '@/u/shared/async/autorun';
import { type ErrorRecord, ExpectedError, ensure_kestro_error } from '@/u/shared/errors';
import { type Run, within } from './app.ts';
import { SeenDB } from './databases.ts';
import { ShownElements } from './elements.ts';
import type { Call, Done, Host, Outcome, Stop } from './host.ts';
import { call_method } from './server_methods.ts';

/**
 * By state key: "v" sets the state to a dehydrated value, "x" clears it.
 */
type Changes = Record<string, StateChange>;
type Parameters = Record<string, unknown>;

/** One workflow of a run: the one that the phone has started, or a custom one that this triggers. */
interface Workflow {
  context: WorkflowRunContext;
  /** Begins the names of its steps: the ids of the triggers that led to it, each with a "." behind it. */
  path: string;
  /**
   * Absent on the outermost workflow, which is where the walks up the callers end.
   */
  triggered_by?: { workflow: Workflow; trigger: Action };
  /**
   * By action id. A custom workflow's whole record lies under its trigger's id as return_value, so
   * the records nest as the workflows do.
   */
  results: Record<string, StepResult>;
  changes: Record<string, Changes>;
  /**
   * Dehydrated, and set only by a step that ends the workflow. Undefined means that the actions
   * ran out, and then the trigger gets no result.
   */
  returned?: unknown;
}

const ELEMENT = dehydrate_prefix(ELEMENT_INSTANCE_DEHYDRATE);
/** Only the phone knows these. All else the server finds out for itself: a phone may claim anything. */
const TOLD_BY_PHONE = [
  'PageData_',
  'CurrentPageItem',
  'CurrentCellsIndex',
  'ElementParent',
  'ElementAncestor',
  ESTATE_PREFIX,
  `Message_"${ELEMENT}`,
];
/**
 * Both keys that result_changes makes, the result and its "_ktype", are found by this start.
 */
const RESULT = PreviousStep('');

/** Runs the server's share of one workflow. */
export function run_call(call: Call, host: Host): Outcome {
  const db = new SeenDB(host);
  const run: Run = { host, db, time_zone: call.timezone_string };
  try {
    return new Share(call, run, db).run();
  } catch (thrown) {
    // A failure replaces the whole outcome: the answer then has no results of the steps that went
    // well before it.
    const error = ensure_kestro_error(thrown);
    within(run, () => log(error.extend({ item_id: call.item_id })));
    return { outcome: 'error', error: to_record(error) };
  }
}

/** What a phone may know of a failure. */
const to_record = (error: ReturnType<typeof ensure_kestro_error>): ErrorRecord => ({
  error_class: error.constructor.name,
  message: error.message,
  args: 'display' in error.args ? { display: error.args.display } : {},
});

class Share {
  private readonly call: Call;
  private readonly in_step: Run;
  private readonly db: SeenDB;
  private readonly host: Host;
  private readonly elements: ShownElements;
  /** Of an earlier try that the server didn't survive. */
  private readonly done: Record<string, Done>;
  /** By state key: what the steps have given so far. */
  private readonly results: Record<string, unknown> = {};

  constructor(call: Call, in_step: Run, db: SeenDB) {
    this.call = call;
    this.in_step = in_step;
    this.db = db;
    this.host = in_step.host;
    this.elements = new ShownElements(call.client_state);
    // Read once, before the first step. Steps of this run are noted through the host and not
    // looked up here again.
    this.done = this.host.done();
  }

  run(): Outcome {
    const item = within(this.in_step, () => or_throw().app().workflow_item(this.call.item_id));
    if (!item?.exists() || item.event().is_api_event()) {
      throw new ExpectedError(`The app has no workflow ${this.call.item_id}`);
    }
    return item.is_action() ? this.go_on(item as Action) : this.start(item as GenericEvent);
  }

  private start(event: GenericEvent): Outcome {
    const workflow = this.first_workflow(event);
    // The empty path belongs to this opening step alone, since the paths of the others contain an
    // action id. The condition's answer is noted, so a later try doesn't decide anew on data that
    // the steps have changed since.
    const { runs } = this.once('', () => ({
      ...nothing_done(workflow.context),
      runs: !!at_once(() => evaluate_event_condition(event, workflow.context)),
    }));
    if (!runs) return { outcome: 'event_failed' };
    this.run_actions(workflow, event);
    return outcome_of(workflow);
  }

  /** Goes on at an action that has left the app, then behind the triggers that led there. */
  private go_on(action: Action): Outcome {
    const { run_id, additional_parameters = {} } = this.call;
    // Taking the stop and noting it happen in one step. A later try gets the stop from the note,
    // though the host has already given it out.
    const { stop } = this.once('', () => ({
      ...nothing_done(),
      stop: this.host.take_stop(run_id) ?? undefined,
    }));
    if (stop?.action_id !== action.id()) {
      throw new ExpectedError('The workflow has not stopped at this action');
    }
    // If this call stops again further on, stop_at passes on the results of the earlier call too.
    Object.assign(this.results, stop.results);
    const workflow = this.first_workflow(action.event(), stop);
    // The callers are linked before anything runs, because another stop lists them by walking
    // triggered_by.
    const outermost = this.callers_of(workflow, stop);
    let ending = this.run_action(workflow, action, additional_parameters);
    // Only an undefined ending goes on to the next actions. After "ended" the rest of this
    // workflow is skipped, but its callers still go on below.
    ending ??= this.run_actions(workflow, action);
    // Works outwards: the trigger in the caller gets its result first, then the actions behind
    // that trigger run and may read it. "left" breaks off at once, as the callers now wait in a
    // new stop.
    for (let inner = workflow; ending !== 'left' && inner.triggered_by; ) {
      const { workflow: caller, trigger } = inner.triggered_by;
      this.give_result(caller, trigger, inner.returned);
      ending = this.run_actions(caller, trigger);
      inner = caller;
    }
    return outcome_of(outermost);
  }

  // What workflows are evaluated with.

  private first_workflow(event: GenericEvent, stop?: Stop): Workflow {
    const { client_state, element_id, run_id, uid_generator, random_seed } = this.call;
    const context = within(this.in_step, () => {
      // An element that can't be found is replaced by the page; only when that is missing too does
      // the call fail.
      const element = this.elements.find(element_id) ?? this.elements.find(this.call.page_id);
      if (!element) throw new ExpectedError(`The app has no element ${element_id}`);
      const starting: StartingContext = {
        ...{ element, run_id, uid_generator, random_seed },
        _current_date_time: new Date(this.call.current_date_time),
      };
      FrozenState.deserialize(starting, trusted(client_state, stop));
      return with_parameters(create_context(starting, event), this.call.current_wf_params);
    });
    return { context, path: '', results: {}, changes: {} };
  }

  /** They report to the phone as if they were one workflow. */
  private callers_of(workflow: Workflow, { callers }: Stop): Workflow {
    const { results, changes } = workflow;
    let inner = workflow;
    // The stop lists the outermost caller first, so the list is read backwards to link from the
    // inside out. With A triggering B and B triggering the stopped C, C is linked to B, then B to
    // A, and A is returned.
    for (const { trigger_id, element, parameters } of callers.toReversed()) {
      const trigger = or_throw().app().action(trigger_id) as Action;
      const place = within(this.in_step, () =>
        this.elements.find(element.split(':').at(-1), element),
      );
      // A copy, because with_parameters writes its datasources into the object it gets, and the
      // inner workflow must keep its own.
      const own = { ...workflow.context, event: trigger.event(), element: place };
      const context = within(this.in_step, () => with_parameters(own, parameters));
      // The same two records as the inner workflow's, not copies: whatever a caller adds is in the
      // outcome of the outermost.
      const caller: Workflow = { context, path: '', results, changes };
      inner.triggered_by = { workflow: caller, trigger };
      inner = caller;
    }
    return inner;
  }

  // Running actions.

  /** Does a step, unless it was done before the server stopped. All that it changes stays, or nothing. */
  private once(path: string, step: () => Done): Done {
    // A noted step gives its old result without running, so its effects on the store don't happen
    // twice.
    const known = this.done[path];
    if (known) return known;
    return within(this.in_step, () =>
      this.host.together(() => {
        // The order counts: forget what was seen, do the step, write its changes, and note it
        // last. If the step throws, neither the write nor the note is reached, and a later try
        // does it again.
        this.db.forget();
        const done = step();
        this.db.whole.write();
        this.host.note_done(path, done);
        return done;
      }),
    );
  }

  /**
   * Follows next() from the given event or action, which itself isn't run. It stops at the first
   * ending, and undefined means that the chain is finished.
   */
  private run_actions(workflow: Workflow, previous: GenericEvent | Action): Done['ending'] {
    for (let action = previous.next(); action; action = action.next()) {
      const ending = action.is_custom_event_trigger()
        ? this.run_custom(workflow, action)
        : this.run_action(workflow, action);
      if (ending) return ending;
    }
    return undefined;
  }

  private run_action(
    workflow: Workflow,
    action: Action,
    from_outside?: Parameters,
  ): Done['ending'] {
    const id = action.id() as string;
    // The path keeps apart the same action reached through different triggers: action c behind
    // triggers a and b is noted as "a.b.c".
    const done = this.once(workflow.path + id, () => {
      const made = do_action(action, workflow.context, this.host, from_outside);
      // Leaving needs a server method that has really run: a false condition gives no is_done. A
      // resumed action has from_outside, at least as an empty object, so it doesn't leave a second
      // time.
      const leaves = made.is_done && !from_outside && action.terminate_server_workflow();
      // Noted within the step, so the stop and the action's effects are kept together.
      if (leaves) this.host.note_stop(this.call.run_id, this.stop_at(workflow, action, made));
      return leaves ? { ...made, ending: 'left' } : made;
    });
    // Replayed steps come through here as well, which rebuilds the state that the following ones
    // read.
    this.take(workflow, action, done);
    if (done.ending === 'ended') workflow.returned = done.returned;
    return done.ending;
  }

  private stop_at(workflow: Workflow, action: Action, { changes }: Done): Stop {
    const callers: Stop['callers'] = [];
    // Climbs from the innermost trigger and puts each caller in front, so the outermost ends up
    // first, as callers_of expects.
    for (let one = workflow.triggered_by; one; one = one.workflow.triggered_by) {
      const { context } = one.workflow;
      callers.unshift({
        trigger_id: one.trigger.id() as string,
        element: context.element.toUniqueString(),
        parameters: dehydrate_wf_params(context, dehydrate_tree),
      });
    }
    // The leaving action's own result is added by hand, because take hasn't run for it yet.
    const results = { ...this.results, ...results_in(changes) };
    return { action_id: action.id() as string, callers, results };
  }

  private run_custom(workflow: Workflow, trigger: Action): 'left' | undefined {
    const event = trigger.get_custom_event();
    if (!event?.exists()) return undefined;
    const { context } = workflow;
    const id = trigger.id() as string;
    const child = (properties: AuthorValue) => child_context(context, trigger, event, properties);
    // The "?" keeps this note apart from the steps inside, whose paths have a "." after the id.
    // The parameters are noted with the decision, so a replay doesn't evaluate them from states
    // that may differ by now.
    const { runs, parameters = {} } = this.once(`${workflow.path}${id}?`, () => {
      const properties = evaluate(trigger, context);
      if (!properties.condition) return { ...nothing_done(context), runs: false };
      const inner = child(properties);
      return {
        ...nothing_done(context),
        runs: !!at_once(() => evaluate_event_condition(event, inner)),
        parameters: dehydrate_wf_params(inner, dehydrate_tree),
      };
    });
    // Built from the noted parameters both on the first run and on a replay, so the two see the
    // same values.
    const custom: Workflow = {
      context: within(this.in_step, () => with_parameters(child({}), parameters)),
      path: `${workflow.path}${id}.`,
      triggered_by: { workflow, trigger },
      results: {},
      changes: {},
    };
    const ending = runs ? this.run_actions(custom, event) : undefined;
    // Recorded even when an inner action has left the app, so the phone gets the steps done until
    // then.
    workflow.results[id] = { return_value: custom.results, ...draws_of(context) };
    workflow.changes[id] = custom.changes as never;
    // Only "left" reaches the caller. An inner "ended" finishes the custom workflow alone, and the
    // caller goes on behind the trigger.
    if (ending === 'left') return 'left';
    const returned = runs ? custom.returned : dehydrate_tree(nothing_returned(event));
    this.give_result(workflow, trigger, returned);
    return undefined;
  }

  // What later steps read.

  private take(workflow: Workflow, action: Action, { result, changes }: Done): void {
    const id = action.id() as string;
    // The context gets the full result; only the record for the phone is cut down below.
    read_step(workflow.context, result);
    this.remember(workflow.context, changes);
    // For such an action the phone gets the counts of draws, but neither the return value nor the
    // result states. Its other state changes are still sent.
    const is_secret = !action.safe_to_send();
    const { return_value: _, ...draws } = result;
    workflow.results[id] = is_secret ? draws : result;
    workflow.changes[id] = is_secret
      ? Object.fromEntries(Object.entries(changes).filter(([key]) => !key.startsWith(RESULT)))
      : changes;
  }
  private give_result({ context }: Workflow, trigger: Action, returned: unknown): void {
    // Null is a result and passes; undefined leaves the trigger's result state untouched.
    if (returned === undefined) return;
    this.remember(
      context,
      within(this.in_step, () => result_changes(trigger, returned)),
    );
  }
  private remember({ frozen_state }: WorkflowRunContext, changes: Changes): void {
    Object.assign(this.results, results_in(changes));
    within(this.in_step, () => {
      for (const [key, change] of Object.entries(changes)) {
        // A cleared key differs from one that is set to null, which takes the other branch.
        if ('x' in change) frozen_state.clear(key);
        else frozen_state.set(key, rehydrate_tree(this.db, change.v));
      }
    });
  }
}

const outcome_of = ({ results, changes }: Workflow): Outcome => ({
  outcome: 'success',
  step_results: results,
  state_changes: changes,
});

/**
 * Cleared states are left out: only changes with a "v" have something to pass on.
 */
const results_in = (changes: Changes): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(changes).flatMap(([key, change]) =>
      key.startsWith(RESULT) && 'v' in change ? [[key, change.v]] : [],
    ),
  );

function trusted({ values, ...client_state }: ClientState, stop?: Stop): ClientState {
  // When resuming, results sent by the phone count too, but those kept in the stop are spread last
  // and win under the same key.
  const told = stop ? [...TOLD_BY_PHONE, RESULT] : TOLD_BY_PHONE;
  const known = Object.entries(values).filter(([key]) =>
    told.some((start) => key.startsWith(start)),
  );
  return { ...client_state, values: { ...Object.fromEntries(known), ...stop?.results } };
}

function with_parameters(context: WorkflowRunContext, sent: Parameters): WorkflowRunContext {
  const db = or_throw().db_instance();
  const parameters = rehydrate_wf_params({ current_wf_params: sent }, (one) =>
    rehydrate_tree(db, one),
  );
  const datasources = {
    ...get_basic_datasources((context.element as ElementInstance).element.root() as never),
    get_wf_param: generate_wf_param_datasource(parameters),
  };
  // Changes the given context and returns that same object.
  return Object.assign(context, { datasources });
}

/** The store answers at once: what has to be waited for, the server doesn't have. */
function at_once<T>(fn: () => T): T {
  // Wrapped in an object, so that a result of undefined or false still counts as a value.
  let value: { value: T } | undefined;
  let failure: unknown;
  mock_auto_run(() => {
    try {
      value = { value: fn() };
    } catch (error) {
      failure = error;
    }
  }).destroy();
  // The failure is caught inside the auto-run and thrown again only here, after that has been
  // destroyed.
  if (!value) throw failure;
  return value.value;
}

function evaluate(action: Action, context: WorkflowRunContext): AuthorValue {
  // As on the phone, which tries once where the server can stand in.
  if (!action.does_fall_back_to_server()) replay_random_numbers(context);
  return at_once(() => evaluate_action_properties(action, context));
}

function do_action(
  action: Action,
  context: WorkflowRunContext,
  host: Host,
  from_outside?: Parameters,
): Done & { is_done?: boolean } {
  // The two halves of an action that leaves the app have different methods: one before it leaves,
  // one for its return.
  const name = from_outside ? action.server_method_resume() : action.server_method();
  if (action.type() === 'TerminateWorkflow') return end_workflow(action, context);
  if (!name) return follow_phone(action, context);
  const properties = evaluate(action, context);
  // The properties are evaluated before this check, so the draws they made are counted even if the
  // action doesn't run.
  if (!properties.condition && !action.A.handle_condition_internally) return nothing_done(context);
  const given = call_method(name, {
    ...{ action, properties, context, host },
    from_outside: from_outside ?? {},
  });
  const return_value = dehydrate_tree(given);
  return {
    is_done: true,
    result: { return_value, ...draws_of(context) },
    changes: {
      ...result_changes(action, return_value),
      ...refreshed(action, properties, context),
    },
  };
}

/** Steps that only the phone does may set states, which later steps read. */
function follow_phone(action: Action, context: WorkflowRunContext): Done {
  let changes: Changes = {};
  try {
    if (action.needs_clientside_properties()) {
      changes = refreshed(action, evaluate(action, context), context);
    }
  } catch {
    // The phone evaluates the same, and tells of the failure.
  }
  // The counts are read after the evaluation, so they include its draws even where it failed
  // halfway.
  return { ...nothing_done(context), changes };
}

function end_workflow(action: Action, context: WorkflowRunContext): Done {
  let ends = false;
  const properties = evaluate(action, context);
  action.A.run?.(action, properties, context, (error) => {
    // This must be called before run returns, as the flag is read right after it. Without
    // "aborted" the workflow simply goes on.
    ends = error === 'aborted';
  });
  if (!ends) return nothing_done(context);
  return {
    ending: 'ended',
    result: { return_value: 'aborted', ...draws_of(context) },
    changes: {},
    returned: dehydrate_tree(context.return_values),
  };
}

const result_changes = (action: Action, return_value: unknown): Changes => ({
  [PreviousStep(action.id() as string)]: { v: return_value ?? null },
  [`${PreviousStep(action.id() as string)}_ktype`]: { v: action.return_ktype().id() },
});

function refreshed(action: Action, properties: AuthorValue, context: WorkflowRunContext): Changes {
  const refresh = Object.entries(action.get_data_to_refresh(properties, context) ?? {});
  return Object.fromEntries(
    refresh.map(([key, value]) => {
      // A missing value clears the state, while the marker sets it to a real null: undefined gives
      // x, NULL_VALUE_TO_REGISTER gives v: null.
      if (value === null || value === undefined) return [key, { x: true }];
      return [key, { v: value === NULL_VALUE_TO_REGISTER ? null : dehydrate_tree(value) }];
    }),
  );
}

const draws_of = ({ UUID_SEED, random_generator }: WorkflowRunContext): StepResult => ({
  UUID_iterations: UUID_SEED.iterations,
  random_interations: random_generator.iterations,
});

/**
 * Without a context there are no counts to give, as when a stop is taken before the workflow is
 * built.
 */
const nothing_done = (context?: WorkflowRunContext): Done => ({
  result: context ? draws_of(context) : {},
  changes: {},
});
