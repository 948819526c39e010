import { NULL_VALUE_TO_REGISTER } from '@/constants/hydration';
import { take_server_outcome } from '@/core/core_actions/utilities/server_work';
import { dehydrate_tree } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { StateChange, StepResult } from '@/lang/contracts/workflow_start';
import {
  eval_property,
  evaluate_action_properties,
  replay_random_numbers,
} from '@/lang/evaluation/node_eval';
import { Message, PreviousStep } from '@/lang/evaluation/state_keys';
import * as ktypes from '@/lang/ktypes';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { mock_auto_run } from '@/u/shared/async/autorun';
import { Random } from '@/u/shared/ids';
import type { Done } from './host.ts';
import type { Step } from './methods.ts';
import { call_method } from './server_methods.ts';

/** Begins the key of what is read of nothing. */
const NOTHING = 'Message_null';

/** What a step changes in the run's frozen state, by state key. */
export type Changes = Record<string, StateChange>;

/** The store answers at once: what has to be waited for, the server doesn't have. */
export function at_once<T>(fn: () => T): T {
  let value: { value: T } | undefined;
  let failure: unknown;
  mock_auto_run(() => {
    try {
      value = { value: fn() };
    } catch (error) {
      failure = error;
    }
  }).destroy();
  if (!value) throw failure;
  return value.value;
}

export function evaluate(
  action: Action,
  context: WorkflowRunContext,
  own_seed?: number,
): AuthorValue {
  // As on the phone, which tries once where the server can stand in.
  if (!action.does_fall_back_to_server()) replay_random_numbers(context);
  if (own_seed !== undefined && !phones_do_too(action)) {
    context.random_generator = new OwnRandom(own_seed, context.random_generator);
  }
  return at_once(() => evaluate_action_properties(action, context));
}

const phones_do_too = (action: Action): boolean =>
  action.can_fall_back_to_server() && action.A.run !== take_server_outcome;

/**
 * Whoever has the phone knows the seed of its run, and all that this draws: a code in a mail would prove
 * nothing. The run's numbers go on as the phone counts them.
 */
class OwnRandom extends Random {
  readonly of_run: Random;

  constructor(seed: number, of_run: Random) {
    super(seed + of_run.iterations);
    this.of_run = of_run;
    this.iterations = of_run.iterations;
  }
  override next(): number {
    this.of_run.next();
    return super.next();
  }
}

type Surroundings = Pick<
  Step,
  'context' | 'host' | 'ask' | 'wait' | 'work_outside' | 'meanwhile' | 'call_outside'
> & {
  /** Of what the server alone draws in this step: who gets the code of one mail must not know the next one's. */
  own_seed: number;
  /** Given when the phone is back. */
  from_outside?: Step['from_outside'];
};

/** Runs one action, or follows what the phone does with it. */
export function do_action(
  action: Action,
  surroundings: Surroundings,
): Done & { is_done?: boolean } {
  const { context, from_outside } = surroundings;
  const name = from_outside ? action.server_method_resume() : action.server_method();
  if (action.type() === 'TerminateWorkflow') return end_workflow(action, context);
  if (!name) return follow_phone(action, context);
  try {
    return do_here(name, action, surroundings);
  } finally {
    const { random_generator } = context;
    if (random_generator instanceof OwnRandom) context.random_generator = random_generator.of_run;
  }
}

function do_here(
  name: string,
  action: Action,
  { context, from_outside, own_seed, ...means }: Surroundings,
): Done & { is_done?: boolean } {
  read_anew_what_changes(action, context);
  const properties = evaluate(action, context, own_seed);
  if (!properties.condition && !action.A.handle_condition_internally) {
    // Later steps may ask whether there is a result.
    return { ...nothing_done(context), changes: result_changes(action, null) };
  }
  const given = call_method(name, {
    action,
    properties,
    context,
    ...means,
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

/**
 * All steps of a run see the same, but for the fields that the step itself changes: whoever counts a stock
 * down from what it was when the run began takes back what others have sold meanwhile.
 */
function read_anew_what_changes(action: Action, context: WorkflowRunContext): void {
  const names = action.json
    .child('properties')
    .child('changes')
    .children()
    .map((json) => json.raw()?.key);
  if (!names.length) return;
  const { frozen_state, datasources } = context;
  const changes_user = action.type() === 'MakeChangeCurrentUser';
  const returned = action.return_ktype();
  const type = changes_user ? 'user' : (returned.inner() ?? returned).id();
  const ending = (message: string) =>
    Message({ message, prior_ktype_id: type }).slice(NOTHING.length);
  const endings = names.map(ending);
  for (const key of frozen_state.keys()) {
    if (endings.some((one) => key.endsWith(one))) frozen_state.clear(key);
  }
  // An answer to a change sees its thing as that has left it, but for what it changes there itself.
  const answered = datasources?.current_data_item?.();
  if (answered?._type() !== type) return;
  const { current_user, db_instance } = or_throw();
  const changed = changes_user
    ? current_user()
    : at_once(() => eval_property(action, 'to_change', context));
  if (changed?._id?.() !== answered._id()) return;
  const prev = db_instance().get(answered._id());
  for (const message of names) {
    const value = ktypes.get(type).get_message(message).evaluate(prev);
    frozen_state.set(Message({ prev, message, prior_ktype_id: type }), value);
  }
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
  return { ...nothing_done(context), changes };
}

function end_workflow(action: Action, context: WorkflowRunContext): Done {
  let ends = false;
  const properties = evaluate(action, context);
  action.A.run?.(action, properties, context, (error) => {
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

export const result_changes = (action: Action, return_value: unknown): Changes => ({
  [PreviousStep(action.id() as string)]: { v: return_value ?? null },
  [`${PreviousStep(action.id() as string)}_ktype`]: { v: action.return_ktype().id() },
});

function refreshed(action: Action, properties: AuthorValue, context: WorkflowRunContext): Changes {
  const refresh = Object.entries(action.get_data_to_refresh(properties, context) ?? {});
  return Object.fromEntries(
    refresh.map(([key, value]) => {
      if (value == null) return [key, { x: true }];
      return [key, { v: value === NULL_VALUE_TO_REGISTER ? null : dehydrate_tree(value) }];
    }),
  );
}

/** Of the whole run so far. */
export const draws_of = ({ UUID_SEED, random_generator }: WorkflowRunContext): StepResult => ({
  UUID_iterations: UUID_SEED.iterations,
  random_interations: random_generator.iterations,
});

export const nothing_done = (context?: WorkflowRunContext): Done => ({
  result: context ? draws_of(context) : {},
  changes: {},
});
