import { encode_uri_component } from '@/u/shared/uri';

/** The native styles call this on the animation thread: it may use nothing but its argument. */
export function FirstLetterCapitalize<T>(value: T): T | string {
  'worklet';
  if (typeof value !== 'string' || value === '') return value;
  return value.charAt(0).toUpperCase() + value.slice(1);
}

/**
 * Capitalises the first character and each one after a white space, save the second of two white
 * spaces. With the flag, a bracketed tag in front of the character is passed over.
 */
export function toTitleCase<T>(value: T, skip_tags = false): T | string {
  if (typeof value !== 'string') return value;
  const starts = /(?:^|\s)(?=.)/g;
  const after_tag = skip_tags ? tag_skipper(value) : (at: number) => at;
  let text = '';
  let end = 0;
  for (let start = starts.exec(value); start; start = starts.exec(value)) {
    const at = after_tag(start.index + start[0].length);
    text += value.slice(end, at) + value.charAt(at).toUpperCase();
    end = at + 1;
    starts.lastIndex = end;
  }
  return text + value.slice(end);
}

/**
 * Gives where the character behind a tag stands, if that is on the same line. Asked from left to
 * right, it looks only once for the end of many open brackets.
 */
function tag_skipper(text: string): (at: number) => number {
  const ends = /[\]\n\r\u2028\u2029]/g;
  let end = -1;
  return (at) => {
    if (text[at] !== '[') return at;
    if (end < at) {
      ends.lastIndex = at;
      end = ends.exec(text)?.index ?? text.length;
    }
    return /^\]./.test(text.slice(end, end + 2)) ? end + 1 : at;
  };
}

/**
 * Cuts a longer text to the length, its last character an ellipsis; or, with the flag, to the whole
 * words that fit.
 */
export function truncate_text<T>(value: T, length: number, at_word = false): T | string {
  if (typeof value !== 'string' || value.length <= length) return value;
  const start = value.slice(0, Math.max(0, length - 1));
  return at_word ? start.slice(0, Math.max(0, start.lastIndexOf(' '))) : `${start}…`;
}

/** Cuts a text to a number of UTF-8 bytes, the "..." at its end included. */
export function truncate_without_cutting_unicode_chars(text: string, limit: number): string {
  let bytes = 0;
  let kept = 0;
  for (const character of text) {
    bytes += utf8_length(character.codePointAt(0) ?? 0);
    if (bytes <= limit - 3) kept += character.length;
    if (bytes > limit) return text.slice(0, kept) + '...'.slice(0, Math.max(0, limit));
  }
  return text;
}

function utf8_length(code_point: number): number {
  if (code_point < 0x80) return 1;
  if (code_point < 0x800) return 2;
  return code_point < 0x10000 ? 3 : 4;
}

/** Nothing has ever been cut here; callers of old may still ask. */
export function eager_first_sentence_cut(_text: string, _length: number): void {}

export function replace_all(text: string, part: string, replacement = ''): string {
  return text.split(part).join(replacement);
}

export function string_replace_range(
  text: string,
  start: number,
  end: number,
  replacement: string,
): string {
  return text.slice(0, start) + replacement + text.slice(end);
}

export function replace_spaces_with_hyphens(text: string | null | undefined): string {
  return (text ?? '')
    .toLowerCase()
    .replace(/\s/g, '-')
    .replace(/[^a-z\d-]/g, '');
}

export function remove_control_characters(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed.
  return text.replace(/[\u0000-\u001f\u007f]/g, '');
}

/** Keeps what a typed number is made of, in any notation. */
export function remove_invalid_from_num(text: string): string {
  return (text.startsWith('-') ? '-' : '') + text.replace(/[^\d., ]/g, '');
}

const line_breaks: ReadonlyMap<string, string> = new Map([
  ['\n', '\\n'],
  ['\r', '\\r'],
  ['\u2028', '\\u2028'],
  ['\u2029', '\\u2029'],
]);

/** Makes the text safe inside quotes, apostrophes and backquotes of a code text. */
export function escape_js_string(text: string): string {
  return text.replace(
    /[\\"'`$\n\r\u2028\u2029]/g,
    (character) => line_breaks.get(character) ?? `\\${character}`,
  );
}

/** Leaves only letters, digits and "-", "_", ".", "~" unencoded. */
export function fixedEncodeURIComponent(text: string): string {
  return encode_uri_component(text).replace(
    /[!'()*]/g,
    (character) => `%${character.charCodeAt(0).toString(16)}`,
  );
}

/** Raises the number in parentheses, or begins with " (1)" in front of the extension. */
export function increment_filename(name: string): string {
  if (/\(\d+\)/.test(name)) {
    return name.replace(/\((\d+)\)/, (_, count) => `(${Number(count) + 1})`);
  }
  const dot = name.lastIndexOf('.');
  return dot < 0 ? `${name} (1)` : `${name.slice(0, dot)} (1)${name.slice(dot)}`;
}

export const cast_to_string = (value: unknown): string => (value == null ? '' : String(value));

export const charCode = (text: string): number => text.charCodeAt(0);

/** 32 bits, signed. A character outside the basic plane counts by its leading surrogate only. */
export function hash_code(text: string): number {
  let hash = 0;
  for (const character of text) hash = (hash * 31 + character.charCodeAt(0)) | 0;
  return hash;
}
