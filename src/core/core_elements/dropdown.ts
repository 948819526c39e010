/*
 * Defines the dropdown element for web pages by laying its own entries over two shared
 * definitions, plain_input and then choice_input. Where both carry an entry of the same name, that
 * of choice_input holds, and anything written here wins over either. The spread is shallow, so
 * field_names and defaults written here replace inherited ones whole.
 */
import { ToolTip } from '@/core/property_applications/behaviours';
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { choice_input } from './shared/choice_input';
import {
  border_defaults,
  get_auto_binding_field_names,
  get_disabled_field_name,
} from './shared/inputs/fields';
import { plain_input } from './shared/plain_element';

const fixed = { no_states: true };

/**
 * The placeholder text and its colour stand both among the field defaults and in defaults, so a
 * change to one needs the same change in the other. The font colour and the line height are named
 * as left_alone to the font applications, which leaves placeholder_color as a field of its own.
 */
export const Dropdown: ElementDefinition = {
  ...plain_input,
  ...choice_input,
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
};
