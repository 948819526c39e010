/*
 * Gets a client id from the server, opens the login page with it and sends the resulting code
 * back. The shared helper for leaving the app supplies the steps around that call.
 */
import { refresh_current_user } from '@/client/login_utilities';
import { forbidden_url_keys } from '@/core/core_elements/shared/links';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import { S } from '@/lang/json/shrinks';
import type { Action } from '@/lang/workflow/Action';
import { leaving_app } from '../utilities/leaving_app';
import { phone } from '../utilities/phone';

/** Leaves the app for its own login page in the system's browser. */
export const WebBrowserLogin: ActionDefinition = {
  field_names: {
    element_id: {},
    stay_logged_in: { default: true },
    add_parameters: {},
    url_parameters: {},
  },
  requires_cookies: true,
  requires_account: true,
  ...leaving_app('web_browser_login', async (client_id, _properties, action) => ({
    code: await phone().browserLogin(client_id, parameters_of(action)),
  })),
  data_to_refresh: refresh_current_user,
};

/** As they are stored. */
function parameters_of(action: Action): Record<string, string> {
  if (!action.get_static_property('add_parameters')) return {};
  // Stored as an object with numbered keys, or missing altogether, which gives an empty list.
  const stored: AuthorValue[] = Object.values(action.get_static_property('url_parameters') ?? {});
  // Drops parameters without a key and those reserved by the runtime: plan=yearly and
  // resume=elsewhere leave only { plan: 'yearly' }. If a key occurs twice, the later value wins.
  return Object.fromEntries(
    stored
      .map((parameter) => [parameter?.[S.key], parameter?.[S.value]])
      .filter(([key]) => key && !forbidden_url_keys.includes(key)),
  );
}
