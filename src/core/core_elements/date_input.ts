/*
 * Defines the date and time picker element: its fields, default look, property applications and
 * starting value. The definition spreads plain_input first, so an entry written below it wins over
 * one of the same name. A starting value is read by starting_date and then passes through
 * within_dates, which moves it to the nearer end of the min_date and max_date range when it lies
 * outside. Captions and conditions of the fields come from date_input_metadata, which is given the
 * element.
 */
import type { ElementInstance } from '@/core/element_instance';
import { after_padding, InputPadding, PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing, PlaceholderColor } from '@/core/property_applications/texts';
import { custom_tz_field_names } from '@/core/timezone_fields';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { mk_date } from '@/u/shared/dates';
import { date_input_metadata } from './date_input_rows';
import { DEFAULT_ICON_DATE, DEFAULT_PLACEHOLDER_DATE } from './shared/date_input_fields';
import {
  default_for_inputs,
  get_auto_binding_field_names,
  get_disabled_field_name,
} from './shared/inputs/fields';
import { bound_field_or, has_value } from './shared/inputs/starting_content';
import { state_while } from './shared/new_states';
import { plain_input } from './shared/plain_element';

/**
 * Some entries, such as overwrite_placeholder, hold this very object and others spread it, so it
 * must not be changed at run time.
 */
const fixed = { no_states: true };
const in_style = { in_style: true };
/** Left to the border's own defaults. */
const top_side = { border_style_top: null, border_width_top: null, border_color_top: null };

const grey = 'rgba(199,199,199,1)';
const disabled_look = {
  background_style: 'bgcolor',
  bgcolor: 'rgba(242,242,242,1)',
  font_color: grey,
  icon_color: grey,
  border_color: 'rgba(242, 242, 242, 1)',
};

export const DateInput: ElementDefinition = {
  ...plain_input,
  display: 'Date/Time Picker',
  glyph_id: 'datetime',
  list_order: 8,
  supported_platforms: 'both',
  additional_uses_properties: ['input_type'],
  styleable_properties: { input_type: false },
  field_names: {
    input_type: { default: 'date', ...fixed },
    content: {},
    overwrite_placeholder: fixed,
    placeholder: { optional: true },
    date_format: { default: 'number2', ...fixed, ...in_style },
    custom_format: { default: 'ddd, m/dd/yy, mmmm (mmm) dS, yyyy', ...fixed, ...in_style },
    // Of the pickers on web pages, up to the next blank line.
    start_monday: fixed,
    time_interval: { default: 30, ...fixed },
    time_format: { default: 'full', ...fixed },
    min_hour: {},
    max_hour: {},
    show_month_year_picker: fixed,

    min_date: {},
    max_date: {},
    mandatory: {},
    picker_style: { ...fixed, ...in_style },
    icon: { default: DEFAULT_ICON_DATE, ...in_style },
    icon_placement: in_style,
    icon_size: { default: 16, ...in_style },
    icon_color: { default: '#E0E0E0', ...in_style },
    accent_color: in_style,
    ...get_disabled_field_name(),
    ...get_auto_binding_field_names(),
    ...custom_tz_field_names,
  },
  defaults: {
    ...default_for_inputs,
    ...top_side,
    width: 250,
    height: 45,
    use_max_width: true,
    max_width: 150,
  },
  property_applications: [
    new Dimensions(),
    new Background('input'),
    new Border('input'),
    new BoxShadow('input'),
    new Font('input'),
    new FontSpacing('input', { left_alone: ['line_height'] }),
    new InputPadding('input'),
    new PaddingFields({ selector: 'input', ...after_padding }),
    new PlaceholderColor('input'),
    new ResponsiveElement(),
    new Opacity(),
  ],
  properties_for_mobile: {
    placeholder: DEFAULT_PLACEHOLDER_DATE,
    overwrite_placeholder: true,
    icon: DEFAULT_ICON_DATE,
    picker_style: 'label_and_icon',
    icon_placement: 'right',
    icon_size: 16,
    icon_color: '#E0E0E0',
    accent_color: '#0C29AB',
  },
  updated_default_sizing: { height: 48 },
  // When the root is not mobile, the && hands back a falsy value instead of states, and the caller
  // has to accept that.
  generate_element_states: (element: GenericElement) =>
    element.root_is_mobile() && state_while('isnt_clickable', disabled_look),

  // Only the state named value has a type here; for other names the answer is undefined.
  get_state_value: (_element, state) => (state === 'value' ? 'date' : undefined),
  get_starting_content: (instance) => within_dates(instance, starting_date(instance)),
  content_validated: has_value,
  _fields_metadata: (element) => date_input_metadata(element),
};

/**
 * Assigned after DateInput but read only inside its arrow function, so get_starting_content must
 * not be called while the module is still loading.
 */
const starting_date = bound_field_or((instance) => evaluate_property(instance, 'content'));

/** The value, or the end of the element's range beyond which it lies. */
export function within_dates(instance: ElementInstance, value: AuthorValue): AuthorValue {
  // An empty value stays empty; it is not filled in with the start of the range.
  if (value == null) return value;
  const [first, last] = ['min_date', 'max_date'].map((name) => evaluate_property(instance, name));
  // With a range of 10 to 20 March, 5 March becomes 10 March, 25 March becomes 20 March and 15
  // March is returned as it came.
  if (is_before(value, first)) return first;
  if (!is_before(last, value)) return value;
  // Reached when the value lies after the end. If the range is crossed, say from 20 back to 10
  // March, the start wins: 25 March gives 20 March, just as 15 March does through the check above.
  return is_before(last, first) ? first : last;
}

/**
 * False as soon as either side yields no date, so in within_dates a bound without a date sets no
 * limit.
 */
const is_before = (value: AuthorValue, other: AuthorValue): boolean => {
  const [one, two] = [mk_date(value), mk_date(other)];
  // The comparison is strict, so a value equal to a bound counts as inside the range.
  return !!one && !!two && one < two;
};
