/*
 * Has the server mail a login link, or only make the link. The fields describe the mail, the
 * link's lifetime and the pages for success and failure; the client does no work of its own beyond
 * taking the outcome.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

/**
 * Line breaks are part of the default text, the blank line at its end included.
 */
const body = `Hello,

You requested a magic link to login to your account. Please note that
this link can only be used to login once and lasts for one hour.

The Team

`;

export const SendMagicLink: ActionDefinition = {
  field_names: {
    email: {},
    subject: { default: 'Your magic link' },
    body: { default: body },
    link_text: { default: 'Login here' },
    /** In hours. */
    valid_link_time_frame: { default: null, validation_fn: (hours) => hours > 0 && hours <= 24 },
    stay_logged_in: { default: true },
    success_page: {},
    success_customize: {},
    failure_customize: {},
    data_to_send_success: {},
    data_to_send_failure: {},
    add_parameters_success: {},
    add_parameters_failure: {},
    url_parameters_success: {},
    url_parameters_failure: {},
    keep_current_page_params_success: {},
    keep_current_page_params_failure: {},
    failure_page: {},
    just_make_link: {},
  },
  server_method: 'send_magic_link_email',
  check_use_visible: true,
  do_not_send_result_to_client: true,
  run: take_server_outcome,
  // A result type exists only when the author asks for the bare link; a sent mail yields null.
  return_ktype: (action) => (action.get_static_property('just_make_link') ? 'text' : null),
  data_to_refresh: null,
};
