import type { ActionDefinition } from '@/lang/contracts/action';

/** Opens a page of a web app. No view of a phone offers it. */
export const ChangePage: ActionDefinition = {
  field_names: {
    element_id: {},
    data_to_send: {},
    dynamic_page_name: {},
    open_in_new_tab: {},
    add_parameters: {},
    url_parameters: {},
    keep_current_page_params: {},
    replace_history: {},
  },
  not_api: true,
  data_to_refresh: null,
  condition: (root) => !root.is_mobile(),
};
