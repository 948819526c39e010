import {
  build_duplicate_per_item_context,
  type WorkflowParameters,
} from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import type { ElementInstance } from '@/core/element_instance';
import type { StartingContext } from '@/lang/contracts/workflow_run';
import type { Root } from '@/lang/elements/Root';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';

/** The custom workflow of that id, where the app still has it. */
export function find_custom_event(id: string | null | undefined): GenericEvent | null {
  const event = id ? or_throw().app().event(id) : null;
  return event?.exists() ? (event as GenericEvent) : null;
}

/** For a custom workflow that runs by itself, after the one that asked for it. */
export function later_context(
  element: ElementInstance,
  parameters: WorkflowParameters,
): StartingContext {
  const context = build_duplicate_per_item_context({ element }, parameters);
  const root = element.element.root() as Root;
  return { ...context, datasources: get_basic_datasources(root, context.datasources) };
}
