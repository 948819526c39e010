/*
 * Checks how texts such as "Lato:::700" are renamed, split, resolved through tokens and expanded
 * into the variants to load. The token tests write into the shared settings object and call the
 * functions again, which look the tokens up on each call. A fresh object is installed before each
 * test, so no change leaks into the next.
 */
import { beforeEach, expect, test } from 'vitest';
import * as font_tokens from '@/lang/font_tokens';
import { install_settings } from '../test/app_settings';
import * as webfonts from './webfonts';

let settings: Record<string, unknown>;
beforeEach(() => {
  settings = install_settings();
});

test('families that were replaced get their new names', () => {
  // 'Droid Sans' gains its ":::" only because a rename rebuilds the text. 'constructor' must stay
  // as it is: a lookup that reached inherited properties would take it for a renamed family.
  const fonts = ['Source Sans Pro:::300', 'Droid Sans', 'Lato:::700', 'constructor:::'];
  webfonts.convert_all_legacy(fonts);
  expect(fonts).toEqual(['Source Sans 3:::300', 'Noto Sans:::', 'Lato:::700', 'constructor:::']);
  expect(webfonts.get_canonical('Droid Serif:::')).toBe('Noto Serif:::');
  expect(webfonts.get_canonical('')).toBe(undefined);
});

// The variant given replaces the one inside the family, so 'Lato:::400' with '700' is
// 'Lato:::700'. A custom family returns before the rename, which is why that 'Droid Sans' keeps
// its name.
test.each([
  [null, '700', null],
  ['', '700', null],
  ['Lato:::400', '700', 'Lato:::700'],
  ['Source Sans Pro', undefined, 'Source Sans 3:::'],
  ['Droid Sans:::custom', '700', 'Droid Sans:::custom'],
])('the face of family %j with the variant %j is %j', (family, variant, face) => {
  expect(webfonts.to_font_face(family, variant)).toBe(face);
});

test('a token stands for the family that the app gives it', () => {
  const app_font = 'var(--font_default):::600';
  expect(webfonts.substitute_font_token(app_font)).toBe('Lato:::600');
  expect(webfonts.pretty_font(app_font)).toBe('App Font (Lato) (600)');
  expect(font_tokens.font_token_to_font(app_font)).toBe('Lato');
  expect(font_tokens.default_font_tokens_to_property()).toEqual({ '--font_default': '"Lato"' });
  expect(font_tokens.user_font_tokens_to_property()).toEqual({});

  // In a replacement string "$&" would insert the matched text; a replacer function keeps it
  // literal. The custom family also drops the reference's ":::600".
  settings.font_tokens = { default: 'Brand $& Sans:::custom' };
  expect(webfonts.substitute_font_token(app_font)).toBe('Brand $& Sans:::custom');
  expect(font_tokens.font_token_to_font(app_font)).toBe('Brand $& Sans:::custom');
  expect(webfonts.font_token_to_font(app_font).font_family).toBe('Brand $& Sans');
  expect(font_tokens.default_font_tokens_to_property()).toEqual({
    '--font_default': '"Brand $& Sans"',
  });
});

test("an author's own token serves while its record is there, deleted or not", () => {
  const bTx1 = { name: 'Titles (DELETED)', font_family: 'Oswald', deleted: true };
  settings.font_tokens_user = { default: { bTx1 } };
  // The part before the underscore is the id, the part after it the variant. No record exists for
  // bTx2, so it falls back to the default family.
  const [titles, gone] = ['var(--font_bTx1_default):::700', 'var(--font_bTx2_default):::700'];
  expect(webfonts.font_token_to_font(titles)).toEqual({
    font_token: 'bTx1_default',
    token_name: 'Titles (DELETED)',
    font_family: 'Oswald',
  });
  expect(webfonts.font_token_to_font(gone)).toMatchObject({
    token_name: 'Custom font (MISSING)',
    font_family: 'Lato',
  });
  expect([titles, gone].map(webfonts.substitute_font_token)).toEqual([
    'Oswald:::700',
    'Lato:::700',
  ]);
  expect([titles, gone, 'Lato'].map(font_tokens.font_token_to_font)).toEqual([
    'Oswald',
    undefined,
    'Lato',
  ]);
  expect(font_tokens.user_font_tokens_to_property()).toEqual({
    '--font_bTx1_default': '"Oswald"',
  });
  expect(font_tokens.font_variable_to_user_token_variant(titles)).toEqual({
    variant: 'default',
    token: 'bTx1',
  });
  const values = [titles, 'var(--font_default)', 'Lato'];
  expect(values.map(font_tokens.is_user_font_token)).toEqual([true, false, false]);
});

test('a list of fonts gets the variants that belong with them, as far as there are any', () => {
  const files = (...variants: string[]) =>
    Object.fromEntries(variants.map((variant) => [variant, `${variant}.woff2`]));
  const catalogue = [
    { family: 'Lato', files: files('regular', 'italic', '300', '700') },
    { family: 'Oswald', files: files('regular', '300') },
  ];
  const chosen = [
    'Lato:::regular',
    'Oswald:::italic',
    'Lato:::300',
    'Arial:::',
    'Own:::custom',
    '',
  ];
  // Oswald has no italic file, so its italic leaves only regular. Arial is a system font and the
  // empty text names none, so both drop out; Own is not in the catalogue and passes unchanged.
  expect(webfonts.get_full_clean_list(chosen, catalogue)).toEqual([
    ...['Lato:::regular', 'Lato:::italic', 'Oswald:::regular', 'Lato:::300', 'Own:::custom'],
  ]);
  // Here 300 also asks for 300italic and both bold faces. Lato lists no 700italic, but its partner
  // 700 has a file, and that is enough to keep it. Repeats collapse into their first place.
  expect(webfonts.get_full_clean_list_mobile(chosen, catalogue)).toEqual([
    ...['Lato:::regular', 'Lato:::italic', 'Lato:::700', 'Lato:::700italic', 'Oswald:::regular'],
    ...['Lato:::300', 'Lato:::300italic', 'Own:::custom'],
  ]);
});
