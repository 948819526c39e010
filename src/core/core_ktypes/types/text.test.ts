/*
 * Tests the text type mainly through one table: each row names an operator, a value, what is given
 * with it and the expected result. The tests after it cover what such a row can't express: types
 * that depend on the stored expression, errors shown to the owner, results left to the server, and
 * the exchange of values with plugin code. The window stub has to be hoisted, so that it exists
 * before the imported modules are evaluated.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import * as ktypes from '@/lang/ktypes';
import { install_test_lib, type OperatorCase, operate } from '../../../../test/data_types';

// Where a window exists, the code runs on a phone or in a page.
vi.hoisted(() => vi.stubGlobal('window', {}));
// Operators that return lists build them through the installed library's database instance, so it
// must be in place before the first row runs.
beforeAll(() => {
  install_test_lib();
});

/**
 * Makes the properties for `format_text`; `more` adds the few settings that a row varies.
 */
const format = (formatting_type: string, more = {}) => ({ formatting_type, ...more });
/**
 * The kind is fixed to email because extraction gives an empty text for another `text_type`, as
 * the row with "x" checks.
 */
const email = (component_to_extract: string) => ({ text_type: 'email', component_to_extract });

// The third column is the right-hand argument for operators that take one, and the record of
// properties for those with named fields. Lengths count UTF-16 units, so one emoji is 2, yet
// truncating "ab😀" to 3 gives "ab" and not half an emoji. The row with "$&" makes sure that a
// plain replacement is inserted literally, and the one with "constructor" that a name inherited
// from Object is not taken for a format.
test.each<OperatorCase>([
  ['contains', 'Hello', 'hell', false],
  ['contains', 'Hello', 'ell', true],
  ['contains', null, 'x', false],
  ['not_contains', null, 'x', true],
  ['is_empty', '', null, true],
  ['is_empty', undefined, null, true],
  ['is_not_empty', ' ', null, true],
  ['to_capitalized_words', 'hello world', null, 'Hello World'],
  ['to_capitalized_words', '[b]hello[/b] world', null, '[b]Hello[/b] World'],
  ['to_capitalized_words', 'hello  and', null, 'Hello  and'],
  ['to_capitalized_words', null, null, ''],
  ['to_uppercase', 'straße', null, 'STRASSE'],
  ['to_uppercase', 5, null, ''],
  ['format_text', '15551234567', format('us_phone'), '1 (555) 123-4567'],
  ['format_text', 5551234567, format('us_phone'), '(555) 123-4567'],
  ['format_text', '123456', format('us_phone'), '123456'],
  ['format_text', '123456789', format('us_ssn'), '123-45-6789'],
  ['format_text', 'a b', format('url_encode'), 'a%2Bb'],
  ['format_text', 'a b', format('url_encode', { replace_space: false }), 'a%20b'],
  ['format_text', 'a\ud83d', format('url_encode'), 'a%EF%BF%BD'],
  ['format_text', 'é', format('md5_hash'), '66ddcd97cfdeabb2f6fb8a999b4bc76f'],
  ['format_text', 'a', format('hmac', { hmac_key: 'k' }), 'HMAC Digest computation on the client'],
  ['format_text', 'a', format('constructor'), 'unrecognized format type: constructor'],
  ['format_text', null, format('md5_hash'), ''],
  ['trimmed', ' a \n', null, 'a'],
  ['length', '😀', null, 2],
  ['length', null, null, 0],
  ['extract_from_text', 'Ann@mail.example.co.uk', email('top domain'), 'co.uk'],
  ['extract_from_text', 'Ann@mail.example.co.uk', email('alias'), 'Ann'],
  ['extract_from_text', 'Ann@Example.com', email('domain'), 'Example.com'],
  ['extract_from_text', 'Ann', email('alias'), ''],
  ['extract_from_text', 'a@b.co', { text_type: 'x', component_to_extract: 'alias' }, ''],
  ['convert_to_number', '$1,234.50', null, 1234.5],
  ['convert_to_number', '-5 apples', null, -5],
  ['convert_to_number', 'abc', null, null],
  ['convert_to_number', 'Rs.500', null, 500],
  ['convert_to_number', 'INV-5', null, 5],
  ['convert_to_number', '€ \u22121\u202f234,50', null, -1234.5],
  ['convert_to_number', '١٬٢٣٤٫٥ ر.س', null, 1234.5],
  ['split_by', 'a,b,', { separator: ',' }, ['a', 'b', '']],
  ['split_by', 'a\nb', null, ['a', 'b']],
  ['split_by', null, null, []],
  ['find_replace', 'abc a.c', { find: 'a.c', replace: '$&' }, 'abc $&'],
  ['find_replace', 'abc a.c', { find: 'a(.)c', replace: '[$1]', use_regex: true }, '[b] [.]'],
  ['find_replace', 'abc', { find: '' }, 'abc'],
  ['extract_regex', 'a1b22c333', { regex: '\\d+' }, ['1', '22', '333']],
  ['extract_regex', 'abc', { regex: '\\d' }, []],
  ['append', 'a', null, 'a'],
  ['defaulting_to', '', 'b', 'b'],
  ['defaulting_to', '', undefined, ''],
  ['truncated', 'abcdef', -2, 'abcd'],
  ['truncated', 'abcdef', 0, 'abcdef'],
  ['truncated', 'abcdef', 2.9, 'ab'],
  ['truncated', 'ab😀', 3, 'ab'],
  ['truncated_right', '😀ab', 3, 'ab'],
  ['truncated_right', 'abcdef', 2, 'ef'],
  ['truncated_right', 'abcdef', 10, 'abcdef'],
  ['truncated_right', 'abcdef', -1, ''],
  ['format_json_encode', 'say "a"', null, '"say \\"a\\""'],
  ['format_json_encode', null, null, '""'],
  ['is_contained_by_list', 'a', ['b', 'a'], true],
  ['is_not_contained_by_list', 'a', ['b'], true],
])('%s of %j with %j', (operator, value, given, result) => {
  // Lists are compared by content, so rows can state them as plain arrays.
  expect(operate('text', operator, value, given)).toEqual(result);
});

test('a text is used as the type that its author names', () => {
  const message = ktypes.get('text').get_message('use_text_as');
  // Mimics the stored form of the expression, with its properties under the short key "%p", which
  // is where the operator looks up the type.
  const raw = (data_type?: string) => ({ '%p': { data_type } });
  expect(message.ret_ktype_id(raw('file'))).toBe('file');
  // The chosen type's own cast does the work, so the number type reads 12.5 out of "12.5 kg".
  expect(message.evaluate('12.5 kg', null, {}, raw('number'))).toBe(12.5);
  // Without a stored type the operator falls back to text and the value stays as it is.
  expect(message.evaluate('kg', null, {}, raw())).toBe('kg');
});

test('the owner is told what is wrong with a pattern', () => {
  // Both operators take a pattern, and an unclosed group must give the same error from each.
  for (const [operator, properties] of [
    ['extract_regex', { regex: '(' }],
    ['find_replace', { find: '(', use_regex: true }],
  ] as const) {
    // The call is wrapped in a function so that `toThrow` can catch the error. The display is
    // matched by its prefix and the word "group", which leaves room for the engine's own wording.
    expect(() => operate('text', operator, 'a', properties)).toThrow(
      expect.objectContaining({
        message: 'Bad regex format',
        args: { display: expect.stringMatching(/^Bad Regex format: .*group/) },
      }),
    );
  }
});

test('what only the server can compute is not recorded for it', () => {
  // The last name is the counterpart: trimming can be done anywhere, so its answer must be false.
  const answers = ['text.format_text', 'file.saved_s3', 'image.to_base64', 'text.trimmed'].map(
    (name) => {
      // The defaults satisfy the type checker, as a split may yield fewer parts than are taken
      // from it.
      const [type = '', operator = ''] = name.split('.');
      return ktypes.get(type).get_message(operator).no_frozen_state({ prev: 'x' });
    },
  );
  expect(answers).toEqual([true, true, true, false]);
});

test('plain values of plugin code', () => {
  const text = ktypes.get('text');
  // Null comes in as an empty text, and an empty text goes out as null.
  expect([text.JS_to_kestro(null), text.JS_to_kestro('a'), text.get_JS_object('')]).toEqual([
    '',
    'a',
    null,
  ]);
  // An object is refused rather than turned into a text, and the message quotes the data so that
  // the plugin's author can find it.
  expect(() => text.JS_to_kestro({ a: 1 })).toThrow(
    'Expected a string, but got a object (original data: {"a":1})',
  );
});
