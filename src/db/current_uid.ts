import { uid_cookie_name } from '@/client/cookie_names';
import { getSessionUID, session_news } from '@/client/session_uid';
import { NO_USER } from '@/constants/db';
import { get_user_language_field } from '@/languages';
import { or_throw, wait_for_lib } from '@/lib';
import { info } from '@/logger';
import { cookies_enabled, readCookie, rebuild_cookies } from '@/u/client_storage';
import { Box, run_once } from '@/u/shared/async/autorun';
import { on_native_app } from '@/u/shared/run_environment';
import { get_temp_db as temp_db_of } from './db_utils';

/** Id of the current user; empty until the first check. Its readers run again when it changes. */
export const _uid = Box<string | undefined>(undefined);

type Follower = (uid: string, before: string) => void;
const followers = new Set<Follower>();
/** Calls back when somebody signs in or out, also when it is the same user again. */
export const when_user_changes = (callback: Follower) => followers.add(callback);

/** What a visitor has left on the device belongs to whoever he turns out to be. */
export const is_other_user = (before: string | null | undefined, now: string): boolean =>
  !!before && before !== NO_USER && before !== now;

/** The temporary database that a test app runs on. */
export function get_temp_db(): string | undefined {
  const value = on_native_app()
    ? globalThis.native_temp_db
    : cookies_enabled()
      ? readCookie('temp_db')
      : undefined;
  return temp_db_of(value, or_throw().appname());
}

/** As of the last check. */
let news = 0;

/** Brings the current user in line with the server's last word, then calls back. */
export function recheck_uid(callback?: () => void, last_request_uri?: string): void {
  wait_for_lib(() => {
    const lib = or_throw();
    const new_uid = readCookie(uid_cookie_name(lib.appname(), lib.app_version(), get_temp_db()));
    const kestro_session_uid = getSessionUID();
    if (new_uid && new_uid !== kestro_session_uid) {
      info('kestro_session_uid not updated', { last_request_uri, new_uid, kestro_session_uid });
    }
    const uid = new_uid || kestro_session_uid || NO_USER;
    const before = _uid.dangerously_peek();
    const is_new = uid !== before;
    // What he asked for while his last session ended may have been answered as for nobody.
    const has_signed = is_new || news !== session_news();
    news = session_news();
    if (is_new) _uid.set(uid);
    if (has_signed && before) for (const follower of followers) follower(uid, before);
    if (is_new) {
      reauth();
      // Whoever needs them asks again, so nothing is lost when this fails.
      if (uid !== NO_USER) run_once(30, load_user_early).then(null, () => {});
    }
    callback?.();
  });
}

export function reauth(): void {
  wait_for_lib(rebuild_cookies);
}

/** Nearly every app asks for these soon. */
function load_user_early(): void {
  const user = or_throw().current_user();
  const language_field = get_user_language_field();
  user.child('email')?.get();
  if (language_field) user.child(language_field)?.get();
}
