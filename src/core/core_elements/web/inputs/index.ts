import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { checkbox } from './checkbox';
import { date_input } from './date_input';
import { input } from './input';
import { multiline_input } from './multiline_input';

/** What web pages add to the types of inputs, by their names. */
export const input_halves: Readonly<Record<string, Partial<ElementDefinition>>> = {
  Input: input,
  Checkbox: checkbox,
  MultiLineInput: multiline_input,
  DateInput: date_input,
};
