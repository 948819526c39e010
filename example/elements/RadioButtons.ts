/*
 * Puts three sets of radio buttons on a page with the same three choices, parted by newlines. The
 * default must equal one of them.
 */
import { page } from './view.ts';

const choices = { choices: 'tea\ncoffee\nwater', fit_height: true, font_size: 16 };

export const RadioButtons_page = page('RadioButtons', {
  plain: { type: 'RadioButtons', properties: { ...choices, default: 'tea' } },
  in_columns: { type: 'RadioButtons', properties: { ...choices, columns: 3, color: 'danger' } },
  no_drink: { type: 'RadioButtons', properties: { ...choices, disabled: true } },
});
