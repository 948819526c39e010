/*
 * Offers the step that switches tabs on mobile roots and sends it as a navigate_to_tab message.
 */
import type { ActionCallback, ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { send_to_view } from '../utilities/send_to_view';

/** Opens the tab of a view. No tab takes values. */
export const MobileNavigateToTab: ActionDefinition = {
  field_names: { element_id: {}, param_values: {} },
  not_api: true,
  data_to_refresh: null,
  condition: (root) => root.is_mobile(),
  run: (_action, properties, context, callback) => navigateToTab(properties, context, callback),
};

/**
 * Leaves param_values unread. The callback travels with the message, so ending the step is up to
 * send_to_view and its receiver.
 */
export function navigateToTab(
  { element_id }: AuthorValue,
  { element }: Pick<WorkflowRunContext, 'element'>,
  cb: ActionCallback,
): void {
  send_to_view(element, 'navigate_to_tab', element_id, { cb });
}
