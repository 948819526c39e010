/*
 * Defines the file uploader element for web pages and exports two parts of it, the field names for
 * where a file comes from and goes to, and the reader of the starting file. The starting file is
 * taken from src by way of bound_field_or. While running, the element has states for loading, file
 * size and upload percentage, and the last of these is also offered as a message.
 */
import {
  after_text_padding,
  PaddingFields,
  PaddingText,
} from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import {
  default_for_inputs,
  get_auto_binding_field_names,
  get_disabled_field_name,
  get_max_file_size_field_name,
} from './shared/inputs/fields';
import { bound_field_or, is_filled } from './shared/inputs/starting_content';
import { file_inputs_additional_messages, state_message } from './shared/pictureinputs';
import { plain_input } from './shared/plain_element';

/**
 * Used directly as the entry of private, and spread where a default stands beside it.
 */
const fixed = { no_states: true };

/** Where a file comes from, and where it goes. */
export const uploader_field_names = {
  src: {},
  mandatory: {},
  private: fixed,
  attach_to: {},
  service: { default: 'kestro', ...fixed },
  destination: {},
  ...get_disabled_field_name(),
  ...get_auto_binding_field_names(),
};

export const starting_file = bound_field_or((instance) => evaluate_property(instance, 'src'));

/**
 * One selector for the font, spacing and both padding applications, so that they style the same
 * node; it must match the class on the node that shows the text.
 */
const shown_name = '.file-input-text';

export const FileInput: ElementDefinition = {
  ...plain_input,
  is_file_uploader: true,
  need_to_wait_before_checking_validity: true,
  display: 'File Uploader',
  glyph_id: 'file_uploader',
  list_order: 10,
  supported_platforms: 'web',
  field_names: {
    placeholder: { default: 'Click to upload a file' },
    ...uploader_field_names,
    ...get_max_file_size_field_name(),
  },
  defaults: {
    ...default_for_inputs,
    font_alignment: 'center',
    padding_horizontal: 0,
    padding_vertical: 15,
    width: 200,
    height: 45,
    use_max_width: true,
    max_width: 150,
  },
  property_applications: [
    new Dimensions(),
    new Background(),
    new Border(),
    new BoxShadow(),
    new Font(shown_name),
    new FontSpacing(shown_name),
    new PaddingText(shown_name),
    new PaddingFields({ selector: shown_name, ...after_text_padding }),
    new ResponsiveElement(),
    new Opacity(),
  ],
  updated_default_sizing: { height: 48 },

  // The name upload_percent is repeated in add_specific_messages and has to stay the same in both
  // places.
  get_states: () => ['loading', 'file_size', 'upload_percent'],
  get_state_value: (_element, state) => (state === 'value' ? 'file' : undefined),
  get_starting_content: starting_file,
  content_validated: is_filled,
  // Adds to the record it is given and returns nothing.
  add_specific_messages(messages) {
    Object.assign(messages, file_inputs_additional_messages());
    // Set after the shared messages, so it would replace one of the same name; likewise section
    // follows the spread and wins over any section in there.
    messages.get_upload_percent = {
      ...state_message("'s upload percentage", 'number', 'upload_percent'),
      section: 'States',
    };
  },
};
