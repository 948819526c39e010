import type { ElementInstance } from '@/core/element_instance';
import {
  Background,
  Border,
  BoxShadow,
  Dimensions,
  Font,
  FontSpacing,
  Opacity,
  PaddingFields,
  ResponsiveElement,
  ToolTip,
} from '@/core/property_applications';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { Watcher } from '@/u/shared/async/autorun';
import {
  _get_display_option,
  _get_raw_choice_list_dropdown,
  _get_raw_ktype_dropdown,
} from './shared/dropdowns';
import {
  border_defaults,
  get_auto_binding_field_names,
  get_disabled_field_name,
} from './shared/inputs/fields';
import { bound_field_or, has_value } from './shared/inputs/starting_content';
import { plain_input } from './shared/plain_element';

const fixed = { no_states: true };

export const Dropdown: ElementDefinition = {
  ...plain_input,
  glyph_id: 'dropdown',
  list_order: 4,
  supported_platforms: 'web',
  add_an_invisible_div_on_the_top: true,
  field_names: {
    placeholder: { default: 'Choose an option...' },
    choices_style: { default: 'static', ...fixed },
    choices: {},
    dynamic_type: fixed,
    data_source: {},
    option_display_expression: {},
    default: {},
    mandatory: {},
    placeholder_color: { default: '#9C9C9C', in_style: true },
    computed_value: { optional: true, ...fixed },
    ...get_disabled_field_name(),
    ...get_auto_binding_field_names(),
  },
  defaults: {
    font_size: 14,
    background_style: 'bgcolor',
    bgcolor: '#E6E6E6',
    ...border_defaults({ style: 'solid', width: 1, color: '#858585', roundness: 3 }),
    width: 250,
    height: 45,
    placeholder: 'Choose an option...',
    use_max_width: true,
    max_width: 150,
    placeholder_color: '#9C9C9C',
    padding_left: 5,
    padding_right: 15,
  },
  property_applications: [
    new Dimensions(),
    new Font(null, { left_alone: ['font_color'] }),
    new Background(),
    new Border(),
    new BoxShadow(),
    new ResponsiveElement(),
    new ToolTip(),
    new FontSpacing(null, { left_alone: ['line_height'] }),
    new PaddingFields(),
    new Opacity(),
  ],
  updated_default_sizing: { height: 48 },

  _get_raw_ktype: _get_raw_ktype_dropdown,
  _get_raw_choice_list: (instance) => _get_raw_choice_list_dropdown(instance, Dropdown),
  _choice_list_contains,
  _get_display_option,
  get_injected_ktype: (element) => element.get_static_property('dynamic_type'),
  get_injected_display: () => 'Current option',

  get_state_value: (element, state) =>
    state === 'value' ? _get_raw_ktype_dropdown(element) : undefined,
  get_starting_content(instance) {
    const value = starting_choice(instance);
    const is_number = _get_raw_ktype_dropdown(instance.element) === 'number';
    const choice =
      is_number && typeof value === 'string' ? or_throw().locale().parse_float(value) : value;
    return choice != null && _choice_list_contains(instance, choice) ? choice : null;
  },
  content_validated: has_value,
  register(instance) {
    const has_lost_choice = () => {
      if (!instance.state('has_been_changed')) return false;
      const choice = instance.state('value');
      return choice !== null && !_choice_list_contains(instance, choice);
    };
    const watcher = Watcher(has_lost_choice);
    watcher.on_condition(true, () => instance.message('reset_input'));
    instance.on_destroy(() => watcher.destroy());
  },
};

const starting_choice = bound_field_or((instance) => evaluate_property(instance, 'default'));

function _choice_list_contains(instance: ElementInstance, choice: AuthorValue): boolean {
  const type = ktypes.get(_get_raw_ktype_dropdown(instance.element));
  return _get_raw_choice_list_dropdown(instance, Dropdown).contains(choice, type);
}
