/*
 * Has the server create an account and returns it as a user, without refreshing any data here.
 */
import { EVAL_TYPE } from '@/constants/hydration';
import type { ActionDefinition } from '@/lang/contracts/action';
import { fields_of_new_user } from '../utilities/account';
import { pre_process_properties } from '../utilities/generic_actions_utilities';
import { take_server_outcome } from '../utilities/server_work';

export const CreateUserAccount: ActionDefinition = {
  field_names: {
    email: {},
    password: {},
    return_user_if_already_exists: {},
    changes: { prop_type: EVAL_TYPE.value },
  },
  server_method: 'create_user_account',
  return_ktype: () => 'user',
  // Only an email that is a string takes the route for new users; otherwise just the changes are
  // prepared, as for any existing user type.
  preprocess_properties: (properties) =>
    typeof properties.email === 'string'
      ? fields_of_new_user(properties)
      : pre_process_properties(properties, 'changes', 'user'),
  run: take_server_outcome,
  data_to_refresh: null,
};
