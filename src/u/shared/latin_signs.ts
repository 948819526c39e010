/** Writes the digits, spaces, signs and apostrophes of all regions as a Latin keyboard does. */
export function in_latin_signs(text: string): string {
  if (!others.test(text)) return text;
  return text
    .replace(other_digits, latin_digit)
    .replace(wide_signs, narrow)
    .replace(/[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '')
    .replace(/[\u00a0\u2009\u202f]/g, ' ')
    .replace(/\u2019/g, "'")
    .replace(/\u2212/g, '-')
    .replace(/\u221e/g, 'Infinity');
}

const others = /[\u0080-\uffff]/;

/** Of scripts whose keyboards have digits of their own: Arabic, Persian, Hindi, Bengali, Japanese. */
const zeros = [0x0660, 0x06f0, 0x0966, 0x09e6, 0xff10];
const other_digits = /[\u0660-\u0669\u06f0-\u06f9\u0966-\u096f\u09e6-\u09ef\uff10-\uff19]/g;

function latin_digit(digit: string): string {
  const values = zeros.map((zero) => digit.charCodeAt(0) - zero);
  return String(values.find((value) => value >= 0 && value < 10));
}

/** + , - . and / as Japanese keyboards write them. */
const wide_signs = /[\uff0b-\uff0f]/g;
const narrow = (sign: string): string => String.fromCharCode(sign.charCodeAt(0) - 0xfee0);
