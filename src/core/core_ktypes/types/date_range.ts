/*
 * Defines a pair of dates as a value, with an empty list standing for no range. Values pass
 * through `cast`, which has `cast_range` turn each end into milliseconds for ordering and back
 * into a Date. The shared range operators receive the same two converters, so they order and
 * compare ends the same way.
 */
import { DAY_MS } from '@/constants/time';
import { generate_JS_to_kestro_error } from '@/core/core_elements/core_elements_utilities/plain_values';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import {
  cast_range,
  create_range_ktype_messages,
  get_array_from_range,
  is_empty_list,
  same_range,
} from '@/core/core_ktypes/utilities/range_utilities';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { mk_date } from '@/u/shared/dates';
import { show_date } from './date';

const to_number = (end: AuthorValue) => mk_date(end)?.getTime();
const from_number = (time: number) => new Date(time);
const cast = (range: AuthorValue) => cast_range(range, to_number, from_number);

/** Two dates, the earlier first. */
export default build_simple('date_range', {
  display: () => 'date range',
  runmode_display: null,
  export_to_string: (value) => JSON.stringify(cast(value).map(show_date)),
  debugging_display(value) {
    const [start, end] = cast(value);
    return `(${show_date(start)} -> ${show_date(end)})`;
  },
  equals: (a, b) => same_range(a, b, to_number),
  get_sample: () => [new Date(), Date.now() - 2 * DAY_MS],
  get_kestro_null: () => [],
  cast,
  get_JS_object(value) {
    if (value == null) return null;
    // Version 1 of the plugin API gets the array behind the value; otherwise plugin code gets the
    // result of `cast`.
    return or_throw().api_version?.() === 1 ? get_array_from_range(value) : cast(value);
  },
  JS_to_kestro(value) {
    if (value == null || is_empty_list(value)) return [];
    // Null and an empty list were accepted above as no range. A value that is no array, or an
    // array that `cast` empties, ends in the error.
    const range = Array.isArray(value) ? cast(value) : [];
    return range.length ? range : generate_JS_to_kestro_error('date range', value);
  },
  can_sort: false,
  storable: true,
  bindable: false,
  messages: create_range_ktype_messages('date', to_number, from_number),
});
