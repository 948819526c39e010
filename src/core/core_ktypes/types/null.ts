/*
 * Defines the type of an empty value, which converts to null for plugin code and back and offers
 * no operators.
 */
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import type { AuthorValue } from '@/lang/contracts/values';

const is_absent = (value: AuthorValue) => value == null;

/** The type of an empty value. */
export default build_simple('null', {
  display: () => '',
  runmode_display: null,
  export_to_string: () => '',
  debugging_display: () => '(null)',
  // Compares only absence: null equals undefined, and any two present values count as equal too.
  equals: (a, b) => is_absent(a) === is_absent(b),
  get_sample: () => null,
  cast: (value) => value,
  get_JS_object: () => null,
  JS_to_kestro: () => null,
  convert_to_kestro_instance: () => null,
  storable: false,
  bindable: false,
  messages: {},
});
