import type { ElementInstance } from '@/core/element_instance';
import type { EvalContext } from '@/lang/contracts/context';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';

/** What element types ask of the inputs and of the workflow engine, which are built on them. */
interface ElementHooks {
  /** Gives an input its value, its validity and the messages that change them. */
  register_input_states(
    definition: ElementDefinition,
    states: string[],
    instance: ElementInstance,
  ): void;
  /** The visible inputs that the workflows read. The flag skips the conditions of the workflows. */
  find_inputs_to_check(
    instance: ElementInstance,
    workflows: AuthorValue,
    context: EvalContext,
    skip_conditions: boolean,
  ): { input_instances: ElementInstance[] };
  /** Keeps a value for the server, when the instance is being written into what the server gets. */
  save_client_state(instance: ElementInstance, name: string, value: AuthorValue): void;
}

export const element_hooks: ElementHooks = {
  register_input_states() {},
  find_inputs_to_check: () => ({ input_instances: [] }),
  save_client_state() {},
};

/** For the start of the runtime. */
export function set_element_hooks(hooks: Partial<ElementHooks>): void {
  Object.assign(element_hooks, hooks);
}
