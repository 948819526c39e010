/*
 * Checks that a Locale reads numbers in the notations people type and writes them as its region
 * does. Tables fix the meaning of single texts, while a property test sends random numbers through
 * writing and reading for one locale of each notation the platform knows. The last tests replace
 * the global Intl to act as platforms with little or no support for regions, and put it back
 * afterwards.
 */
import fc from 'fast-check';
import { describe, expect, test, vi } from 'vitest';
import { Locale } from './locale';

/**
 * Both spaces look like a plain one in an editor, hence the escapes.
 */
const nbsp = '\u00a0';
const thin = '\u202f';

// One text can mean two numbers: '1.234' is 1.234 in en-US but 1234 in de-DE, where the point sets
// groups apart. '1,23' is no group of three, so even en-US reads it as 1.23. In en-IN the groups
// before the last have two digits, which makes '12,34,567' a whole number.
describe.each<[string, Array<[string, number]>]>([
  [
    'en-US',
    [
      ['1,234.5', 1234.5],
      ['1,234', 1234],
      ['-1,234', -1234],
      ['1,23', 1.23],
      ['-0,125', -0.125],
      ['1.234', 1.234],
      ['1.234.567', 1234567],
      ['1.2.3', Number.NaN],
      ['1,234,56', Number.NaN],
      ['1 234', Number.NaN],
      ["1'234", Number.NaN],
      ['12abc', 12],
      ['1,234kg', 1234],
      ['25 %', 25],
      [' .5 ', 0.5],
      ['1e+21', 1e21],
      ['', Number.NaN],
      ['$5', Number.NaN],
      ['-٣٤٫٥٠٠', -34.5],
      ['۱۲۳', 123],
      ['९०', 90],
      ['１２.５', 12.5],
      ['－１，２３４．５', -1234.5],
    ],
  ],
  [
    'de-DE',
    [
      ['1.234,5', 1234.5],
      ['1.234', 1234],
      ['0.125', 0.125],
      ['1,5', 1.5],
      ['1,234.5', 1234.5],
    ],
  ],
  [
    'fr-FR',
    [
      ['1 234', 1234],
      ['12 345,5', 12345.5],
      ['12 345.5', 12345.5],
      [`12${nbsp}345,5`, 12345.5],
      [`12${thin}345,5 kg`, 12345.5],
      ['12 34,5', Number.NaN],
      ['1 234,5 6', Number.NaN],
    ],
  ],
  ['pl-PL', [['1 234,5', 1234.5]]],
  ['en-IN', [['12,34,567', 1234567]]],
  [
    'de-CH',
    [
      ["12'345.50", 12345.5],
      ['12’345', 12345],
    ],
  ],
])('%s', (code, cases) => {
  const locale = new Locale({ ietf_code: code });
  test.each(cases)('reads %j as %d', (text, number) => {
    // toBe compares with Object.is, so NaN matches NaN and needs no test of its own.
    expect(locale.parse_float(text)).toBe(number);
  });
});

/**
 * Every language of two letters, every region of those that differ between regions, and the longer
 * codes with a notation of their own.
 */
function known_codes(): string[] {
  const letters = [...'abcdefghijklmnopqrstuvwxyz'];
  const languages = letters.flatMap((a) => letters.map((b) => a + b));
  const regions = ['ar', 'de', 'en', 'es', 'fr', 'it', 'pt'].flatMap((language) =>
    languages.map((pair) => `${language}-${pair.toUpperCase()}`),
  );
  // Keeps the codes that this platform has data for; without that, unknown ones would fall back to
  // the default locale and be tested under a false name.
  return Intl.NumberFormat.supportedLocalesOf(
    [...languages, ...regions, 'brx', 'gsw', 'lmo', 'nqo', 'tok'],
    { localeMatcher: 'lookup' },
  );
}

test('a text of any length is read at once', () => {
  // Guards against a pattern that goes back over the digits again and again: with a million of
  // them, before a tail that fits no notation, its time would explode.
  const digits = '٣'.repeat(1_000_000);
  expect(new Locale({ ietf_code: 'en-US' }).parse_float(`${digits}'0,0 0`)).toBeNaN();
});

test('every region reads back what it shows', () => {
  // The written samples are the key, so regions that write alike leave one locale, the last. 1234
  // tells whether four digits are grouped already; -1234567.5 shows the sign, the inner groups and
  // the decimal separator.
  const by_notation = new Map(
    known_codes().map((ietf_code) => {
      const locale = new Locale({ ietf_code });
      const notation = [1234, 12345, -1234567.5].map((number) => locale.format_number(number));
      return [notation.join(), locale];
    }),
  );
  // With data for few regions, the property below would prove little.
  expect(by_notation.size).toBeGreaterThan(10);
  // Digits 12345 with 2 places become 12345e-2, which is 123.45.
  const decimal = fc
    .tuple(fc.maxSafeInteger(), fc.integer({ min: 0, max: 12 }))
    .map(([digits, places]) => Number(`${digits}e-${places}`));
  fc.assert(
    fc.property(fc.constantFrom(...by_notation.values()), decimal, (locale, number) => {
      expect(locale.parse_float(locale.format_number(number))).toBe(number);
      // format_decimal keeps 15 significant digits, while a safe integer can have 16, so the
      // number is rounded first to make an exact comparison fair.
      const short = Number(number.toPrecision(15));
      expect(locale.parse_float(locale.format_decimal(short))).toBe(short);
    }),
    { numRuns: 2000 },
  );
});

test('numbers are shown as the region writes them', () => {
  const german = new Locale({ posix_code: 'de_de' });
  expect(german.format_number(1234.5)).toBe('1.234,5');
  expect(german.format_number(1234.5, 2)).toBe('1.234,50');
  // A count below zero is raised to 0, where Intl itself would throw a RangeError; 1.5 then rounds
  // to 2.
  expect(german.format_number(1.5, -3)).toBe('2');
  expect(german.format_decimal(1234.1 + 0.2)).toBe('1234,3');
  // Egypt's usual digits are Arabic ones; the locale asks for Latin digits.
  expect(new Locale({ ietf_code: 'ar-EG' }).format_number(12)).toBe('12');
});

test('the separators are learned from the region', () => {
  // The seven digits are those after the point in the sample 111111111.1111111, from which the
  // notation is learned.
  expect(new Locale({ ietf_code: 'en-US' }).get_regional_separators()).toEqual({
    decimal_separator: '.',
    group_separator: ',',
    decimal_digits: 7,
  });
  expect(new Locale({ ietf_code: 'fr-FR' }).group_separator).toBe(thin);
});

test('a platform without regions writes plain numbers', () => {
  vi.stubGlobal('Intl', undefined);
  // Without Intl the sample is written by String(), so even a German locale learns the point and
  // no groups.
  const plain = new Locale({ ietf_code: 'de-DE' });
  expect([plain.format_number(1234.5), plain.format_number(1234.5, 2)]).toEqual([
    '1234.5',
    '1234.50',
  ]);
  expect(plain.parse_float('1234.5')).toBe(1234.5);
  vi.unstubAllGlobals();
});

test('an iPhone, which gives some regions their own digits, writes numbers that can be read again', () => {
  class OfIPhone extends Intl.NumberFormat {
    constructor(code: string, options: Intl.NumberFormatOptions) {
      // Dropping the -u- part loses the wish for Latin digits. For fa-IR the 1 then comes out in
      // Persian, so the locale turns to the English format; German digits are Latin anyway, and
      // its format stays.
      super(code.replace(/-u-.*/, ''), options);
    }
  }
  vi.stubGlobal('Intl', { NumberFormat: OfIPhone });
  for (const [code, shown] of [
    ['fa-IR', '1,234.5'],
    ['de-DE', '1.234,5'],
  ] as const) {
    const locale = new Locale({ ietf_code: code });
    expect(locale.format_number(1234.5)).toBe(shown);
    expect(locale.parse_float(shown)).toBe(1234.5);
  }
  vi.unstubAllGlobals();
});

test('codes', () => {
  // The method can be passed without its class because it doesn't use this. A third part, like the
  // x in zh_cn_x, is dropped.
  expect(['en_us', 'fr', 'zh_cn_x'].map(Locale.posix_to_ietf)).toEqual(['en-US', 'fr', 'zh-CN']);
  expect(Locale.ietf_to_posix('pt-BR')).toBe('pt_br');
  expect(Locale.from_posix('pt_br').ietf_code).toBe('pt-BR');
  expect(() => new Locale({ posix_code: 'en_us', ietf_code: 'en-US' })).toThrow(/two codes/);
  expect(() => Locale.from_posix('')).toThrow('Must provide a code to construct a Locale');
});
