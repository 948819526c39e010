import { or_throw } from '@/lib';
import { in_latin_signs } from '@/u/shared/latin_signs';

/** As far as it is typed, in whichever notation: "1,234.5" and "1.234,5" alike. */
const number_so_far = /^-?\d*(?:([.,])\d{2,3}(?:\1\d{2,3})*)?[.,]?\d*$/;

/** What belongs to a number, of what somebody types or pastes: "about −1 200,50 €", "１２", "١٢". */
const signs_of_number = (text: string): string =>
  in_latin_signs(text)
    .replace('\u066b', () => or_throw().locale().decimal_separator)
    .replace(/[^\d.,-]/g, '');

/** Blanks in place of what only shows how a number is meant: its groups, and what stands beside it. */
function without_format(text: string, decimal_separator: string): string {
  const decimal = text.lastIndexOf(decimal_separator);
  const has_decimals = decimal > text.search(/\d/);
  return text.replace(/\D/g, (sign, at) => {
    const belongs = at === 0 ? sign === '-' : has_decimals && at === decimal;
    return belongs ? sign : ' ';
  });
}

const tight = (text: string): string => text.replaceAll(' ', '');

const steps = new Map([
  ['historyUndo', 'undo'],
  ['historyRedo', 'redo'],
]);

/** As if its user had typed it: he can undo it, and whoever listens hears of it. */
function replace_text(field: HTMLInputElement, text: string): void {
  field.select();
  if (document.execCommand(text ? 'insertText' : 'delete', false, text)) return;
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

/**
 * Lets nothing but a number into the field, which its user writes as he likes. Gives what shows a
 * formatted one there: its format goes as soon as somebody edits it, so that it can't be in his way.
 */
export function make_numeric(
  field: HTMLInputElement,
  decimal_separator: string,
): (text: string) => void {
  let formatted = '';
  /** What stood in the field before the edit, as long as that was. */
  let edited = '';
  /** The formatted number without what was deleted: only undoing passes there again. */
  let between = '';
  let is_writing = false;
  const write = (before: string, after: string) => {
    is_writing = true;
    replace_text(field, before + after);
    is_writing = false;
    field.setSelectionRange(before.length, before.length);
  };

  field.addEventListener('beforeinput', (event) => {
    if (is_writing) return;
    const { data } = event;
    const { value } = field;
    const is_formatted = value === formatted || signs_of_number(value) !== value;
    edited = is_formatted ? without_format(value, decimal_separator) : value;
    // Nobody can stop a keyboard that puts a text together: what it makes is read when it is done.
    if (!data || !event.cancelable) return;
    const before = tight(edited.slice(0, field.selectionStart ?? value.length));
    const after = tight(edited.slice(field.selectionEnd ?? value.length));
    const taken = signs_of_number(data);
    const is_number = number_so_far.test(before + taken + after);
    if (is_number && taken === data && edited === value) return;
    event.preventDefault();
    if (!is_number || !taken) return;
    write(before + taken, after);
  });
  field.addEventListener('input', (event) => {
    const { inputType } = event as InputEvent;
    const again = steps.get(inputType);
    if (again && between && field.value === between) document.execCommand(again);
    if (is_writing || !inputType?.startsWith('delete') || tight(edited) === edited) return;
    between = field.value;
    const caret = field.selectionStart ?? field.value.length;
    const rest = field.value.length - caret;
    write(tight(edited.slice(0, caret)), tight(edited.slice(edited.length - rest)));
  });
  return (text) => {
    formatted = text;
    field.value = text;
  };
}
