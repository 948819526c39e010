import type { ActionDefinition } from '@/lang/contracts/action';

/** Loads a web page anew. No view of a phone offers it. */
export const RefreshPage: ActionDefinition = {
  field_names: {},
  not_api: true,
  data_to_refresh: null,
  condition: (root) => !root.is_mobile(),
};
