import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import type { State } from '@/lang/elements/State';
import { stored_property, type WithProperties } from '@/lang/elements/stored_places';
import { expand_object, S } from '@/lang/json/shrinks';
import type { HasProperties } from '@/lang/nodes';
import { Action } from '@/lang/workflow/Action';
import { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { addTransactionLabels, in_transaction, traceSpan } from '@/monitoring/apm';
import { mock_auto_run, run_once } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { Random } from '@/u/shared/ids';
import { on_server } from '@/u/shared/run_environment';
import { with_eval_node } from './eval_node_state';
import { evaluate, evaluate_properties as evaluate_stored } from './expression_eval';

type Properties = Record<string, AuthorValue>;

/** Seconds that an action may wait for its data. */
const TIMEOUT = 30;

/** The value of one property; a missing or empty one has the default. */
export function eval_property(
  node: WithProperties,
  name: string,
  context: EvalContext,
  prev?: AuthorValue,
  default_value?: AuthorValue,
): AuthorValue {
  // Few ask for the expression's node, so it is made only for them.
  return with_eval_node(
    () => node.property(name),
    () => {
      const stored = stored_property(node, name);
      label_expression(stored);
      return evaluate(stored, context, prev, default_value)[0];
    },
  );
}

function label_expression(stored: StoredJSON): void {
  if (!in_transaction()) return;
  const text = stored === undefined ? undefined : JSON.stringify(expand_object(stored));
  addTransactionLabels({ 'evaluation.raw': text });
}

/** Null, and so off, for a state without a condition. */
export const evaluate_state_condition = (state: State, context: EvalContext): AuthorValue =>
  with_eval_node(state, () => evaluate(state.json._raw_child(S.condition), context)[0]);

/** Whether the event's workflow runs: a missing condition is met. */
export function evaluate_event_condition(
  event: GenericEvent,
  context: EvalContext,
  situation?: string,
): AuthorValue {
  if (event.get_static_property('workflow_disabled')) return false;
  return traceSpan('evaluate event condition', {}, () => {
    const result = eval_property(event, 'condition', context, null, true);
    addTransactionLabels({
      'evaluation.condition_result': result,
      'workflow.situation': situation,
    });
    return result;
  });
}

export function evaluate_action_condition(action: Action, context: EvalContext): AuthorValue {
  const is_left_to_client =
    on_server() && action.A.check_use_visible && or_throw().app().get_public_setting('use_visible');
  if (is_left_to_client) return false;
  return traceSpan('evaluate action condition', {}, () => {
    const result = eval_property(action, 'condition', context, null, true);
    addTransactionLabels({ 'evaluation.condition_result': result });
    return result;
  });
}

/** All that the action needs to run; only the failed condition when it doesn't run. */
export function evaluate_action_properties(action: Action, context: EvalContext): Properties {
  const labels = { 'workflow.action.id': action.id(), 'workflow.action.type': action.type() };
  return traceSpan('evaluate action properties', labels, () => {
    const condition = evaluate_action_condition(action, context);
    if (!condition && !action.A.handle_condition_internally) return { condition: false };
    label_expression(action.json._raw_child(S.properties));
    return Object.assign(evaluate_fields(action, context), { condition });
  });
}

function evaluate_fields(node: HasProperties, context: EvalContext): Properties {
  const properties = with_eval_node(node, () =>
    evaluate_stored(node.json._raw_child(S.properties), context, node.field_names()),
  );
  return node.preprocess_properties(properties, context);
}

export function evaluate_properties(
  node: HasProperties | null | undefined,
  context: EvalContext,
): Properties | null {
  if (!node) return null;
  return node instanceof Action
    ? evaluate_action_properties(node, context)
    : evaluate_fields(node, context);
}

/** For the workflow engine: waits for data, unless the server can do the same. */
export function evaluate_wf_properties(
  node: GenericEvent | Action,
  context: EvalContext,
): PromiseClass<Properties> {
  if (node instanceof GenericEvent) {
    return run_once(TIMEOUT, () => ({ condition: evaluate_event_condition(node, context) }));
  }
  if (node.does_fall_back_to_server() && !is_stepping()) return attempt(node, context);
  return run_once(TIMEOUT, () => {
    replay_random_numbers(context);
    return evaluate_action_properties(node, context);
  });
}

/** Step by step, a debugger shows each action's values, so they are waited for. */
const is_stepping = () =>
  ['slow', 'step_by_step'].includes(or_throw().workflow.debugger?.workflow_mode ?? '');

/** The function runs again when data arrives, and must draw the same numbers as before. */
export function replay_random_numbers(context: EvalContext): void {
  if (context.initial_random_iterations !== undefined) {
    context.random_generator = new Random(
      context.random_seed as number,
      context.initial_random_iterations,
    );
  } else if (context.random_generator) {
    context.initial_random_iterations = context.random_generator.iterations;
  }
}

export const is_done_on_server = ({
  server_workflow_completed,
  original_context,
}: EvalContext): boolean =>
  !!(server_workflow_completed || original_context?.server_workflow_completed);

/** One try with the data at hand, which leaves nothing behind. The server has the data that lacks. */
function attempt(action: Action, context: EvalContext): PromiseClass<Properties> {
  const promise = new PromiseClass<Properties>(undefined, 'property evaluation');
  if (is_done_on_server(context) || action.asks_server()) {
    promise.reject(new UnexpectedError('no local evaluation'));
    return promise;
  }
  mock_auto_run(() => {
    try {
      promise.resolve(evaluate_action_properties(action, context));
    } catch (error) {
      promise.reject(error);
    }
  }).destroy();
  return promise;
}

export function evaluate_action_clientside(
  action: Action,
  context: EvalContext,
): PromiseClass<Properties | null> {
  if (!action.needs_clientside_properties()) return new PromiseClass<Properties | null>(null);
  return evaluate_wf_properties(action, context);
}
