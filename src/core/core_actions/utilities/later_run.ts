import {
  build_duplicate_per_item_context,
  type WorkflowParameters,
} from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import type { ElementInstance } from '@/core/element_instance';
import type { Root } from '@/lang/elements/Root';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import type { PromiseClass } from '@/u/shared/async/k_async';

/** The custom workflow of that id, where the app still has it. */
export function find_custom_event(id: string | null | undefined): GenericEvent | null {
  const event = id ? or_throw().app().event(id) : null;
  return event?.exists() ? (event as GenericEvent) : null;
}

/** Runs a custom workflow by itself, after the one that asked for it. */
export function run_later(
  element: ElementInstance,
  event: GenericEvent,
  parameters: WorkflowParameters,
): PromiseClass<GenericEvent[]> {
  const context = build_duplicate_per_item_context({ element }, parameters);
  const root = element.element.root() as Root;
  context.datasources = get_basic_datasources(root, context.datasources);
  return or_throw().workflow.run_workflows(context, [event], true);
}
