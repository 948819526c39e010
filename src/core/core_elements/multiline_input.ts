/*
 * Describes the text input with several lines as a record laid over `plain_input`, whose keys it
 * replaces where both have them. Its starting content goes through `bound_field_or` with a
 * function that evaluates `content`, or, when auto-binding is on, asks `describe_bound_field` for
 * a caption that names the bound field.
 */
import type { ElementInstance } from '@/core/element_instance';
import { after_padding, Padding, PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing, PlaceholderColor } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as ktypes from '@/lang/ktypes';
import { get_input_autobind_thing } from './shared/inputs/auto_binding';
import { additional_field_names_for_text_inputs, default_for_inputs } from './shared/inputs/fields';
import { bound_field_or, is_filled } from './shared/inputs/starting_content';
import { plain_input } from './shared/plain_element';

/**
 * In `defaults`, the vertical padding and the size stand after the shared input defaults and so
 * override them.
 */
export const MultiLineInput: ElementDefinition = {
  ...plain_input,
  display: 'Multiline Input',
  glyph_id: 'multiline_input',
  list_order: 2,
  supported_platforms: 'both',
  can_fit_height: true,
  only_send_to_client_in_runmode: true,
  field_names: {
    placeholder: { default: 'Type here...' },
    content: {},
    stretch_to_fit: { default: false, no_states: true },
    ...additional_field_names_for_text_inputs,
  },
  defaults: { ...default_for_inputs, padding_vertical: 4, width: 300, height: 100 },
  property_applications: [
    new Dimensions(),
    new Background(),
    new Border(),
    new BoxShadow(),
    new Font(),
    new FontSpacing(),
    new Padding(),
    new PaddingFields(after_padding),
    new PlaceholderColor(),
    new ResponsiveElement(),
    new Opacity(),
  ],
  properties_for_mobile: { min_width_css: '0px' },
  updated_default_sizing: { width: 226 },
  // Only the state 'value' gets a type here; other names give undefined.
  get_state_value: (_element, state) => (state === 'value' ? 'text' : undefined),
  get_starting_content: bound_field_or((instance) =>
    instance.get_static_property('auto_binding')
      ? describe_bound_field(instance)
      : evaluate_property(instance, 'content'),
  ),
  content_validated: is_filled,
};

/** In place of a text that only a running app has. */
function describe_bound_field(instance: ElementInstance): string {
  const { type } = get_input_autobind_thing(instance, true);
  const field = instance.get_static_property('bind_field');
  // Auto-binding may be switched on before a type or field is chosen, so a general caption stands
  // in.
  if (!type || !field) return "Parent Thing's field";
  const custom_type = ktypes.get(type).custom_type();
  // Only a custom type can name its field. With a type shown as 'Task' and a field shown as
  // 'Notes', the caption reads "Parent Task's Notes".
  if (!custom_type) return 'Cannot autobind on parent Thing';
  return `Parent ${custom_type.display()}'s ${custom_type.field(field).display()}`;
}
