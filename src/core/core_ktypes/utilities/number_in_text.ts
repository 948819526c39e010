import { or_throw } from '@/lib';
import { remove_invalid_from_num } from '@/u/shared/k_string';
import { in_latin_signs } from '@/u/shared/latin_signs';

/** The number that a text holds beside other things: "$1,234.50", "Rs. 500", "€ -5,00". */
export function number_in_text(text: string): number | null {
  const lib = or_throw();
  const locale = lib.browser_locale() ?? lib.locale();
  const typed = beginning_with_number(text).replace('\u066b', '.');
  const number = locale.parse_float(remove_invalid_from_num(typed));
  return Number.isFinite(number) ? number : null;
}

/** The text from its number on, with the number's sign. */
export function beginning_with_number(text: string): string {
  // Spaces that don't break a line stand between groups of digits, as the Arabic "\u066c" does.
  const latin = in_latin_signs(text.replace(/[\u00a0\u2009\u202f\u066c]/g, '')).trim();
  const start = latin.search(/\d/);
  const before = latin.slice(0, Math.max(start, 0));
  // Behind a word, as in "Rs.500" and "INV-5", they are no decimal point and no minus.
  const behind_word = before.toLowerCase() !== before.toUpperCase();
  const is_negative = before.startsWith('-') || (!behind_word && before.includes('-'));
  const point = behind_word ? '' : (/[.,]$/.exec(before)?.[0] ?? '');
  return (is_negative ? '-' : '') + point + latin.slice(before.length);
}
