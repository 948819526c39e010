// biome-ignore-all lint/suspicious/noTemplateCurlyInString: one text looks like code on purpose.
import { expect, test, vi } from 'vitest';
import * as logger from '@/logger';
import { has_bbcode } from '@/u/client/dom';
import * as k_string from './k_string';

/**
 * Taken from the exports themselves, so a case that names an operation the module does not have is
 * a type error. Results and arguments are unknown to the compiler and count only when the case
 * runs.
 */
type Operation = keyof typeof k_string;
/** Operation, result, arguments. */
type Case = [Operation, unknown, ...unknown[]];

/**
 * A row with fewer arguments leaves the defaults in force, and an undefined that is written out is
 * passed on. In "a.b/c" the dot is first and the slash sixth among the illegal characters, hence
 * "&1" and "&6". Of "ééé" with a limit of 5, the third letter brings the count to 6 bytes, so one
 * letter of 2 bytes and the 3 dots stay. The hash of "abc" goes 97, 97 * 31 + 98 = 3105, 3105 * 31
 * + 99 = 96354; "polygenelubricants" lands on the lowest signed 32-bit number.
 */
const cases: Case[] = [
  ['encode_key', 'R&D', 'R&D'],
  ['encode_key', 'a&1b', 'a.b'],
  ['encode_key', 'a&&b&6c', 'a&b/c'],
  ['decode_key', '&', '&&'],
  ['firebase_remove_illegal', 'a_b_c', 'a.b/c'],
  ['id_safe', 'a__b__', 'a.b]'],
  ['create_compound_key', 'a%2Fb/%C3%A9', ['a/b', 'é']],
  ['create_css_class_from_label', 'don_t_stop_', "Don't stop..."],
  ['custom_type_name', 'user', 'user'],
  ['custom_type_name', 'custom.order', 'order'],

  ['is_email', true, 'Ann.Lee@Example.COM'],
  ['is_email', true, '"ann lee"@[127.0.0.1]'],
  ['is_email', false, 'ann@example.c'],
  ['is_email', false, 'ann..lee@example.com'],
  ['is_email', false, 'ann@example.com,bob@example.com'],
  ['is_url', true, 'https://user:pw@example.com:80/a?b'],
  ['is_url', true, '//example.com/a'],
  ['is_url', false, '//example.com/a', ['http:', 'https:']],
  ['is_url', true, '//example.com/a', ['//']],
  ['is_url', false, 'javascript://example.com/%0aalert(1)', ['http:', 'https:']],
  ['is_url', false, 'example.com'],
  ['is_url', false, 'https:///path//more'],
  ['is_url', false, 'mailto:ann@example.com'],
  ['is_url_safe', false, 'Abc'],
  ['starts_with', false, 'undefined', undefined],
  ['ends_with', true, 'abc', ''],
  ['starts_with_number', true, 7],
  ['starts_with_vowel', true, 'Élan'.normalize('NFD')],
  ['text_contains', 2, 'ABCD', 'cd'],
  ['text_contains', -1, null, 'a'],
  ['text_contains', 0, 'a'],

  ['FirstLetterCapitalize', 'Élan vital', 'élan vital'],
  ['FirstLetterCapitalize', null, null],
  ['toTitleCase', 'HELLO Big\nWorld', 'hELLO big\nworld'],
  ['toTitleCase', 'A  b', 'a  b'],
  ['toTitleCase', '[b]Hello [i]World', '[b]hello [i]world', true],
  ['toTitleCase', 'A [b]\nC [d [e]F [g] [h', 'a [b]\nc [d [e]f [g] [h', true],
  ['truncate_text', 'hell…', 'hello world', 5],
  ['truncate_text', 'hello', 'hello world', 8, true],
  ['truncate_text', '', 'hello world', 5, true],
  ['truncate_text', 'hello', 'hello', 5],
  ['truncate_without_cutting_unicode_chars', 'éé', 'éé', 4],
  ['truncate_without_cutting_unicode_chars', 'é...', 'ééé', 5],
  ['truncate_without_cutting_unicode_chars', '...', '😀😀', 6],
  ['replace_all', 'a$&c$&', 'abcb', 'b', '$&'],
  ['string_replace_range', 'aXd', 'abcd', 1, 3, 'X'],
  ['replace_spaces_with_hyphens', 'my-new--page2', 'My new  page2!'],
  ['remove_control_characters', 'ab', 'a\u0000\n\u007fb'],
  ['remove_invalid_from_num', '-1 234,5', '-1 234,5 €-'.replace(' €', '€')],
  ['fixedEncodeURIComponent', 'a%2ab%21%20%C3%A9', 'a*b! é'],
  ['fixedEncodeURIComponent', 'a%EF%BF%BD', 'a😀'.slice(0, 2)],
  ['increment_filename', 'report (10).pdf', 'report (9).pdf'],
  ['increment_filename', 'archive.tar (1).gz', 'archive.tar.gz'],
  ['increment_filename', 'photo (1)', 'photo'],
  ['hash_code', 0, ''],
  ['hash_code', 96354, 'abc'],
  ['hash_code', -(2 ** 31), 'polygenelubricants'],

  ['to_num', 12, '12px'],
  ['to_num', 350, '3.5e2x'],
  ['to_num', 42, ' 42 '],
  ['to_num', 0, '0x10'],
  ['to_num', null, 'Infinity'],
  ['to_num', null, ''],
  ['to_num', null, undefined],
  ['to_num', true, true],
  ['to_num', null, [1, 2]],
  ['add_thousand_sep', '1,234,567', 1234567],
  ['add_thousand_sep', '-1.000', -1000, '.'],
  ['add_thousand_sep', '999', 999],
  ['add_thousand_sep_locale', '1.234,568', '1234.5678', 'de-DE'],
  ['add_thousand_sep_locale', '', '12px', 'de-DE'],
  ['compact_number', '1.2K', 1234],
  ['compact_memory', '1.5GB', 1.5],
  ['compact_memory', '250MB', 0.25],
  ['compact_hours', '1 hour', 1],
  ['compact_hours', '1.5 days', 36],
  ['format_bytes', '0 Bytes', 0],
  ['format_bytes', '1023 Bytes', 1023, 2],
  ['format_bytes', '1.5 KB', 1536, 1],
  ['format_bytes', '1 MB', 1048576, 2],
  ['format_bytes', '1024 YB', 1024 ** 9],

  ['get_columns_header', ['Name', 'Age\r'], '\nName,Age\r\nAnn,3'],
  ['get_columns_header', ['Name', 'Age'], '"Name";"Age"', ';', true],
  ['get_columns_header', undefined, ' \n '],
];

/**
 * Parameters of type never let functions of quite different signatures share one map, at the price
 * of the cast where they are called.
 */
const operations = new Map<string, (...args: never[]) => unknown>(Object.entries(k_string));

// Each row is spread over the parameters, and what follows the result is gathered in args. The
// title has room for the first argument only, so cases that differ in a later one can share a
// title.
test.each(cases)('%s gives %j for %j', (operation, result, ...args) => {
  // Equality goes by content, since get_columns_header returns a new array on each call.
  expect(operations.get(operation)?.(...(args as never[]))).toEqual(result);
});

test('an encoded key holds nothing illegal and comes back whole, with its own "&" too', () => {
  // The "&1" and "&&6" in the text look like escapes already. Encoding doubles each "&" before it
  // adds its own, which gives "R&&1&1&2&3&4x&5&6&&&&6"; decoding reads pairs from the left, so
  // "&&1" becomes "&1" and not "&" with a dot.
  const text = 'R&1.$#[x]/&&6';
  expect(k_string.firebase_illegal(k_string.encode_key(text))).toBe(false);
  expect(k_string.decode_key(k_string.encode_key(text))).toBe(text);
});

test('an escaped text stays a text inside quotes of every kind', () => {
  // Holds the three quotes, a backslash, a placeholder and four line breaks, each of which could
  // end or change a literal.
  const text = 'a"b\'c`d\\ ${1 + 1}\r\n\u2028\u2029';
  const escaped = k_string.escape_js_string(text);
  for (const quote of ['"', "'", '`']) {
    // Running the literal shows what the engine makes of it. With its "$" unescaped, the
    // placeholder would turn into 2 between backquotes, and a bare line feed would be a syntax
    // error between the other two quotes.
    expect(new Function(`return ${quote}${escaped}${quote}`)()).toBe(text);
  }
});

test('an id that is missing is refused', () => {
  // A text given to toThrow need only occur in the message, so the details passed along with the
  // error are not compared.
  expect(() => k_string.id_safe('')).toThrow('bad id: falsy value ');
});

test('a list is no text to search: the answer is no, and the log says so', () => {
  // Must be in place before the call; the empty implementation also keeps the expected entry out
  // of the real log.
  const info = vi.spyOn(logger, 'info').mockImplementation(() => {});
  // The array has an indexOf of its own that would find "a", yet it serves only to choose the log
  // entry and never gives the answer.
  expect(k_string.string_contains(['a'], 'a')).toBe(false);
  expect(info).toHaveBeenCalledWith(expect.any(String), { str: ['a'] });
});

test('texts full of open brackets take no longer than others', () => {
  // Every bracket follows a space and so starts a word, and none is closed. Searching for the end
  // anew from each of the 500,000 would read some 250 billion characters; toTitleCase remembers
  // that the first search ran to the end of the text.
  const text = ' ['.repeat(500_000);
  expect(k_string.toTitleCase(text, true)).toBe(text);
  expect(has_bbcode('[b '.repeat(500_000))).toBe(false);
});

test('markup is known by its closed tags', () => {
  // Refused are tags without an end, a closed one with a longer name such as "[bold]", and a "]"
  // that stands before its "[". Attributes after "=" or a space do no harm, nor do capitals.
  const texts = ['[b]x', 'a [/URL]', '[url=x]', '[size 5', 'a [b c] d', '[bold]', '[b', '] [b '];
  expect(texts.filter(has_bbcode)).toEqual(['[b]x', 'a [/URL]', '[url=x]', 'a [b c] d']);
});

test('a phone has a document, but no page that could offer a file', () => {
  vi.stubGlobal('isNativeRuntime', true);
  // Defined but empty, so a check for a missing document alone would let the call go on to
  // createElement, which is not there.
  vi.stubGlobal('document', {});
  // There is nothing to compare: the test passes when the call returns without an exception.
  k_string.csv_to_downloadable_file('people', 'Name');
  vi.unstubAllGlobals();
});
