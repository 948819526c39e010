/*
 * Checks font file names case by case: bold overrides the weight, so 300 gives `Lato-Bold`; italic
 * is appended to it; 950, which has no name, stays a number; an empty weight counts as 400.
 */
import { expect, test } from 'vitest';
import { getMobileFontFamilyName } from './fonts';

const bold = true;
const italic = true;

test.each([
  ['Open Sans', '600', {}, 'OpenSans-SemiBold'],
  ['Source Sans Pro', '400', {}, 'SourceSans3-Regular'],
  ['Lato', '400', { italic }, 'Lato-Italic'],
  ['Lato', '300', { italic }, 'Lato-300italic'],
  ['Lato', '300', { bold }, 'Lato-Bold'],
  ['Lato', '300', { bold, italic }, 'Lato-700italic'],
  ['Lato', 'regular', { italic }, 'Lato-Regularitalic'],
  ['Lato', '950', {}, 'Lato-950'],
  ['Lato', '', {}, 'Lato-Regular'],
])('the file of %s in %s with %j is %s', (family, weight, options, name) => {
  expect(getMobileFontFamilyName(family, weight, options)).toBe(name);
});
