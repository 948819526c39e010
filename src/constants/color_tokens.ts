/*
 * A colour may name one of the app's tokens: "var(--color_primary_default)", or, with an opacity of
 * its own, "rgba(var(--color_primary_default_rgb), 0.5)". Behind the token's name stands a variant.
 */

export const DEFAULT_COLOR_TOKENS = {
  primary: { default: 'rgba(2, 5, 211, 1)' },
  primary_contrast: { default: 'rgba(255, 255, 255, 1)' },
  text: { default: 'rgba(9, 23, 71, 1)' },
  surface: { default: 'rgba(255, 255, 255, 1)' },
  background: { default: 'rgba(255, 255, 255, 0)' },
  destructive: { default: 'rgba(255, 0, 0, 1)' },
  success: { default: 'rgba(23, 219, 78, 1)' },
  alert: { default: 'rgba(250, 181, 21, 1)' },
};

export const SORTED_DEFAULT_TOKENS = [
  'primary',
  'primary_contrast',
  'text',
  'surface',
  'background',
  'destructive',
  'success',
  'alert',
];

export const DEFAULT_TOKEN_NAMES_DESCRIPTIONS = {
  primary: {
    name: 'Primary',
    description:
      'Color for any primary buttons, actions, or hover treatment for clickable elements.',
  },
  primary_contrast: {
    name: 'Primary contrast',
    description: 'Color of text and icons in a primary button.',
  },
  text: { name: 'Text', description: 'Color of static text and icons.' },
  surface: { name: 'Surface', description: 'Background color for containers.' },
  background: { name: 'Background', description: 'Background color for pages and page sections.' },
  destructive: {
    name: 'Destructive',
    description: 'Indicates major errors, deleting, and negative values.',
  },
  success: {
    name: 'Success',
    description: 'Indicates a successful action the user has taken, or positive numerical values.',
  },
  alert: {
    name: 'Alert',
    description: 'Caution color that notifies a user there is an action to take.',
  },
};

export const DEFAULT_USER_COLOR_TOKEN_RGBA = 'rgba(0,0,0,1)';
export const MISSING_USER_COLOR_TOKEN_TEXT = 'Custom color (MISSING)';

export const VAR_IDENTIFIER = 'var(';
export const RGB_VAR_IDENTIFIER = '_rgb';
export const COLOR_VARIANTS = ['default'];

export const TOKEN_NAME = /var\(--color_([^)]*)\)/;
export const RGBA_TOKEN = /var\(--color_[^)]*\)/g;
export const RGB_TOKEN_ALPHA = /rgba\(var\(--color_[^)]*\),[^)]*\)/g;
export const CAPTURE_ALPHA = /rgba\((?<base>.*), ?(?<opacity>[\d.]+)\)/;

export const PRIMARY_DEFAULT = 'var(--color_primary_default)';
export const PRIMARY_CONTRAST_DEFAULT = 'var(--color_primary_contrast_default)';
export const TEXT_DEFAULT = 'var(--color_text_default)';
export const SURFACE_DEFAULT = 'var(--color_surface_default)';
export const DESTRUCTIVE_DEFAULT = 'var(--color_destructive_default)';
