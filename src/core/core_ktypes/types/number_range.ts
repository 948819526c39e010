/*
 * Builds the plugin for ranges of numbers on the shared range helpers, handing them `to_num` to
 * read an end and an identity function to give it back.
 */
import { generate_JS_to_kestro_error } from '@/core/core_elements/core_elements_utilities/plain_values';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import {
  cast_range,
  create_range_ktype_messages,
  is_empty_list,
  same_range,
} from '@/core/core_ktypes/utilities/range_utilities';
import type { AuthorValue } from '@/lang/contracts/values';
import { to_num } from '@/u/shared/k_string';

const cast = (range: AuthorValue) => cast_range(range, to_num, (number) => number);
const show = (range: AuthorValue) => JSON.stringify(cast(range));

/** Two numbers, the smaller first. */
export default build_simple('number_range', {
  display: () => 'numeric range',
  runmode_display: null,
  export_to_string: show,
  debugging_display: show,
  equals: (a, b) => same_range(a, b, to_num),
  get_sample: () => [1, 30],
  get_kestro_null: () => [],
  cast,
  // A missing value is null for plugin code, whereas `JS_to_kestro` turns one into an empty list.
  get_JS_object: (value) => (value ? cast(value) : null),
  JS_to_kestro(value) {
    if (!value || is_empty_list(value)) return [];
    // Infinity and NaN are refused here. A list of one number passes this check as well, so the
    // length is tested below: [5] is an error, [5, 1] is cast.
    const is_range = Array.isArray(value) && value.slice(0, 2).every(Number.isFinite);
    return is_range && value.length > 1
      ? cast(value)
      : generate_JS_to_kestro_error('number range', value);
  },
  storable: true,
  bindable: false,
  messages: create_range_ktype_messages('number', to_num, (number) => number),
});
