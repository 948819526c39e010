import type { ElementInstance } from '@/core/element_instance';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';

/** What element types ask of the workflow engine, which is built on them. */
interface ElementHooks {
  /** The visible inputs that the workflows read. The flag skips the conditions of the workflows. */
  find_inputs_to_check(
    instance: ElementInstance,
    workflows: AuthorValue,
    context: EvalContext,
    skip_conditions: boolean,
  ): { input_instances: ElementInstance[] };
  /** Keeps a value for the server, when the instance is being written into what the server gets. */
  save_client_state(instance: ElementInstance, name: string, value: AuthorValue): void;
  /** Calls back once the element can be seen. A phone's view goes to whatever gets the focus. */
  scroll_into_view(instance: ElementInstance, callback: () => void): void;
  /** Whether nobody can have meant the element with this click on a web page. */
  is_stray_click(instance: ElementInstance, event: Event): boolean;
  /** Calls back once the page has what its plugin elements want in its head. */
  before_plugin_element(callback: () => void): void;
}

export const element_hooks: ElementHooks = {
  find_inputs_to_check: () => ({ input_instances: [] }),
  save_client_state() {},
  scroll_into_view: (_instance, callback) => callback(),
  is_stray_click: () => false,
  before_plugin_element: (callback) => callback(),
};

/** For the start of the runtime. */
export function set_element_hooks(hooks: Partial<ElementHooks>): void {
  Object.assign(element_hooks, hooks);
}
