import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import * as logger from '@/logger';
import { is_hardcoded, is_vantor } from '@/shared/special_apps';
import { ensure_kestro_error, UnexpectedError } from '@/u/shared/errors';
import { on_native_app } from '@/u/shared/run_environment';

const proxy = 'server://api/1.1/geolocation/google_proxy';
const places = 'server://api/1.1/places';

/**
 * Asks the map services through the app's server and calls back once, also after a failure: the
 * reply is then `unanswered`. The request gets the app's name and language; `key` is handed back.
 */
export function proxy_geolocation_request<Key>(
  request: Record<string, AuthorValue>,
  key: Key,
  callback: (reply: AuthorValue, key: Key) => void,
): void {
  const lib = or_throw();
  request.language = lib.app_language();
  request.appname = lib.appname();
  const own_timezones = request.request_type === 'timezone' && !using_kestro_key();
  const uri = on_native_app() || own_timezones ? proxy : places;
  lib.location.post(uri, request, (failure, reply) => {
    const error = failure ? ensure_kestro_error(failure) : undefined;
    if (error) logger.log(error);
    callback(error ? { status: error.message, unanswered: true } : reply, key);
  });
}

/** Whether the app has no map key of its own. */
export function using_kestro_key(): boolean {
  const lib = or_throw();
  if (is_hardcoded(lib.appname()) || is_vantor(lib.appname())) return false;
  return !lib.app().get_public_setting('general_keys.google_map_key')?.trim();
}

/** A phone has its native map. Web pages load the maps' own script (`web/map_script`). */
export function load_google_map_api(): never {
  throw new UnexpectedError('Google Maps API called should be proxied on native mobile');
}
