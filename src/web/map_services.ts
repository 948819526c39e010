/*
 * Answers requests for places, either through the server or, with an app's own key, through the
 * maps' script in the page. In the latter case `ask_places` waits for the script and then passes
 * the request to `predict` or `geocode`. Both turn the script's callbacks into one reply with a
 * `status`, and `unanswered` marks those where no service gave a real result. Geocoding also has a
 * time limit and retries while the service is busy.
 */
import { SECOND_MS } from '@/constants/time';
import { using_kestro_key } from '@/core/core_elements/shared/maps';
import { type AskPlaces, ask_server } from '@/geolocation/client_geolocation';
import type { GeocodeParameters } from '@/geolocation/geocode_cache';
import type { AuthorValue } from '@/lang/contracts/values';
import { owner_error } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { ensure_ready } from '@/u/shared/async/k_async';
import { google_maps } from './elements/maps/google';
import { load_google_map_api } from './map_script';

/** Seconds. */
const TO_LOAD = 30;
/**
 * In seconds, for each attempt anew: the pauses between retries don't count.
 */
const TO_ANSWER = 5;
const RETRIES = 5;
/** Told by the maps' script when it has reached no server, or one that failed. */
const NO_ANSWERS = ['ERROR', 'UNKNOWN_ERROR'];

/** An app's own map key is good for its pages alone, where the maps' script finds places with it. */
export const ask_places: AskPlaces = (request, answer) => {
  if (using_kestro_key()) {
    ask_server(request, answer);
    return;
  }
  const ask = request.request_type === 'autocomplete' ? predict : geocode;
  run_once(TO_LOAD, () => ensure_ready(load_google_map_api())).callback((error) => {
    // A script that can't be loaded is given as a reply, so the caller needs no second way to hear
    // of errors.
    if (error) answer({ status: error.message, unanswered: true });
    else ask(request, answer);
  });
};

const predict: AskPlaces = ({ input, location, radius }, answer) => {
  const { LatLng, places } = google_maps();
  // "52.37,4.89" becomes the numbers 52.37 and 4.89. Without a location `near` is empty and adds
  // nothing to the request.
  const [lat, lng] = location?.split(',').map(Number) ?? [];
  const near = location && { location: new LatLng(lat, lng), radius: Number(radius) };
  new places.AutocompleteService().getPlacePredictions({ input, ...near }, (predictions, status) =>
    answer({ status, predictions }),
  );
};

function geocode(
  request: GeocodeParameters,
  answer: (reply: AuthorValue) => void,
  retries = 0,
): void {
  const { place_id, address, lat, lng } = request;
  // A `place_id` goes before an address, and an address before coordinates, which are used just
  // when both others are missing.
  const place = address ? { address } : { location: { lat, lng } };
  // Belongs to this attempt alone; a retry starts with its own flag and timer.
  let is_late = false;
  const timer = setTimeout(() => {
    is_late = true;
    owner_error('Probably invalid Geocoding API key', {
      display: 'Geocoding Service: cannot connect to the service, please check the Geocode API key',
    });
    answer({ status: 'REQUEST_DENIED', unanswered: true });
  }, TO_ANSWER * SECOND_MS);
  const asked = new (google_maps().Geocoder)().geocode(
    place_id ? { placeId: place_id } : place,
    (results, status) => {
      // The time limit has replied already, and a second reply must not follow.
      if (is_late) return;
      clearTimeout(timer);
      if (status === 'OVER_QUERY_LIMIT' && retries < RETRIES) {
        const next = retries + 1;
        // The pause is the square of the retry's number, so 1, 4, 9, 16 and 25 seconds. After the
        // fifth retry the busy status is passed on as the reply.
        setTimeout(() => geocode(request, answer, next), next ** 2 * SECOND_MS);
        return;
      }
      if (status === 'REQUEST_DENIED') {
        // The owner is told of the refusal, and the caller still gets the reply below.
        owner_error('Unauthorized Geocoding API key', { display: UNAUTHORIZED });
      }
      answer({ status, results, ...(NO_ANSWERS.includes(status) && { unanswered: true }) });
    },
  );
  // Each failure is told in both ways.
  asked?.catch(() => {});
}

const UNAUTHORIZED =
  'Geocoding Service: This API project is not authorized to use this API.  For more information on authentication and Google Maps JavaScript API services please see: https://developers.google.com/maps/documentation/javascript/get-api-key';
