import type { OfTypes } from '@/core/core_elements';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { autocomplete_dropdown } from './autocomplete_dropdown';
import { checkbox } from './checkbox';
import { date_input } from './date_input';
import { dropdown } from './dropdown';
import { file_input } from './file_input';
import { input } from './input';
import { multiline_input } from './multiline_input';
import { picture_input } from './picture_input';
import { radio_buttons } from './radio_buttons';
import { slider_input } from './slider_input';

/** What web pages add to the types of inputs, by their names. */
export const input_halves: OfTypes<WebHalf> = {
  Input: input,
  Checkbox: checkbox,
  MultiLineInput: multiline_input,
  DateInput: date_input,
  Dropdown: dropdown,
  RadioButtons: radio_buttons,
  SliderInput: slider_input,
  FileInput: file_input,
  AutocompleteDropdown: autocomplete_dropdown,
  PictureInput: picture_input,
};
