/*
 * Describes radio buttons as a record built on `plain_input` and `choice_input`, where the second
 * wins over the first and the keys written here win over both. The disabled and auto-binding
 * fields come from helpers and are spread last into the field names, so they would replace a field
 * of the same name above.
 */
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { choice_input } from './shared/choice_input';
import { get_auto_binding_field_names, get_disabled_field_name } from './shared/inputs/fields';
import { plain_input } from './shared/plain_element';

/**
 * `dynamic_type` uses this object itself, while fields with a default copy it.
 */
const fixed = { no_states: true };

/**
 * Out of the box the choices are static, in one column; `min_column_width_px` of 100 is there
 * beside `use_dynamic_columns`, which starts off. Font spacing leaves `line_height` alone.
 */
export const RadioButtons: ElementDefinition = {
  ...plain_input,
  ...choice_input,
  no_is_focused: true,
  display: 'Radio Buttons',
  glyph_id: 'radio_buttons',
  list_order: 6,
  supported_platforms: 'web',
  add_an_invisible_div_on_the_top: true,
  can_fit_width: true,
  can_fit_height: true,
  field_names: {
    choices_style: { default: 'static', ...fixed },
    choices: { default: 'Choice 1', ...fixed },
    dynamic_type: fixed,
    data_source: {},
    option_display_expression: {},
    default: {},
    mandatory: {},
    columns: { default: 1, ...fixed },
    use_dynamic_columns: { default: false, ...fixed },
    min_column_width_px: { default: 100, ...fixed },
    color: { default: 'black', in_style: true },
    computed_value: { optional: true, ...fixed },
    ...get_disabled_field_name(),
    ...get_auto_binding_field_names(),
  },
  defaults: { width: 200, height: 75 },
  property_applications: [
    new Dimensions(),
    new Font(),
    new Background(),
    new ResponsiveElement(),
    new FontSpacing(null, { left_alone: ['line_height'] }),
    new Opacity(),
  ],
};
