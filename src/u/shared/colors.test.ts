/*
 * Runs the exports of the colour module from one table: a case names the function, the expected
 * result and the arguments, and `operations` finds the function by that name. The radial gradient
 * has its own test, since there the argument changes too.
 */
import { expect, test } from 'vitest';
import * as colors from './colors';

/** Operation, result, arguments. */
type Case = [keyof typeof colors, unknown, ...unknown[]];
const operations = new Map<string, (...args: never[]) => unknown>(Object.entries(colors));

/**
 * Some results hang on rounding. An opacity of 0.5 gives 127.5, cut to 127, or 7f; black lightened
 * by 0.5 gives 127.5, rounded to 128, or 80; the channel 12.7 is cut to 12, or 0c. `bottom` and
 * `right` reverse the stops and keep the side.
 */
const cases: Case[] = [
  ['hexToRGB', [255, 0, 128], '#ff0080'],
  ['HexToNumber', 0xff00ff, '#ff00ff'],
  ['NumberToHex', '#0000ff', 255],
  ['RGBToHex', '#0000ff', [0, 0, 255]],
  ['hex_to_rgb', 'rgba(255,128,0,0.5)', '#ff8000', 50],
  ['is_hex', true, '#Ff8000'],
  ['is_hex', false, '#f80'],
  ['is_hex', false, '#ff8000cc'],
  ['rgb_to_hex', { code: '#0000ff', opacity: 0.5 }, 'rgba(0, 0, 255, 0.5)'],
  ['rgb_to_hex', { code: '#0c0000', opacity: 1 }, 'rgba(12.7,0,0,1)'],
  ['rgb_to_hex', { code: 'rgb(1,2,3)', opacity: 1 }, 'rgb(1,2,3)'],
  ['RGBA_to_RGB', 'rgb(1, 2, 3)', 'rgba(1, 2, 3, 0.5)'],
  ['RGBA_to_RGB', '#fff', '#fff'],
  ['RGBA_to_RGB', '', null],
  ['RGBA_to_ARGB', '#7fff0a00', 'rgba(255, 10, 0, 0.5)'],
  ['rgba_to_array', ['1', '2', '3', '0.5'], 'rgba(1, 2, 3, 0.5)'],
  ['rgba_to_array', null, 'red'],
  ['rgb_color_to_rgb_string', 'rgb(1, 2, 3)', [1, 2, 3]],
  ['lighten_color', '#808080', '#000000', 0.5],
  ['lighten_color', '#010203', '#010203', 1],
  ['lighten_color', '#FFFFFF', undefined, 0.5],
  ['lighten_color', '#FFFFFF', 'red', 0.5],
  ['decimal_to_percent', '13%', 0.125],
  ['percent_to_decimal', 0.5, '50%'],
  ['generate_css_gradient_color', 'linear-gradient(180deg, a, b)', { from: 'a', to: 'b' }],
  [
    'generate_css_gradient_color',
    'linear-gradient(180deg, c, b, a)',
    { from: 'a', mid: 'b', to: 'c', direction: 'bottom' },
  ],
  [
    'generate_css_gradient_color',
    'linear-gradient(left, b, a)',
    { from: 'a', to: 'b', direction: 'right' },
    true,
  ],
  [
    'generate_css_gradient_color',
    'linear-gradient(45deg, a, b)',
    { from: 'a', to: 'b', direction: 'custom' },
  ],
];

test.each(cases)('%s gives %j for %j', (operation, result, ...args) => {
  // A name missing from the map gives undefined, which matches no expected result in the table.
  expect(operations.get(operation)?.(...(args as never[]))).toEqual(result);
});

test('a radial gradient completes its record', () => {
  // `xpos` is 0 to show that only an absent position gets the default of 10.
  const gradient: colors.Gradient = { style: 'radial', from: 'a', to: 'b', xpos: 0 };
  const text = colors.generate_css_gradient_color(gradient);
  expect(text).toBe('radial-gradient(ellipse farthest-corner at 0% 10%, a, b)');
  expect(gradient).toMatchObject({ shape: 'ellipse', pos: 'farthest-corner', xpos: 0, ypos: 10 });
});
