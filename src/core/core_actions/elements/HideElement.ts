import type { ActionDefinition } from '@/lang/contracts/action';
import { change_visibility, field_names_for_show_hide_action } from '../utilities/visibility';

/** Hides at once, whatever animation is stored. */
export const HideElement: ActionDefinition = {
  field_names: {
    ...field_names_for_show_hide_action,
    animation: { default: 'none', no_states: true },
    direction: { default: 'left', no_states: true },
  },
  run: change_visibility((target) => target.workflow_hide()),
};
