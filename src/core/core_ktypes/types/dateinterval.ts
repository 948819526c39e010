/*
 * Defines a span of time as a value held as a plain number of milliseconds, which is what
 * subtracting one date from another gives. `to_num` reads the value before it is printed or
 * converted, and the four operators express it in a chosen unit.
 */
import { generate_JS_to_kestro_error } from '@/core/core_elements/core_elements_utilities/plain_values';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import type { MessageSpec } from '@/lang/contracts/message';
import { format_date_interval, print_date_interval } from '@/u/shared/dates';
import { to_num } from '@/u/shared/k_string';
import { num_equals } from '@/u/shared/numbers';

/** A length of time in milliseconds. */
export default build_simple('dateinterval', {
  display: () => 'date interval',
  runmode_display: null,
  export_to_string: (value) => print_date_interval(to_num(value)),
  debugging_display: (value) => print_date_interval(to_num(value)),
  equals: num_equals,
  // 7000 hours, which is 291 days and 16 hours.
  get_sample: () => 7000 * 60 * 60 * 1000,
  cast: to_num,
  get_JS_object: to_num,
  JS_to_kestro(value) {
    if (value == null) return null;
    // Plugin code has to pass a real number; the text '5' is refused.
    return typeof value === 'number' ? value : generate_JS_to_kestro_error('date interval', value);
  },
  can_sort: false,
  storable: true,
  bindable: false,
  messages: {
    to_days: in_unit('days'),
    to_hours: in_unit('hours'),
    to_minutes: in_unit('minutes'),
    to_seconds: in_unit('seconds'),
  },
});

function in_unit(unit: 'days' | 'hours' | 'minutes' | 'seconds'): MessageSpec {
  return {
    description: `formatted as ${unit}`,
    section: 'Other Operators',
    ret_ktype: 'number',
    fn: (value) => {
      const interval = to_num(value);
      // The test is for null alone, so that an interval of 0 still gets formatted.
      return interval === null ? null : format_date_interval(interval, unit);
    },
  };
}
