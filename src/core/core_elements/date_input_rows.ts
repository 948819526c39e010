/*
 * Builds the record that gives each field its caption, value type and condition, and for choices a
 * validation. Conditions are small tests on a node, made with has and joined by not and all, and
 * they are evaluated later against the node passed to them. The element handed to
 * date_input_metadata is used while the record is being built, for example to pick the input types
 * on offer. The parts are merged by spreading, so a later part would win over an earlier one on
 * the same name.
 */
import {
  get_binding_properties,
  get_placeholder_property,
  icon_field_metadata,
  icon_style_fields_metadata,
} from '@/core/shared_fields_metadata';
import type { FieldMetadata, FieldsMetadata } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Style } from '@/lang/elements/Style';
import { is } from '@/lang/nodes';
import { has_input_timezone_controls_on } from '@/lang/timezone_features';

/* What the fields of a date and time input are called, when each applies, and what it may hold. */

/** The element, or the style of such elements that is being edited. */
type Node = GenericElement | Style;
/**
 * Serves both as a field's condition and, through one_of, as the check of its value.
 */
type Test = (node: Node) => boolean;

/**
 * Compares the static property with the listed texts, so an unset property passes only if its
 * value is listed.
 */
const has =
  (name: string, ...values: string[]): Test =>
  (node) =>
    values.includes(node.get_static_property(name));
/**
 * Also true for an unset property: not(picks_time) holds while input_type has no value.
 */
const not =
  (test: Test): Test =>
  (node) =>
    !test(node);
/**
 * Stops at the first test that fails, so a cheap or guarding test belongs in front. Without tests
 * it is true.
 */
const all =
  (...tests: Test[]): Test =>
  (node) =>
    tests.every((test) => test(node));

/**
 * The in check comes first because a node may be a style; one that lacks the method counts as not
 * mobile instead of failing on the call.
 */
const is_mobile: Test = (node) => 'root_is_mobile' in node && node.root_is_mobile();
const is_style: Test = (node) => is(node, 'Style');
const has_mobile_picker: Test = (node) => is_style(node) || is_mobile(node);
/**
 * A style without root_is_mobile passes this test and has_mobile_picker alike, so the two do not
 * exclude each other.
 */
const on_web = not(is_mobile);
const picks_time = has('input_type', 'time');
const picks_both = has('input_type', 'date_time');
const shows_icon = has('picker_style', 'label_and_icon');

/** A text out of these. */
const one_of = (
  caption: string,
  name: string,
  values: string[],
  condition?: Test,
): FieldsMetadata => ({
  [name]: { caption, ktype_id: 'text', condition, validate: has(name, ...values) },
});

const date = (caption: string, condition?: Test): FieldMetadata => ({
  caption,
  ktype_id: 'date',
  optional: true,
  condition,
});

const date_bounds = (): FieldsMetadata => ({
  min_date: date('Start date'),
  max_date: date('End date'),
});

const picks_hours = all(picks_both, on_web);
const hour_bounds = (): FieldsMetadata => {
  const hour = { ktype_id: 'number', optional: true, condition: picks_hours };
  return {
    min_hour: { caption: 'Min hour', ...hour },
    max_hour: { caption: 'Max hour', ...hour },
  };
};

const timezone = (): FieldsMetadata => {
  // Joins two demands: the timezone controls are on and tz_type is the given one. With static
  // chosen, tz_static applies and tz_dynamic does not.
  const is_chosen = (type: string) => all(has_input_timezone_controls_on, has('tz_type', type));
  const types = ['browser', 'static', 'dynamic'];
  return {
    ...one_of('Time zone', 'tz_type', types, has_input_timezone_controls_on),
    tz_static: { caption: 'Time zone name', ktype_id: 'text', condition: is_chosen('static') },
    tz_dynamic: { caption: 'Time zone name', ktype_id: 'text', condition: is_chosen('dynamic') },
  };
};

const date_formats = [
  ...['number2', 'us_short', 'us_long', 'number1', 'alpha', 'alphalong', 'alphashort', 'custom'],
];

/**
 * Mobile elements choose between date and time, others between date and date_time. That choice is
 * fixed when the record is built, while the conditions below follow the current input_type.
 */
const input_fields = (element: GenericElement): FieldsMetadata => ({
  ...one_of('Input type', 'input_type', ['date', is_mobile(element) ? 'time' : 'date_time']),
  ...get_binding_properties(element, () => ['date']),
  content: date('Initial content', (node) => !node.get_static_property('auto_binding')),
  overwrite_placeholder: {
    caption: 'Customize the input placeholder',
    ktype_id: 'sys.bool',
    condition: all(not(picks_both), (node) => node.use_web_properties()),
  },
  ...get_placeholder_property(not(picks_both)),
  ...one_of('Date format', 'date_format', date_formats, not(picks_time)),
  custom_format: {
    caption: 'Custom format',
    ktype_id: 'text',
    condition: all(not(picks_time), has('date_format', 'custom')),
  },
  ...one_of('Clock type', 'clock_type', ['twelve', 'twentyfour'], picks_time),
  start_monday: { caption: 'Start week', ktype_id: 'sys.bool', condition: on_web },
  ...date_bounds(),
  show_month_year_picker: {
    caption: 'Dropdown for month/year',
    ktype_id: 'sys.bool',
    condition: on_web,
  },
  ...one_of('Time format', 'time_format', ['full', 'ampm'], picks_hours),
  time_interval: { caption: 'Time interval', ktype_id: 'number', condition: picks_hours },
  ...hour_bounds(),
  ...timezone(),
});

/**
 * The placement and style of the icon depend on picker_style alone; the other fields here also
 * need a style or a mobile element.
 */
const mobile_picker_fields = (): FieldsMetadata => ({
  ...one_of('Style', 'picker_style', ['label_and_icon', 'label'], has_mobile_picker),
  ...icon_field_metadata(all(has_mobile_picker, shows_icon)),
  accent_color: { caption: 'Accent color', ktype_id: 'text', condition: has_mobile_picker },
  ...one_of('Icon placement', 'icon_placement', ['right', 'left'], shows_icon),
  ...icon_style_fields_metadata(shows_icon),
});

export const date_input_metadata = (element: GenericElement): FieldsMetadata => ({
  ...input_fields(element),
  ...mobile_picker_fields(),
});
