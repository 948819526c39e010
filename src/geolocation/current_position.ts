/*
 * Offers the device's position as a reactive value. The first read starts the browser's
 * geolocation and waits on `first_answer`; later reads share that key and the box `current`.
 * `take` feeds the box from both the first answer and the watcher, and skips small moves. The
 * functions at the end pass questions about time zones and places on to the geolocation service.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import * as logger from '@/logger';
import { Box } from '@/u/shared/async/autorun';
import { ensure_ready, type Key, MakeKey } from '@/u/shared/async/k_async';
import { timestamp } from '@/u/shared/dates';
import {
  type PlaceSuggestion,
  request_autocomplete,
  request_timezone,
  type TimezoneRecord,
} from './geolocation_service';
import {
  type GeographicAddress,
  geographic_distance,
  is_k_location,
  type Position,
  with_known_address,
} from './k_location';

/** Milliseconds that the first position may be old. */
const MAX_AGE = 30 * 60 * 1000;
/** Miles: smaller moves don't count, so that what reads the position stays calm. */
const MIN_MOVE = 0.01;

const current = Box<Position | null>(null);
let first_answer: Key | undefined;

/** In a browser: where the device is, by its address when that is known. The phone has its own way. */
export function get_current_geographic_position(): GeographicAddress | null {
  const geolocation = globalThis.navigator?.geolocation;
  if (!geolocation) return null;
  first_answer ??= start(geolocation);
  ensure_ready(first_answer);
  const position = current();
  return position && with_known_address(position);
}

function start(geolocation: Geolocation): Key {
  const key = MakeKey(Number.POSITIVE_INFINITY, 'waiting_for_current_location_watcher');
  const watch = () =>
    geolocation.watchPosition(take, (failure) => console.log(failure.message), {
      enableHighAccuracy: true,
    });
  geolocation.getCurrentPosition(
    (position) => {
      // The position must be in the box before the key turns, or those who waited would read null.
      take(position);
      key.turn();
      watch();
    },
    ({ message }) => {
      logger.owner_error(message, { display: message });
      // Failure ends the wait too, and readers then get null. Watching still begins unless the
      // user refused, so a position may arrive later.
      key.turn();
      if (!message.includes('User denied Geolocation')) watch();
    },
    { enableHighAccuracy: false, maximumAge: MAX_AGE },
  );
  return key;
}

function take({ coords }: GeolocationPosition): void {
  const position = { lat: coords.latitude, lng: coords.longitude };
  // Compares with the last position that counted, not the last one reported, so slow movement adds
  // up. Two steps of 0.006 miles in one direction make 0.012, and the second one counts.
  const known = current.dangerously_peek();
  if (!known || geographic_distance(known, position) > MIN_MOVE) current(position);
}

export function get_timezone_for_location(value: AuthorValue): TimezoneRecord | '' | undefined {
  // What is no location gives an empty string and asks nothing.
  if (!is_k_location(value)) return '';
  return request_timezone({
    latitude: value.lat,
    longitude: value.lng,
    timestamp: Math.floor(timestamp() / 1000),
    request_type: 'timezone',
  });
}

export function get_address_place_autocomplete(
  parameters: { input: string; location?: AuthorValue; radius?: number | string | null },
  callback: (suggestions: PlaceSuggestion[]) => void,
): void {
  request_autocomplete({ ...parameters, request_type: 'autocomplete' }, callback);
}
