import type { ActionDefinition } from '@/lang/contracts/action';

/** What a backend workflow answers. No phone runs one. */
export const APIReturnData: ActionDefinition = {
  field_names: {
    return_plain_text: { optional: true },
    custom_content_type: {},
    text: {},
    custom_text: {},
    parameters_actions: {},
  },
  server_method: 'api_return_data',
  api_only: true,
};
