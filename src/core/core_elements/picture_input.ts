/*
 * Describes the picture uploader as a record over `plain_input`, sharing its uploader fields and
 * starting content with the file input. Its look is split between the outer element and the inner
 * button, and its content passes validation through `is_filled`.
 */
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { starting_file, uploader_field_names } from './file_input';
import { border_defaults } from './shared/inputs/fields';
import { is_filled } from './shared/inputs/starting_content';
import { file_inputs_additional_messages } from './shared/pictureinputs';
import { plain_input } from './shared/plain_element';

const fixed = { no_states: true };
/**
 * Font, background and font spacing are given this selector, while border, shadow and dimensions
 * get none. Markup that loses this class would lose those three styles.
 */
const button = '.button_for_file_uploader';

/**
 * `font_size` to `bgcolor` stand before the spread border defaults, while padding, alignment and
 * size follow and so win over a shared key.
 */
export const PictureInput: ElementDefinition = {
  ...plain_input,
  need_to_wait_before_checking_validity: true,
  display: 'Picture Uploader',
  glyph_id: 'picture_uploader',
  list_order: 9,
  supported_platforms: 'web',
  field_names: {
    placeholder: { default: 'Click to upload an image' },
    ...uploader_field_names,
    keep_proportion_resize: fixed,
    limit_image_width: fixed,
  },
  defaults: {
    font_size: 14,
    bold: true,
    background_style: 'bgcolor',
    bgcolor: '#EBEBEB',
    ...border_defaults({ style: 'solid', width: 1, color: '#A6A6A6', roundness: 0 }),
    padding_horizontal: 0,
    padding_vertical: 0,
    font_alignment: 'center',
    width: 130,
    height: 140,
  },
  property_applications: [
    new Font(button),
    new Dimensions(),
    new Border(),
    new Background(button),
    new BoxShadow(),
    new ResponsiveElement(),
    new FontSpacing(button, { left_alone: ['line_height'] }),
    new PaddingFields({ selector: 'button,img' }),
    new Opacity(),
  ],
  updated_default_sizing: { width: 150, height: 150 },

  get_states: () => ['loading', 'file_size'],
  // The value is typed as an image; 'loading' and 'file_size' get no type from this method.
  get_state_value: (_element, state) => (state === 'value' ? 'image' : undefined),
  get_starting_content: starting_file,
  content_validated: is_filled,
  // Adds to the record passed in and returns nothing; an upload message replaces one of the same
  // name already there.
  add_specific_messages(messages) {
    Object.assign(messages, file_inputs_additional_messages());
  },
};
