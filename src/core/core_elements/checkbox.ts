/*
 * Defines the checkbox for web and mobile, an input whose value is a yes or no. Its starting
 * content comes through a bound field or from the `contents` property, which either fixes the
 * answer or leaves it to the `dynamic` expression. Under a mobile root it also gains a generated
 * state for the checked icon and a message that reads its label; on the web neither is added.
 */
import type { ElementInstance } from '@/core/element_instance';
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontShadow, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { get_default_icon } from './shared/icons';
import { get_auto_binding_field_names, get_disabled_field_name } from './shared/inputs/fields';
import { bound_field_or, is_filled } from './shared/inputs/starting_content';
import { state_while } from './shared/new_states';
import { plain_input, press_events } from './shared/plain_element';
import { state_message } from './shared/state_message';

/**
 * Spread into the fields that belong to a style; the label, the contents and the alignments do
 * without it.
 */
const in_style = { in_style: true };

/** What `contents` says of the box; any other word leaves it to `dynamic`. */
const contents = new Map([
  ['checked', true],
  ['unchecked', false],
]);

/**
 * In the starting content the `??` matters: 'unchecked' maps to false, which `||` would take for
 * no answer and pass on to `dynamic`. Only a word absent from the map gets that far.
 */
export const Checkbox: ElementDefinition = {
  ...plain_input,
  is_checkbox: true,
  glyph_id: 'checkbox',
  list_order: 3,
  supported_platforms: 'both',
  add_an_invisible_div_on_the_top: true,
  can_fit_width: true,
  can_fit_height: true,
  events: press_events,
  field_names: {
    input_type: { default: 'icon_label', no_states: true, only_edit_mode: true, ...in_style },
    label: { default: '...edit me...', optional: true },
    icon: { default: 'fa fa-square-o', ...in_style },
    icon_size: { default: 24, ...in_style },
    icon_color: { default: '#525252', ...in_style },
    icon_placement: { default: 'left', ...in_style },
    contents: { default: 'unchecked' },
    checkbox_gap: { default: 4, ...in_style },
    checkbox_horiz_alignment: { default: 'flex-start' },
    checkbox_vert_alignment: { default: 'center' },
    dynamic: {},
    mandatory: {},
    ...get_disabled_field_name(),
    ...get_auto_binding_field_names(),
  },
  defaults: { width: 180, height: 20, min_width: 50 },
  property_applications: [
    new Dimensions(),
    new Font(),
    new FontShadow(),
    new FontSpacing(),
    new BoxShadow('input'),
    new ResponsiveElement(),
    new PaddingFields(),
    new Opacity(),
    new Border(),
  ],
  properties_for_new: {
    // A getter, so the unchecked icon is looked up when a new checkbox needs it.
    get icon() {
      return get_default_icon('unchecked');
    },
  },
  properties_for_name: [],
  updated_default_sizing: { height: 36 },
  // On mobile the unchecked icon is the ordinary one, and this state swaps in the checked icon
  // while get_data holds. Elsewhere the result is plain false, so no state is generated.
  generate_element_states: (element: GenericElement) =>
    element.root_is_mobile() && state_while('get_data', { icon: get_default_icon('checked') }),

  // The value is the one state whose type is known here; other names give undefined.
  get_state_value: (_element, state) => (state === 'value' ? 'sys.bool' : undefined),
  get_starting_content: bound_field_or(
    (instance): AuthorValue =>
      contents.get(evaluate_property(instance, 'contents')) ??
      evaluate_property(instance, 'dynamic'),
  ),
  content_validated: is_filled,
  add_specific_messages(messages, element) {
    if (!element.root_is_mobile()) return;
    // The label is evaluated when the message is read, so a label made from an expression gives
    // its current text.
    messages.get_checkbox_label = state_message("'s label", 'text', (instance?: ElementInstance) =>
      evaluate_property(instance, 'label'),
    );
  },
};
