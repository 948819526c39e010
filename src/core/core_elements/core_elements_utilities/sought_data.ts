import type { ElementInstance } from '@/core/element_instance';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import type { StartingContext } from '@/lang/contracts/workflow_run';
import { eval_property_with_states, evaluate_property } from '@/lang/evaluation/element_eval';
import { replay_random_numbers } from '@/lang/evaluation/node_eval';
import { FrozenState } from '@/lang/workflow/FrozenState';
import { ReactiveGlobalState } from '@/u/shared/async/reactive_state';
import { get_or_make } from '@/u/shared/get_or_make';

/** While somebody reads what containers looked for at one moment: who does, and what each has read by then. */
let moment: { reader: unknown; contexts: Map<ElementInstance, EvalContext> } | undefined;

/**
 * Has the function, whenever it runs, find the data for which the containers look now: by the time that
 * these come, somebody may have chosen others.
 */
export function as_sought_now<T>(read: () => T): () => T {
  const contexts = new Map<ElementInstance, EvalContext>();
  return () => {
    const outer = moment;
    moment = { reader: ReactiveGlobalState.CurrentAutoRun, contexts };
    try {
      return read();
    } finally {
      moment = outer;
    }
  };
}

function freeze_context(container: ElementInstance): EvalContext {
  const context = { ...container.prop_eval_context(true) };
  new FrozenState(context as StartingContext);
  return context;
}

/** What others have worked out on the way is theirs, and goes by the present. */
const contexts_then = () =>
  moment?.reader === ReactiveGlobalState.CurrentAutoRun ? moment?.contexts : undefined;

/** Whether the container looked for data of its own then: a workflow may display others by now. */
export const has_sought = (container: ElementInstance): boolean =>
  !!contexts_then()?.has(container);

export function read_data_source(container: ElementInstance): AuthorValue {
  const contexts = contexts_then();
  if (!contexts) return evaluate_property(container, 'data_source');
  const context = get_or_make(contexts, container, () => freeze_context(container));
  replay_random_numbers(context);
  return eval_property_with_states(container.element, 'data_source', context);
}
