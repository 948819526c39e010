/*
 * Asks the server first, then hands its outcome to the authenticator of the chosen provider. The
 * step ends in a second half, resume, once the user is back from the other service.
 */
import { refresh_current_user } from '@/client/login_utilities';
import { DETECT_FIELD_NAMES } from '@/constants/lang';
import { try_failed_calls } from '@/external/call_results';
import type { ActionDefinition } from '@/lang/contracts/action';
import { alert } from '@/platform/alert';
import { get_oauth_authenticator } from '@/services';
import { take_server_outcome } from '../utilities/server_work';

/** Leaves the app for the login of another service. */
export const OAuthLogin: ActionDefinition = {
  field_names: DETECT_FIELD_NAMES,
  server_method: 'oauth_login',
  server_method_resume: 'oauth_login_resume',
  requires_cookies: true,
  requires_account: true,
  not_api: true,
  run(action, { oauth_provider }, context, callback) {
    context.get_server_outcome(action, (error, outcome) => {
      if (error) {
        callback(error);
        return;
      }
      const authenticator = get_oauth_authenticator(oauth_provider);
      // From here the authenticator owns the callback, so this function must not call it too.
      if (authenticator?.login) {
        authenticator.login(context, action, outcome, callback);
        return;
      }
      alert(
        oauth_provider
          ? `Undefined oauth provider: ${oauth_provider}`
          : 'Oops, please fill out the social network for this action',
      );
      // An unknown or empty provider stops the workflow after the alert instead of letting later
      // steps run without a login.
      callback('aborted');
    });
  },
  resume: (action, context, callback) =>
    take_server_outcome(action, {}, context, (error, outcome) => {
      // Calls that failed earlier get another try only after a successful login, and before the
      // workflow goes on.
      if (!error) try_failed_calls();
      callback(error, outcome);
    }),
  data_to_refresh: refresh_current_user,
};
