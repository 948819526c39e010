import type { OfTypes } from '@/core/core_elements';
import { checkbox } from './checkbox';
import type { LegacyElementModification } from './element_modifications';
import { multiline_input } from './multiline_input';
import { picture_input } from './picture_input';
import { radio_buttons } from './radio_buttons';
import { slider_input } from './slider_input';

/** Those inputs that are drawn otherwise on pages of the older layout, by their names. */
export const input_records: OfTypes<LegacyElementModification> = {
  Checkbox: checkbox,
  MultiLineInput: multiline_input,
  PictureInput: picture_input,
  RadioButtons: radio_buttons,
  SliderInput: slider_input,
};
