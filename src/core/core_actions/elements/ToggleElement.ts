/*
 * Hides the target element if it is visible and shows it if not, by the target's own workflow
 * methods.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { change_visibility, field_names_for_show_hide_action } from '../utilities/visibility';

export const ToggleElement: ActionDefinition = {
  field_names: field_names_for_show_hide_action,
  run: change_visibility((target) => {
    if (target.is_visible(true)) target.workflow_hide();
    else target.workflow_show();
  }),
};
