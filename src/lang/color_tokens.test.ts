/*
 * Checks how values that name colour tokens become colours, display names and CSS variables. Tests
 * write palettes into the shared settings object, which the token functions read again at every
 * call, so an assignment must come before the calls it is meant to affect. Where a test sets no
 * palette, the built-in defaults apply.
 */
import { beforeEach, expect, test } from 'vitest';
import { install_settings } from '../../test/app_settings';
import * as color_tokens from './color_tokens';

const { color_property_to_rgba: resolve } = color_tokens;

let settings: Record<string, unknown>;
beforeEach(() => {
  settings = install_settings();
});

const user_token = (name: string, rgba: string) => ({
  name,
  rgba,
  description: '',
  deleted: false,
});

// Blanks between the stored channels survive, while the opacity loses its leading blank, so both
// spellings of 0.4 end as rgba(9, 23, 71,0.4). The name constructor must stay unresolved; a plain
// property look-up would find the inherited member instead.
test.each([
  ['#AAAAAA', '#AAAAAA'],
  ['', ''],
  [null, null],
  ['var(--color_primary_default)', 'rgba(2, 5, 211, 1)'],
  ['var(--color_primary_contrast_default)', 'rgba(255, 255, 255, 1)'],
  ['rgba(var(--color_text_default_rgb), 0.4)', 'rgba(9, 23, 71,0.4)'],
  ['rgba(var(--color_text_default_rgb),0.4)', 'rgba(9, 23, 71,0.4)'],
  ['var(--color_bTx1_default)', 'var(--color_bTx1_default)'],
  ['var(--color_constructor_default)', 'var(--color_constructor_default)'],
])('without settings %j is drawn as %j', (value, color) => expect(resolve(value)).toBe(color));

test.each([
  ['var(--color_primary_default)', '#0205D3'],
  ['rgba(var(--color_primary_default_rgb), 0.5)', 'rgba(2,5,211,0.5)'],
  ['rgba(var(--color_bTx1_default_rgb), .5)', 'rgba(1,2,3,.5)'],
  ['var(--color_bTx2_default)', 'rgba(9,9,9,1)'],
])("with the author's palette %j is drawn as %j", (value, color) => {
  settings.color_tokens = { primary: { default: '#0205D3' } };
  // The name says deleted, but the look-up goes by variant and id, so the colour is still found.
  const bTx2 = user_token('Old (DELETED)', 'rgba(9,9,9,1)');
  // Shares its id with a built-in token, whose colour must win over this red.
  const primary = user_token('Hidden', 'red');
  settings.color_tokens_user = {
    default: { bTx1: user_token('Mine', 'rgb(1,2,3)'), bTx2, primary },
  };
  expect(resolve(value)).toBe(color);
});

test('a colour is named for people by its token', () => {
  const show = color_tokens.get_color_token_display_from_variable;
  settings.color_tokens_user = { default: { bTx1: user_token('Mine', 'rgba(1, 2, 3, 1)') } };
  // The opacity of 0.5 leaves no trace in the hex code.
  expect(show('rgba(var(--color_primary_default_rgb), 0.5)')).toBe('Primary (#0205D3)');
  expect(show('var(--color_bTx1_default)')).toBe('Mine (#010203)');
  expect(show('var(--color_gone_default)')).toBe('color token');
  expect(show('#123456')).toBe(null);
  expect(color_tokens.token_variant_to_properties('gone', 'default')).toEqual({
    name: 'Custom color (MISSING)',
    description: 'Custom color (MISSING)',
    rgba: 'rgba(0,0,0,1)',
    deleted: false,
  });
  const faded = color_tokens.get_color_token_color;
  expect(faded('rgba(var(--color_text_default_rgb), 0.5)', 'text', 'default')).toBe(
    'rgba(9,23,71,0.5)',
  );
});

test('web pages get a variable for each colour and for its channels', () => {
  // A word such as red has no channels to list, so its second variable is expected to be empty,
  // not absent.
  settings.color_tokens = { text: { default: 'rgba(9, 23, 71, 1)' }, odd: { default: 'red' } };
  expect(color_tokens.default_color_tokens_to_property()).toEqual({
    '--color_text_default': 'rgba(9, 23, 71, 1)',
    '--color_text_default_rgb': '9,23,71',
    '--color_odd_default': 'red',
    '--color_odd_default_rgb': '',
  });
  // Token A has an empty colour and must yield no variable at all.
  settings.color_tokens_user = {
    default: { a: user_token('A', ''), b: user_token('B', '#010203') },
  };
  expect(color_tokens.user_color_tokens_to_property()).toEqual({
    '--color_b_default': '#010203',
    '--color_b_default_rgb': '1,2,3',
  });
});

test('a copied token gets a name of its own', () => {
  const tokens = { a: { name: "Copy of 'Brand'" }, b: { name: "Copy of 'Brand' 2" } };
  expect(color_tokens.generate_copy_token_name(tokens, 'Brand')).toBe("Copy of 'Brand' 3");
});
