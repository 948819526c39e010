/*
 * Defines how a point in time behaves as a value: how it is shown, exported, parsed, handed to and
 * from plugin code, and which operators it offers. Values pass through `mk_date` before they are
 * compared, rounded or formatted, and one that holds no date ends as null, an empty string or 0,
 * depending on the operator. Shifting a date and extracting a component are left to the
 * `date_code` of the app's runtime version. Time zones, texts and versions come from `or_throw()`
 * at the moment of a call, so the module loads without them.
 */
import {
  generate_JS_to_kestro_error,
  get_json_encode_msg,
} from '@/core/core_elements/core_elements_utilities/plain_values';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import {
  chosen,
  compares,
  equals,
  is_empty,
  is_not_empty,
  not_equals,
} from '@/core/core_ktypes/utilities/common_messages';
import { cast_range } from '@/core/core_ktypes/utilities/range_utilities';
import { custom_tz_field_names, get_custom_tz, is_zone } from '@/core/timezone_fields';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { has_rounding_operator_timezone_controls_on } from '@/lang/timezone_features';
import { or_throw } from '@/lib';
import { type date_math, format_date, mk_date, to_zoned_date } from '@/u/shared/dates';

type Properties = Record<string, AuthorValue>;

/** Milliseconds; nothing for what holds no date. */
const time = (value: AuthorValue) => mk_date(value)?.getTime();
/**
 * Two values that hold no date count as equal, since both times are undefined; a date and a value
 * without one do not.
 */
const same = (a: AuthorValue, b: AuthorValue) => time(a) === time(b);

/** As dates are shown without an author's format. */
export const show_date = (value: AuthorValue): string =>
  format_date(mk_date(value), 'mmm d, yyyy h:MM tt', null, or_throw().current_timezone());

/**
 * `with_date`, `arithmetic` and the other helpers further down are called while this object is
 * built, which works because function declarations are hoisted. `time`, `same` and `show_date` are
 * constants and have to stay above it.
 */
export default build_simple('date', {
  display: () => 'date',
  runmode_display: show_date,
  export_to_string(value, options) {
    const format = options?.date_formatting ?? 'spreadsheet_compatible';
    if (format === 'spreadsheet_compatible') return show_date(value);
    // 'universal' hands over the date itself rather than a text. Any other format serves directly
    // as the mask, with neither names nor a time zone passed along.
    return format === 'universal' ? mk_date(value) : format_date(mk_date(value), format);
  },
  equals: same,
  get_sample: () => new Date(),
  cast: (value) => mk_date(value),
  // Typed text is read in the app's current time zone, whereas `cast` names no zone. Empty text
  // gives null.
  from_human: (text) => (text ? mk_date(text, or_throw().current_timezone()) : null),
  // Version 1 of the plugin API receives the value just as it is held; otherwise plugin code gets
  // what `mk_date` makes of it.
  get_JS_object: (value) => (or_throw().api_version?.() === 1 ? value : mk_date(value)),
  JS_to_kestro(value) {
    if (value == null) return null;
    return mk_date(value) ?? generate_JS_to_kestro_error('date', value);
  },
  convert_to_kestro_instance: (value) => mk_date(value),
  synonyms: ['date_unix'],
  can_sort: true,
  storable: true,
  bindable: false,
  messages: {
    equals: { ...equals('date', same), no_composer: true },
    not_equals: { ...not_equals('date', same), no_composer: true },
    format_date: {
      // The editor shows the chosen format applied to the present moment, as a live example.
      description: (node) => `:formatted as ${format_as(new Date(), preview(node))}`,
      section: 'Operators',
      ret_ktype: 'text',
      spot_data: 'SlidableAtom',
      field_names: {
        formatting_type: { default: 'm/dd/yy' },
        custom_format: { default: 'ddd, m/dd/yy, mmmm (mmm) dS, yyyy, h:MM tt, HH:MM:ss.L' },
        ...custom_tz_field_names,
      },
      fn: (value, _arg, properties) => format_as(value, properties),
    },
    greater_than: compares(' > ', 'date', (a, b) => (time(a) ?? 0) > (time(b) ?? 0)),
    less_than: compares(' < ', 'date', (a, b) => (time(a) ?? 0) < (time(b) ?? 0)),
    minus: {
      description: ' - ',
      section: 'Operators',
      ret_ktype: 'dateinterval',
      arg_ktype: 'date',
      // A side without a date counts as 0, the start of 1970 in UTC, just as in the two
      // comparisons above. The difference is in milliseconds, the form a `dateinterval` holds: one
      // minute past noon minus noon gives 60000.
      fn: (value, arg) => (time(value) ?? 0) - (time(arg) ?? 0),
    },
    to_range: {
      ...with_date('<- range ->', (value, arg) =>
        cast_range([value, arg], time, (end) => new Date(end)),
      ),
      ret_ktype: 'date_range',
    },
    max: with_date(' <- max -> ', (value, arg) => outermost(value, arg, (a, b) => a < b)),
    min: with_date(' <- min -> ', (value, arg) => outermost(value, arg, (a, b) => a > b)),
    plus_seconds: arithmetic('plus_seconds', '+ seconds: '),
    plus_minutes: arithmetic('plus_minutes', '+ minutes: '),
    plus_hours: arithmetic('plus_hours', '+ hours: '),
    plus_days: arithmetic('plus_days', '+ days: '),
    plus_months: arithmetic('plus_months', '+ months: '),
    plus_years: arithmetic('plus_years', '+ years: '),
    change_seconds: arithmetic('change_seconds', ' change seconds to '),
    change_minutes: arithmetic('change_minutes', ' change minutes to '),
    change_hours: arithmetic('change_hours', ' change hours to '),
    change_time: { ...arithmetic('change_time', ' change time to '), arg_ktype: 'date' },
    change_date: arithmetic('change_date', ' change date to '),
    change_month: arithmetic('change_month', ' change month to '),
    change_years: arithmetic('change_years', ' change years to '),
    extract_from_date: {
      ...of_component(':extract'),
      ret_ktype: 'number',
      fn: by_version('extract_from_date'),
    },
    rounded_down: {
      ...of_component(':rounded down to', ' '),
      ret_ktype: 'date',
      fn: (value, _arg, properties) => round_down(value, properties),
    },
    equals_rounded_down: {
      ...of_component('equals rounded down to ', ' '),
      ret_ktype: 'sys.bool',
      arg_ktype: 'date',
      // Both sides are rounded with the same properties before they are compared, so with 'day' as
      // the component 09:00 and 17:00 of one day are equal.
      fn: (value, arg, properties) =>
        same(round_down(value, properties), round_down(arg, properties)),
    },
    is_empty: is_empty('Other Operators'),
    is_not_empty: is_not_empty('Other Operators'),
    format_json_encode: get_json_encode_msg('date'),
  },
});

/**
 * The common shape of operators that take a date and give a date. `to_range` spreads it and sets
 * its own `ret_ktype` afterwards; that order matters, as the later key wins.
 */
function with_date(description: string, fn: MessageSpec['fn']): MessageSpec {
  return { description, section: 'Other Operators', ret_ktype: 'date', arg_ktype: 'date', fn };
}

/** The value, unless the argument lies further out. */
function outermost(
  value: AuthorValue,
  arg: AuthorValue,
  is_beaten: (value: number, arg: number) => boolean,
): Date | null {
  // `is_beaten` decides the direction. For max it is `a < b`: with times 3 and 5 it holds, so the
  // argument is returned. On a tie it fails and the value stays.
  const [one, other] = [mk_date(value), mk_date(arg)];
  // A missing side never wins, not even for min, although comparisons elsewhere count it as 0.
  if (!one || !other) return one ?? other;
  return is_beaten(one.getTime(), other.getTime()) ? other : one;
}

/** How dates are reckoned with depends on the app's runtime version. */
function by_version(name: keyof typeof date_math): MessageSpec['fn'] {
  // The runtime version is looked up at each call, because the operators are built when the module
  // loads, before it is known which app they serve.
  return (value, arg, properties, raw, context) =>
    or_throw().rv().date_code[name](value, arg, properties, raw, context);
}

/**
 * `name` picks the function in `date_code`, so it has to be a key of `date_math`. The argument is
 * a number unless the caller overrides `arg_ktype`, as `change_time` does.
 */
function arithmetic(name: keyof typeof date_math, description: string): MessageSpec {
  return {
    description,
    section: 'Other Operators',
    ret_ktype: 'date',
    arg_ktype: 'number',
    fn: by_version(name),
  };
}

/** Names the component between the words. */
function of_component(
  words: string,
  end = '',
): Pick<MessageSpec, 'description' | 'section' | 'spot_data' | 'field_names'> {
  // Leaves out `ret_ktype` and `fn`, which differ between the operators that spread this.
  return {
    description: (node) => `${words} ${chosen(node, 'component_to_extract')}${end}`,
    section: 'Other Operators',
    spot_data: 'SlidableAtom',
    field_names: { component_to_extract: {}, ...custom_tz_field_names },
  };
}

/**
 * With the feature on, the zone comes from the operator's own properties; otherwise it is the
 * app's current one. `get_custom_tz` expects something that evaluates fields, so the already
 * evaluated properties are wrapped as `static_eval`.
 */
function round_down(value: AuthorValue, properties: Properties): Date | null {
  const zone = has_rounding_operator_timezone_controls_on()
    ? get_custom_tz({ static_eval: (field) => properties[field] })
    : or_throw().current_timezone();
  // The zone decides where a day or month begins. 01:30 UTC on 5 March is still 4 March in New
  // York, so rounding to the day gives midnight there, 05:00 UTC on 4 March.
  const at = to_zoned_date(mk_date(value), zone);
  // Without this check an unreadable value would come back as an invalid Date instead of null.
  return at.isValid() ? at.startOf(properties.component_to_extract).toDate() : null;
}

function format_as(value: AuthorValue, properties: Properties): string {
  const date = mk_date(value);
  // Has to come first, as `toISOString` below needs a date to be called on.
  if (!date) return '';
  const { formatting_type, custom_format } = properties;
  // Apart from 'custom', the formatting type is itself the mask, such as 'm/dd/yy'.
  const mask = formatting_type === 'custom' ? custom_format : formatting_type;
  // ISO text is in UTC, so neither the translated names nor a time zone has a part in it.
  if (mask === 'iso_date') return date.toISOString();
  const names = or_throw().get_text('BUILT_IN', 'DATE_FORMAT');
  const zone = get_custom_tz({ static_eval: (field) => properties[field], not_overridden: true });
  // The custom zone is used only if `is_zone` accepts it; otherwise the app's current zone
  // applies.
  return format_date(date, mask, names, is_zone(zone) ? zone : or_throw().current_timezone());
}

/**
 * Supplies `format_as` with properties while there is only a node to read from. The fallback
 * repeats the default of the `formatting_type` field, so the two have to change together. The zone
 * fields are not read.
 */
function preview(node: AuthorValue): Properties {
  const read = (name: string) => node?.property(name)?.get_static();
  return {
    formatting_type: read('formatting_type') ?? 'm/dd/yy',
    custom_format: read('custom_format'),
  };
}
