/*
 * Sends questions about time zones, addresses and suggestions to the server, and is bound to the
 * geolocation service by `init`. Time zones and addresses are asked for reactively: a key per
 * request holds callers back until the reply has come. Suggestions go to a callback instead.
 * Addresses and suggestions pass through `ask_places`, which may be replaced, while time zones use
 * `ask_server`.
 */
import { DAY_MS, DAY_S, MINUTE_MS } from '@/constants/time';
import { proxy_geolocation_request } from '@/core/core_elements/shared/maps';
import type { AuthorValue } from '@/lang/contracts/values';
import * as logger from '@/logger';
import { alert } from '@/platform/alert';
import { ensure_ready, type Key, MakeKey } from '@/u/shared/async/k_async';
import type { GeocodeParameters, RequestGeocode } from './geocode_cache';
import { init as bind, type PlaceSuggestion, type TimezoneRecord } from './geolocation_service';
import { is_k_location } from './k_location_utils';

/**
 * The order of fields counts: the same parameters in another order give another hash and so
 * another request.
 */
const localization_hasher = (parameters: GeocodeParameters) => JSON.stringify(parameters);

/** Each request is sent once: whoever asks again waits for the same answer. */
const timezone_keys = new Map<string, Key>();
const timezones = new Map<string, TimezoneRecord>();
const geocode_keys = new Map<string, Key>();
const suggestions = new Map<string, PlaceSuggestion[]>();

/** The service itself was not reached: whoever asks later may be luckier. */
function ask_again_later(reply: AuthorValue, forget: () => void): void {
  // An answer with another status is final and isn't forgotten here.
  if (!reply || reply.unanswered) setTimeout(forget, MINUTE_MS);
}

/** Gives the reply once, also after a failure. */
export type AskPlaces = (request: GeocodeParameters, answer: (reply: AuthorValue) => void) => void;

export const ask_server: AskPlaces = (request, answer) =>
  proxy_geolocation_request({ ...request }, undefined, answer);

let ask_places = ask_server;

/** Web pages know another who finds places. */
export function find_places_by(ask: AskPlaces): void {
  ask_places = ask;
}

/** Lets addresses, time zones and suggestions be asked for. */
export function init(): void {
  bind('client', { request_timezone, request_geocode, request_autocomplete, localization_hasher });
}

/** A zone's offsets change at midnight at the earliest: one answer serves for a UTC day. */
function request_timezone(parameters: GeocodeParameters): TimezoneRecord | undefined {
  // The timestamp is in seconds: 1700000000 falls on day 19675 and gives 1699920000000 ms. This
  // value serves just for the hash; the request carries the original moment.
  const day = Math.floor(parameters.timestamp / DAY_S) * DAY_MS;
  const hash = localization_hasher({ ...parameters, timestamp: day });
  let key = timezone_keys.get(hash);
  if (!key) {
    const answered = MakeKey(Number.POSITIVE_INFINITY, 'address_timezone_key');
    key = answered;
    timezone_keys.set(hash, key);
    ask_server(parameters, (reply) => {
      if (reply?.status === 'OK') timezones.set(hash, reply);
      else logger.error('Timezone fetching issue', { reply });
      ask_again_later(reply, () => timezone_keys.delete(hash));
      // Turned last, so that callers who run again find the stored zone. After a failure they get
      // undefined instead of waiting on.
      answered.turn();
    });
  }
  ensure_ready(key);
  return timezones.get(hash);
}

const request_geocode: RequestGeocode = (parameters, to_address, store, options) => {
  const hash = localization_hasher(parameters);
  let key = geocode_keys.get(hash);
  if (!key) {
    const answered = MakeKey(Number.POSITIVE_INFINITY, 'address_localization_keys');
    key = answered;
    geocode_keys.set(hash, key);
    ask_places(parameters, (reply) => {
      const found = reply?.status === 'OK' ? reply.results?.[0] : undefined;
      // Null records that nothing was found, which keeps the cache from asking again.
      store(found ? to_address(found) : null);
      // Both must go. With the address gone but the key left, the next caller would find a key
      // already turned and send nothing.
      ask_again_later(reply, () => {
        geocode_keys.delete(hash);
        store(undefined);
      });
      answered.turn();
      // The options of the caller whose request was sent decide this; those who join the wait
      // cause no second alert.
      if (!found && options.alert_on_failure) {
        alert(
          `There was an error converting the address ${hash} into a geographic location. Error message: ${reply?.status}`,
        );
      }
    });
  }
  ensure_ready(key, !options.throw_not_ready);
};

function request_autocomplete(
  { input, radius, location }: GeocodeParameters,
  callback: (found: PlaceSuggestion[]) => void,
): void {
  // A radius without a valid location, or the reverse, is no restriction, so the request carries a
  // null location.
  const around = radius && is_k_location(location) ? `${location.lat},${location.lng}` : null;
  const hash = JSON.stringify([input, radius, around]);
  const known = suggestions.get(hash);
  if (known) {
    callback(known);
    return;
  }
  const request = { input, radius, location: around, request_type: 'autocomplete' };
  ask_places(request, (reply) => {
    const found = reply?.status === 'OK' ? reply.predictions : undefined;
    // Failures aren't kept, so the same input asks again next time. The callback gets an empty
    // list then.
    if (found) suggestions.set(hash, found);
    callback(found ?? []);
  });
}
