/*
 * A font is written as its family, ":::" and a variant: "Lato:::700". In place of the family the name
 * of a token may stand, whose family is set once for the app: "var(--font_default):::700".
 */

export const DEFAULT_FONT = 'Lato:::';
export const DEFAULT_FAMILY = 'Lato';
export const DEFAULT_WEIGHT = '400';
export const DEFAULT_FONT_SIZE = 14;
export const DEFAULT_FONT_FAMILY_DROPDOWN = 'Source Sans Pro';

export const ALL_WEIGHTS = ['100', '200', '300', '400', '500', '600', '700', '800', '900'];
export const NAMED_WEIGHTS = { regular: '400', bold: '700' };
export const FONT_STYLE_LIST = ['bold', 'italic', 'underline'];

/** The variant of a font that the app's author uploaded. */
export const CUSTOM_FONT_FLAG = ':::custom';

export const DEFAULT_TOKENS = { default: DEFAULT_FAMILY };
export const TOKEN_NAMES = { default: 'App Font' };
export const TOKEN_DESCRIPTIONS = {
  default: 'Applied to all elements using App Font as their font family in styles.',
};
export const MISSING_USER_FONT_TOKEN_TEXT = 'Custom font (MISSING)';
export const DEFAULT_CSS_TOKEN = 'var(--font_default)';
/** The name of the token that a text refers to, and what stands behind it. */
export const FONT_TOKEN_NAME_AND_WEIGHT = /var\(--font_(.*)\)(.*)/;
export const FONT_VARIANTS = ['default'];

export const SPECIAL_DISPLAY = {
  100: '100 (Thin)',
  200: '200 (Extra Light)',
  300: '300 (Light)',
  400: '400 (Regular)',
  500: '500 (Medium)',
  600: '600 (Semi Bold)',
  700: '700 (Bold)',
  800: '800 (Extra Bold)',
  900: '900 (Black)',
};

/** As font files for phones are named. */
export const FONT_VARIANT_TO_NAME = {
  100: 'thin',
  200: 'extraLight',
  300: 'light',
  400: 'regular',
  500: 'medium',
  600: 'semiBold',
  700: 'bold',
  800: 'extraBold',
  900: 'black',
};
