import type { ActionDefinition } from '@/lang/contracts/action';

/** Runs a custom workflow of the same view or reusable element, which the engine does itself. */
export const TriggerCustomEvent: ActionDefinition = {
  field_names: { custom_event: {}, workflow_thing: {}, arguments: {} },
  return_ktype: (action) => action.get_custom_event()?.returnValueKtype(),
};
