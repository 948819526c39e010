/*
 * Offers the step that opens a view on mobile roots and turns its settings into a push_page
 * message.
 */
import { CUSTOM_PROP_IDENTIFIER } from '@/constants/groups';
import type { ActionCallback, ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { send_to_view } from '../utilities/send_to_view';

/** Opens a view of the app. */
export const MobileNavigate: ActionDefinition = {
  field_names: {
    navigation_type: { default: 'stack' },
    element_id: {},
    param_values: {},
    reset_stack: { default: false },
  },
  not_api: true,
  data_to_refresh: null,
  condition: (root) => root.is_mobile(),
  run: (_action, properties, context, callback) => navigateToView(properties, context, callback),
};

/**
 * Needs just the element of the run's context, so it can be called without a whole workflow run.
 */
export function navigateToView(
  { element_id, navigation_type, reset_stack, param_values }: AuthorValue,
  { element }: Pick<WorkflowRunContext, 'element'>,
  cb: ActionCallback,
): void {
  const values: AuthorValue[] = Object.values(param_values ?? {});
  // A reset counts for the type 'stack' alone: another type with reset_stack on still sends false.
  // Missing param_values give empty data.
  send_to_view(element, 'push_page', element_id, {
    reset: navigation_type === 'stack' && !!reset_stack,
    type: navigation_type,
    data: Object.fromEntries(
      values.map(({ param_id, param_value }) => [CUSTOM_PROP_IDENTIFIER + param_id, param_value]),
    ),
    cb,
  });
}
