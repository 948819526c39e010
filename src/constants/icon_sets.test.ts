import { expect, test } from 'vitest';
import {
  extractIcons,
  findIcon,
  get_icon_set_url,
  getDefaultIcon,
  parse_icon,
  to_icon_string,
} from './icon_sets';

test.each([
  ['material star', { set: 'material', icon: 'star' }, 'material outlined star'],
  [
    'material bogus star',
    { set: 'material', variant: 'outlined', icon: 'star' },
    'material outlined star',
  ],
  ['ionic filled star', { set: 'ionic', variant: 'filled', icon: 'star' }, 'ionic filled star'],
  ['fa fa-star extra', { set: 'fa', icon: 'fa-star' }, 'fa fa-star'],
  ['fa', { set: 'fa', icon: '' }, 'fa '],
])('"%s" names an icon', (text, icon, written) => {
  expect(parse_icon(text)).toEqual(icon);
  expect(to_icon_string(icon)).toBe(written);
});

test('what names no known set is no icon', () => {
  expect(['nosuchset x', 'constructor x', '', null].map(parse_icon)).toEqual(
    Array(4).fill(undefined),
  );
  expect(getDefaultIcon('nosuchset')).toEqual({ set: 'nosuchset' });
});

test('a sprite gives its icons one by one', () => {
  expect(get_icon_set_url('phosphor', 'heavy')).toMatch(/-regular\.svg$/);
  const star = '<symbol viewBox="0 0 32 32" id="star">\n<path d="M0"/>\n</symbol>';
  const sprite = `<svg><symbol id="star-half"><g/></symbol>${star}<symbol id="a"></symbol></svg>`;
  expect(extractIcons(sprite)).toEqual(['star-half', 'star', 'a']);
  expect([findIcon(sprite, 'star'), findIcon(sprite, 'st.r')]).toEqual([star, undefined]);
});
