import type { ActionDefinition } from '@/lang/contracts/action';
import type { Action } from '@/lang/workflow/Action';
import { get_data_to_refresh_for_change_action } from '../utilities/generic_actions_utilities';
import { after_server } from '../utilities/server_work';

const type_of_thing = (action: Action): string =>
  action.property('to_change').get_eval_value().id();

/** Gives a thing the name that it has in addresses. The server sees that no other thing has it. */
export const SetSlug: ActionDefinition = {
  field_names: { to_change: {}, slug: { default: '' } },
  server_method: 'set_slug',
  run: after_server((_error, _properties, outcome) => {
    outcome?.thing?.child('Slug').set(outcome.slug);
  }),
  // What the name will be, only the server knows.
  data_to_refresh: (action, { to_change }) =>
    get_data_to_refresh_for_change_action(to_change, type_of_thing(action), {
      0: { key: 'Slug', action: 'set' },
    }),
};
