/*
 * Stands between the code that wants geographic answers and the functions that ask the server,
 * which are bound at run time. `init` must come first, since a call before it throws. Addresses go
 * through the geocode cache, which calls the bound request when it has no entry; time zones and
 * suggestions go straight to the bound functions.
 */
import { UnexpectedError } from '@/u/shared/errors';
import * as geocode_cache from './geocode_cache';

/** The reply of the service of time zones; offsets in seconds. */
export interface TimezoneRecord {
  timeZoneId?: string;
  timeZoneName?: string;
  dstOffset?: number;
  rawOffset?: number;
}
export interface PlaceSuggestion {
  description: string;
  place_id: string;
}
type Parameters = geocode_cache.GeocodeParameters;
type TakeSuggestions = (suggestions: PlaceSuggestion[]) => void;

/** What asks the server. */
interface GeolocationFunctions {
  request_geocode: geocode_cache.RequestGeocode;
  request_timezone(parameters: Parameters): TimezoneRecord | undefined;
  request_autocomplete(parameters: Parameters, callback: TakeSuggestions): void;
  localization_hasher: geocode_cache.Hasher;
}

let binding: (GeolocationFunctions & { category: string }) | undefined;

/** Binds the functions once; the same category may replace its own. */
export function init(category: string, functions: GeolocationFunctions): void {
  // A second category throws and leaves the first binding in place. The same category may bind
  // again, and its new functions then serve later calls.
  if (binding && binding.category !== category) {
    throw new UnexpectedError('Conflicting initializes called!', {
      category,
      prev_category: binding.category,
    });
  }
  binding = { ...functions, category };
}

function bound(failure: string): GeolocationFunctions {
  if (!binding) throw new UnexpectedError(failure);
  return binding;
}

export function request_geocode(
  parameters: Parameters,
  to_address: geocode_cache.ToAddress,
  options: geocode_cache.GeocodeOptions,
) {
  const { localization_hasher, request_geocode: request } = bound(
    'Request Geocode Called Before Init!',
  );
  // The cache gets the same bound hasher here as in `request_from_cache`, so an address stored by
  // one is found by the other.
  return geocode_cache.request_geocode(
    parameters,
    to_address,
    options,
    localization_hasher,
    request,
  );
}

export function request_from_cache(parameters: Parameters) {
  const { localization_hasher } = bound('Request from cache called before init!');
  // Undefined means that nothing is stored, null that the geocoder found nothing. No request is
  // sent either way.
  return geocode_cache.get_from_cache(parameters, localization_hasher);
}

export function request_timezone(parameters: Parameters): TimezoneRecord | undefined {
  return bound('Request Timezone Called before init').request_timezone(parameters);
}

export function request_autocomplete(parameters: Parameters, callback: TakeSuggestions): void {
  bound('Request Autocomplete called before init!').request_autocomplete(parameters, callback);
}
