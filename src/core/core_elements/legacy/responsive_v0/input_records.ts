import { checkbox } from './checkbox';
import type { LegacyElementModification } from './element_modifications';
import { multiline_input } from './multiline_input';

/** Those inputs that are drawn otherwise on pages of the older layout, by their names. */
export const input_records: Readonly<Record<string, LegacyElementModification>> = {
  Checkbox: checkbox,
  MultiLineInput: multiline_input,
};
