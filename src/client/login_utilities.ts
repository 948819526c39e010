import client_config from '@/client_config';
import { CurrentUser, Message } from '@/lang/evaluation/state_keys';
import { or_throw } from '@/lib';
import { canonicalizeLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { on_wrapped_web_app } from '@/u/shared/run_environment';

/** Where the login actions keep the e-mail address of a user who wants to be remembered. */
export function get_remember_email_key(): string {
  const { appname, app_version } = or_throw();
  return `_kestro_saved_email_${appname()}_${canonicalizeLiveVersion(app_version())}`;
}

/** The frozen values that a login changes, each to be read afresh. */
export function refresh_current_user(): Record<string, null> {
  const { app, current_user } = or_throw();
  const of_user = (message: string) =>
    Message({ prev: current_user(), message, prior_ktype_id: 'user' });
  const keys = [CurrentUser(), of_user('email'), ...app().get_oauth_providers().map(of_user)];
  return Object.fromEntries(keys.map((key) => [key, null]));
}

/** A web page opened from a local file gets the app's cookies through a frame of the app's host. */
export function load_cookie_frame(): void {
  if (!on_wrapped_web_app()) return;
  const { appname, app_version, location } = or_throw();
  const site = client_config.apps_domain
    ? `https://${appname()}.${client_config.apps_domain}`
    : `${location.get_base_for_vantor()}/site/${appname()}`;
  const frame = document.createElement('iframe');
  frame.src = `${site}/version-${app_version()}/user/hi`;
  frame.onload = () => frame.remove();
  document.body.append(frame);
}
