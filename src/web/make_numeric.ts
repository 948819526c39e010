import { or_throw } from '@/lib';

/** Lets nothing but a number into the field. Of what is pasted it takes what belongs to one. */
export function make_numeric(field: HTMLInputElement, is_integer = false): void {
  const separator = is_integer ? '' : or_throw().locale().decimal_separator;
  const foreign = new RegExp(`[^\\d${separator && `\\${separator}`}-]`, 'g');
  const number = new RegExp(`^-?\\d*${separator && `(\\${separator}\\d*)?`}$`);
  field.addEventListener('beforeinput', (event) => {
    const { data } = event;
    if (!data) return;
    const { value } = field;
    const start = field.selectionStart ?? value.length;
    const end = field.selectionEnd ?? value.length;
    const taken = data.replace(foreign, '');
    const is_number = number.test(value.slice(0, start) + taken + value.slice(end));
    if (is_number && taken === data) return;
    event.preventDefault();
    if (!is_number || !taken) return;
    field.setRangeText(taken, start, end, 'end');
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
}
