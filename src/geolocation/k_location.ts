import { decode, encode } from 'ngeohash';
import { GEOHASH_PRECISION } from '@/constants/geolocation';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { is_blank, is_record, json_parse } from '@/u/shared/k_object';
import type { GeocodeOptions, GeocodeParameters } from './geocode_cache';
import { request_from_cache, request_geocode } from './geolocation_service';
import {
  type Components,
  type GeographicAddress,
  is_hashed,
  is_k_location,
  type Position,
  round,
  round_lat_lng,
  to_json_components,
} from './k_location_utils';

export * from './k_location_utils';

/*
 * An address is a record. Older stored data, and old plugin code, have it as a text: the geohash of
 * its position, "/", the address and, where they are known, "/" and its components as JSON.
 */

/** The address that a value of either form stands for, or null. */
export function ensure_valid_location(
  value: AuthorValue,
  no_components = false,
): GeographicAddress | null {
  if (is_hashed(value)) return convert_to_new_format(value, no_components);
  return is_k_location(value) ? value : null;
}

/** The components are asked for anew: those in the text may speak another language. */
export function convert_to_new_format(text: string, no_components = false): GeographicAddress {
  const cut = text.indexOf('/');
  const { latitude: lat, longitude: lng } = decode(text.slice(0, cut));
  const address = without_tail(text.slice(cut + 1));
  const components = no_components ? undefined : get_components({ lat, lng, address });
  return { lat, lng, address, components };
}

/** The address itself may hold a "/", as in "12/3 King St". */
function without_tail(text: string): string {
  const plain = text.replace(/\/(?:undefined|null)$/, '');
  if (plain !== text) return plain;
  for (let cut = text.indexOf('/{'); cut >= 0; cut = text.indexOf('/{', cut + 1)) {
    if (is_record(json_parse(text.slice(cut + 1), true))) return text.slice(0, cut);
  }
  return text;
}

export function convert_to_old_format(value: GeographicAddress): string {
  const components = value.components ?? (value.address ? get_components(value) : undefined);
  const tail = components ? `/${JSON.stringify(components)}` : '';
  return `${encode(round(value.lat, 5), round(value.lng, 5), GEOHASH_PRECISION)}/${value.address ?? ''}${tail}`;
}

/** Geocodes a text. The empty text, and what is no address at all, come back unchanged. */
export function from_address(value: AuthorValue, alert_on_failure = false): AuthorValue {
  const address = ensure_valid_location(value);
  if (address || typeof value !== 'string' || !value) return address ?? value;
  return geocode('geocode', { address: value }, { alert_on_failure });
}

export function from_place_id(place_id: AuthorValue, alert_on_failure = false): AuthorValue {
  if (typeof place_id !== 'string' || !place_id) return place_id;
  return geocode('geocode', { place_id }, { alert_on_failure });
}

/** The address as the geocoder writes it: that of a position is looked up. */
export function get_address(value: AuthorValue): string {
  return read_part(value, 'address', { throw_not_ready: false }) ?? '';
}

export function get_components(
  value: AuthorValue,
  throw_not_ready = false,
): Components | undefined {
  return read_part(value, 'components', { throw_not_ready });
}

function read_part<Part extends 'address' | 'components'>(
  value: AuthorValue,
  part: Part,
  options: GeocodeOptions,
): GeographicAddress[Part] {
  if (is_blank(value)) return undefined;
  const address = is_hashed(value) ? convert_to_new_format(value, part === 'address') : value;
  if (address[part]) return address[part];
  const found =
    typeof address === 'string'
      ? geocode('geocode', { address }, options)
      : geocode('geocode_latlong', address, options);
  return found?.[part];
}

/** The same place by its name; two positions without one, by where they lie. */
export function is_equal(a: AuthorValue, b: AuthorValue): boolean {
  const [one, other] = [a, b].map((value) => ensure_valid_location(value, true));
  const [name, other_name] = [one ? get_address(one) : a, other ? get_address(other) : b];
  if (name !== other_name || name !== '') return name === other_name;
  return one?.lat === other?.lat && one?.lng === other?.lng;
}

/** The rounded position, by its address if that was looked up before. Asks nobody. */
export function with_known_address({ lat, lng }: Position): GeographicAddress {
  const parameters = make_parameters('geocode_latlong', { lat, lng });
  return request_from_cache(parameters) ?? { lat: parameters.lat, lng: parameters.lng };
}

function geocode(
  request_type: RequestType,
  fields: Record<string, AuthorValue>,
  options: GeocodeOptions,
): GeographicAddress | null | undefined {
  if (!['place_id', 'address', 'lat', 'lng'].some((name) => fields[name] != null)) return null;
  return request_geocode(make_parameters(request_type, fields), to_address, options);
}

type RequestType = 'geocode' | 'geocode_latlong';

/** Their JSON text is the key of the answer, so the order of the members counts. */
function make_parameters(
  request_type: RequestType,
  fields: Record<string, AuthorValue>,
): GeocodeParameters {
  const language = or_throw().app_language();
  const parameters: GeocodeParameters = { request_type, language, ...fields };
  round_lat_lng(parameters);
  return parameters;
}

function to_address(result: AuthorValue): GeographicAddress {
  const { lat, lng } = result.geometry.location;
  return {
    lat: typeof lat === 'function' ? result.geometry.location.lat() : lat,
    lng: typeof lng === 'function' ? result.geometry.location.lng() : lng,
    address: result.formatted_address,
    placeId: result.place_id,
    components: to_json_components(result),
  };
}
