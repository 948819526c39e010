/*
 * Defines a place as a value: how it is shown, compared, converted for plugin code and read by
 * operators. A value may be text, an address object, a wrapper with a `raw` method, or a function
 * that delivers the address later; `content` undoes the wrapper and `cast` calls the function.
 * Most operators are built by `reads`, which validates the address before a small reader picks
 * something from it, and `reads_zone` builds on that for time zones.
 */
import { COMPOSER_INPUT_TYPES } from '@/constants/composer';
import { SAMPLE_VALUE } from '@/constants/geolocation';
import { generate_JS_to_kestro_error } from '@/core/core_elements/core_elements_utilities/plain_values';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import {
  ending_with,
  equals,
  is_empty,
  is_not_empty,
  not_equals,
} from '@/core/core_ktypes/utilities/common_messages';
import { get_timezone_for_location } from '@/geolocation/current_position';
import type { TimezoneRecord } from '@/geolocation/geolocation_service';
import {
  convert_to_old_format,
  ensure_valid_location,
  from_address,
  type GeographicAddress,
  geographic_distance,
  get_address,
  get_components,
  is_equal,
  url_formatted_address,
} from '@/geolocation/k_location';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import { on_server } from '@/u/shared/run_environment';

type Properties = Record<string, AuthorValue>;

export default build_simple('geographic_address', {
  display: () => 'geographic address',
  runmode_display: (value) => (value ? get_address(content(value)) : ''),
  // Identical values, two nulls among them, match without asking `is_equal`.
  equals: (a, b) => a === b || is_equal(a, b),
  get_sample: () => SAMPLE_VALUE,
  cast(value) {
    const held = content(value);
    // Away from the server `JS_to_kestro` answers with a function; calling it here is what starts
    // the geocoding, once the value is needed.
    return from_address(typeof held === 'function' ? held() : held);
  },
  get_JS_object(value) {
    const address = value ? ensure_valid_location(content(value), true) : null;
    if (!address) return null;
    // Version 1 of the plugin API expects the older shape of an address.
    if (or_throw().api_version?.() === 1) return convert_to_old_format(address);
    return { address: get_address(address), lat: address.lat, lng: address.lng };
  },
  JS_to_kestro(value) {
    if (value == null) return null;
    // Plugin code is given a place that has no address with an empty one.
    const text = typeof value === 'string' ? value : value.address || undefined;
    // Text wins over coordinates: an object with the address 'Main Street' is geocoded even if it
    // has `lat` and `lng`. With an empty address, `text` is undefined and the coordinates count. A
    // value that is itself an empty string stays text and goes to `from_address`.
    if (typeof text !== 'string') return position(value);
    // On the phone the geocoder's answer may be waited for only where the value is used.
    return on_server() ? from_address(text) : () => from_address(text);
  },
  composer_input_type: COMPOSER_INPUT_TYPES.GEOGRAPHIC_ADDRESS,
  synonyms: ['text'],
  can_sort: false,
  storable: true,
  bindable: false,
  messages: {
    formatted_address: reads("'s formatted address", 'text', get_address),
    google_map_link: reads("'s link to Google Maps", 'text', google_map_link),
    apple_map_link: reads("'s link to Apple Maps", 'text', apple_map_link),
    distance_from: {
      ...reads('', 'number', (address, { origin_address, unit }) => {
        // The origin comes from a property, not from the value, so `reads` has not validated it.
        // Without a valid origin there is no distance.
        const origin = ensure_valid_location(origin_address, true);
        return origin && geographic_distance(address, origin, unit);
      }),
      // Names the origin once one is set in the editor and shows '...' until then. This and the
      // keys after it have to follow the spread to replace what `reads` supplied.
      description(node) {
        const origin = node?.property('origin_address');
        const known = origin && !origin.is_empty();
        return ` distance from${known ? ` ${origin.get_tree_display()}` : '...'}`;
      },
      spot_data: 'SlidableAtom',
      field_names: { origin_address: {}, unit: { default: 'miles' } },
    },
    equals: equals('text', is_equal),
    not_equals: not_equals('text', is_equal),
    extract_from_address: {
      ...reads(
        '',
        'text',
        (address, { component_to_extract }) =>
          own(get_components(address), component_to_extract) ?? '',
      ),
      section: 'Other Operators',
      // Replaces the empty description handed to `reads`, which has no node to take the component
      // from.
      description: (node) => `:extract${ending_with(node, 'component_to_extract')}`,
      spot_data: 'SlidableAtom',
      field_names: { component_to_extract: {} },
    },
    latitude: reads("'s latitude", 'number', ({ lat }) => lat, 'Other Operators'),
    longitude: reads("'s longitude", 'number', ({ lng }) => lng, 'Other Operators'),
    timezone: reads_zone("'s time zone ID", 'text', (zone) => zone.timeZoneId ?? ''),
    timezone_name: reads_zone("'s time zone name", 'text', (zone) => zone.timeZoneName ?? ''),
    daysaving_offset: reads_zone(
      "'s daylight saving time offset",
      'number',
      (zone) => zone.dstOffset,
    ),
    // In minutes, while daylight saving counts in seconds: stored apps reckon with both.
    raw_offset: reads_zone("'s offset from UTC", 'number', ({ rawOffset }) =>
      rawOffset == null ? null : rawOffset / 60,
    ),
    is_empty: is_empty('Other Operators'),
    is_not_empty: is_not_empty('Other Operators'),
  },
});

/**
 * A constant below the type definition works here because it is used only when a member is called,
 * not while the definition is built.
 */
const content = (value: AuthorValue) => (typeof value?.raw === 'function' ? value.raw() : value);

/** From plugin code: null where a coordinate is missing or no number. */
function position(value: AuthorValue): GeographicAddress | null {
  // Reading the fields before the type check is fine for a number or boolean, which yields
  // undefined for both. Null would throw, so the caller has to turn it away first.
  const { lat, lng } = value;
  if (typeof value !== 'object') return refuse(value);
  // A missing coordinate counts as no place at all, not as an error.
  if (lat == null || lng == null) return null;
  // Coordinates written as text are refused: `{ lat: '1', lng: 2 }` is an error.
  if (typeof lat !== 'number' || typeof lng !== 'number') return refuse(value);
  // NaN and Infinity pass the `typeof` check above, so they are caught here and quietly give null.
  return Number.isFinite(lat) && Number.isFinite(lng) ? { lat, lng } : null;
}

const refuse = (value: AuthorValue): never =>
  generate_JS_to_kestro_error(
    'geographic address as either a string or an object with lat and lng',
    value,
  );

/** Null for a value that is no address. */
function reads(
  description: string,
  ret_ktype: string,
  read: (address: GeographicAddress, properties: Properties) => AuthorValue,
  section = 'Operators',
): MessageSpec {
  return {
    description,
    section,
    ret_ktype,
    // These operators take no argument; whatever they need besides the address, such as the unit
    // of a distance, arrives in the properties.
    fn(value, _arg, properties) {
      const address = ensure_valid_location(value, true);
      return address && read(address, properties);
    },
  };
}

/**
 * Reads one field of the time zone at an address. An offset of 3600 seconds comes out as 60 from
 * `raw_offset` but stays 3600 in `daysaving_offset`.
 */
function reads_zone(
  description: string,
  ret_ktype: string,
  read: (zone: TimezoneRecord) => AuthorValue,
): MessageSpec {
  // The empty record lets the readers run where no zone is known: the ID and name become empty
  // texts, and `raw_offset` becomes null.
  const fn = (address: GeographicAddress) => read(get_timezone_for_location(address) || {});
  return reads(description, ret_ktype, fn, 'Other Operators');
}

function google_map_link({ lat, lng, address, placeId }: GeographicAddress): string {
  const map = 'https://www.google.com/maps';
  // A place ID identifies the place by itself, so it goes before address and coordinates.
  if (placeId) return `${map}/place/?q=place_id:${placeId}`;
  // Without an address the coordinates become the search itself: latitude 1.5 and longitude 2 give
  // `?q=1.5,2`.
  if (!address) return `${map}?q=${lat},${lng}`;
  // The address is what is looked up; the coordinates only centre the map, at zoom level 15.
  return `${map}/place/${url_formatted_address(address)}/@${lat},${lng},15z`;
}

function apple_map_link({ lat, lng, address }: GeographicAddress): string {
  // The trailing '&' belongs to the optional part, so the link stays well formed without an
  // address: `?sll=1.5,2`.
  const query = address ? `q=${url_formatted_address(address)}&` : '';
  return `https://maps.apple.com/?${query}sll=${lat},${lng}`;
}
