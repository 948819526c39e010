import type { ActionDefinition } from '@/lang/contracts/action';

/** Runs a custom workflow of a reusable element, which the engine does itself. */
export const TriggerCustomEventFromReusable: ActionDefinition = {
  field_names: { element_id: {}, custom_event: {}, workflow_thing: {}, arguments: {} },
  not_api: true,
  return_ktype: (action) => action.get_custom_event()?.returnValueKtype(),
};
