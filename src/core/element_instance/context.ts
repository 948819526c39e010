/*
 * Supplies the context in which an instance's properties are evaluated. It is made on first use
 * and kept on the instance, and a variant with an injected value is derived from it on request.
 */
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import { Random } from '@/u/shared/ids';
import type { ElementInstance } from '.';

/** One for all evaluations of an instance. `fresh` makes it draw the same random numbers again. */
export function prop_eval_context(instance: ElementInstance, fresh: boolean): EvalContext {
  instance._p_context ??= make_context(instance);
  const context = instance._p_context;
  // The seed stays the same for the context's life, so a new generator starts the same sequence
  // over.
  if (fresh) context.random_generator = new Random(context.random_seed as number);
  return context;
}

function make_context(instance: ElementInstance): EvalContext {
  const root = instance.element.root();
  return {
    element: instance,
    datasources: root ? get_basic_datasources(root) : {},
    random_seed: Math.random(),
    becomes_markup: !!instance.element.E.shows_markup,
  };
}

export function injected_context(
  instance: ElementInstance,
  value: AuthorValue,
  ktype_id: string,
): EvalContext {
  const context = instance.prop_eval_context();
  // Copies both levels, so the injected sources don't end up in the context that the instance
  // shares among its evaluations.
  return {
    ...context,
    datasources: {
      ...context.datasources,
      injected_value: () => value,
      injected_value_ktype: () => ktype_id,
    },
  };
}
