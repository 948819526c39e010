import { GEOHASH_PRECISION } from '@/constants/geolocation';
import type { AuthorValue } from '@/lang/contracts/values';
import { encode_uri_component } from '@/u/shared/uri';

export interface Position {
  lat: number;
  lng: number;
}

/** A raw device position has the first two members only. */
export interface GeographicAddress extends Position {
  /** As the geocoder writes it. */
  address?: string;
  /** By name: "city", "zip code". Absent until the address has been geocoded. */
  components?: Components;
  placeId?: string;
  /** The suggestion that the user picked in a search box. */
  name?: string;
}
export type Components = Partial<Record<ComponentName, string>>;

/** Names of the parts of an address, and where a geocoder's reply has them. */
const component_sources = {
  'street number': ['street_number', 'long_name'],
  street: ['route', 'long_name'],
  neighborhood: ['neighborhood', 'long_name'],
  city: ['locality', 'long_name'],
  'state code': ['administrative_area_level_1', 'short_name'],
  state: ['administrative_area_level_1', 'long_name'],
  county: ['administrative_area_level_2', 'long_name'],
  'zip code': ['postal_code', 'long_name'],
  country: ['country', 'long_name'],
  'country code': ['country', 'short_name'],
} as const;
type ComponentName = keyof typeof component_sources;

/** Places that have no city by that name: boroughs, and towns known by their post office. */
const city_substitutes = ['postal_town', 'sublocality', 'administrative_area_level_3'];

export function is_k_location(value: AuthorValue): value is GeographicAddress {
  return typeof value?.lat === 'number' && typeof value.lng === 'number';
}

/** A typed address may hold a "/" too: only a whole geohash before it makes the old form. */
const old_form = new RegExp(`^[0-9b-hjkmnp-z]{${GEOHASH_PRECISION}}/`);
export const is_hashed = (value: unknown): value is string =>
  typeof value === 'string' && old_form.test(value);

/** Rounds in place to about eleven metres, so that nearby positions share what is known of them. */
export function round_lat_lng(position: Partial<Position> | null | undefined): void {
  if (typeof position?.lat === 'number') position.lat = round(position.lat, 4);
  if (typeof position?.lng === 'number') position.lng = round(position.lng, 4);
}

export function round(degrees: number, decimals: number): number {
  return Math.round(degrees * 10 ** decimals) / 10 ** decimals;
}

interface GeocoderPart {
  long_name?: string;
  short_name?: string;
  types?: string[];
}

export function to_json_components(result: { address_components?: GeocoderPart[] }): Components {
  const parts = result.address_components ?? [];
  const find = (type: string) => parts.find((part) => part.types?.includes(type));
  const components: Components = {};
  for (const name of Object.keys(component_sources) as ComponentName[]) {
    const [type, form] = component_sources[name];
    const text = find(type)?.[form];
    if (text) components[name] = text;
  }
  const city = city_substitutes.map(find).find((part) => part?.long_name)?.long_name;
  if (city) components.city ??= city;
  return components;
}

const EARTH_RADIUS = { miles: 3958.7613, kms: 6371.0088 };

/** Along a great circle. */
export function geographic_distance(a: Position, b: Position, unit?: string | null): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const half_chord =
    Math.sin(radians(b.lat - a.lat) / 2) ** 2 +
    Math.cos(radians(a.lat)) * Math.cos(radians(b.lat)) * Math.sin(radians(b.lng - a.lng) / 2) ** 2;
  const angle = 2 * Math.asin(Math.min(1, Math.sqrt(half_chord)));
  return angle * (unit === 'kms' ? EARTH_RADIUS.kms : EARTH_RADIUS.miles);
}

/** For a link to a map: blanks become "+". */
export const url_formatted_address = (address: string) =>
  encode_uri_component(address).replaceAll('%20', '+');
