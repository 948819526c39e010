import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue, EvaluationResult, JSONNode, StoredJSON } from '@/lang/contracts/values';
import { create_reduced } from '@/lang/expression_utils';
import { S } from '@/lang/json/shrinks';
import type { AppNode } from '@/lang/nodes';
import { UUID } from '@/u/shared/ids';
import { extend, is_record } from '@/u/shared/k_object';
import { with_eval_node } from './eval_node_state';
import { evaluate } from './evaluator';
import { unpack } from './reduced_expressions';

export { create_reduced } from '@/lang/expression_utils';
export { evaluate, evaluate_properties } from './evaluator';

export const evaluate_json = (
  json: JSONNode,
  context: EvalContext,
  prev?: AuthorValue,
  default_value?: AuthorValue,
): EvaluationResult => evaluate(json._raw(), context, prev, default_value);

/**
 * The expression with everything worked out that does not hang on an injected value, to be evaluated
 * once per item. With `unpacked`, one that hangs on nothing gives its plain value.
 */
export function reduce(stored: StoredJSON, context: EvalContext, unpacked = false): AuthorValue {
  const reducing: EvalContext = extend({}, context, {
    reduce_mode: true,
    duplicated_from_context: context.object_id,
    object_id: UUID(),
    duplicated_at: 'evaluate.reduce',
    datasources: { ...context.datasources, injected_value: undefined },
    reduced_parts: new Map(),
  });
  const reduced = create_reduced(...evaluate(stored, reducing));
  return unpacked ? unpack(reduced) : reduced;
}

/** An expression's node. Only operators have one before them. */
interface ChainNode extends AppNode {
  prior?(): ChainNode;
}

/** For a debugger: the value of a chain up to and including the node that it asks about. */
export function make_partial_expression_evaluator(context: EvalContext) {
  return (node: ChainNode): EvaluationResult => {
    const steps = [node];
    let head = node;
    for (let prior = node.prior?.(); prior; prior = prior.prior?.()) {
      steps.unshift(prior);
      head = prior;
    }
    let result: EvaluationResult = [null];
    for (const step of steps) {
      const stored = without_next(step.json._raw());
      result = with_eval_node(head, () => evaluate_step(stored, context, result));
    }
    return result;
  };
}

function without_next(stored: StoredJSON): StoredJSON {
  if (!is_record(stored)) return stored;
  const { [S.next]: _, ...alone } = stored;
  return alone;
}

function evaluate_step(
  stored: StoredJSON,
  context: EvalContext,
  [prev, ktype_id]: EvaluationResult,
) {
  context.is_in_partial = true;
  try {
    return evaluate(stored, context, prev, null, ktype_id);
  } finally {
    context.is_in_partial = false;
  }
}
