/*
 * Creates an account on the server from fields prepared for a new user, then reloads that user.
 */
import { refresh_current_user } from '@/client/login_utilities';
import { EVAL_TYPE } from '@/constants/hydration';
import type { ActionDefinition } from '@/lang/contracts/action';
import { fields_of_new_user, reload_current_user, remember_email } from '../utilities/account';
import { after_server } from '../utilities/server_work';

export const SignUp: ActionDefinition = {
  field_names: {
    email: {},
    password: {},
    password2: {},
    require_confirm: {},
    send_confirm_email: {},
    page: {},
    remember_email: { optional: true },
    changes: { prop_type: EVAL_TYPE.value },
  },
  server_method: 'sign_up',
  requires_cookies: true,
  requires_account: true,
  preprocess_properties: fields_of_new_user,
  run: after_server((error, properties) => {
    // A refused sign-up leaves both the user and the remembered address as they were.
    if (error) return;
    reload_current_user();
    // Strictly true is required: a text such as 'yes' does not store the address.
    if (properties.remember_email === true) remember_email(properties.email);
  }),
  data_to_refresh: refresh_current_user,
};
