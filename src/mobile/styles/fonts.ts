import {
  ALL_WEIGHTS,
  DEFAULT_FAMILY,
  FONT_VARIANT_TO_NAME,
  NAMED_WEIGHTS,
} from '@/constants/fonts';
import { font_token_to_font } from '@/lang/font_tokens';
import { own } from '@/u/shared/k_object';
import { convert_if_legacy } from '@/webfonts';
import type { Style } from './rules';

export interface FontOptions {
  bold?: boolean;
  italic?: boolean;
}

/** The name under which the app's font file for the family, weight and slant is registered. */
export function getMobileFontFamilyName(
  family: string,
  weight: string | number,
  options: FontOptions = {},
): string {
  const [name = '', variant = ''] = convert_if_legacy(`${family}:::${weight}`).split(':::');
  const suffix = suffix_of(variant, options);
  return `${name}-${suffix.charAt(0).toUpperCase()}${suffix.slice(1)}`.replace(/\s/g, '');
}

function suffix_of(variant: string, { bold, italic }: FontOptions): string {
  const weight = variant || '400';
  if (bold) return italic ? '700italic' : 'bold';
  if (italic) return weight === '400' ? 'italic' : `${weight}italic`;
  return own(FONT_VARIANT_TO_NAME, weight) ?? weight;
}

/** The weights offered for a font. On a phone nobody picks one. */
export const fontWeights = (_font: string): string[] => ALL_WEIGHTS;

/**
 * How a text gets its font, which may be named by a token. A font that the app doesn't ship gives way
 * to the system's.
 */
export function get_font(family: string, weight: string, options: FontOptions = {}): Style {
  const name = getMobileFontFamilyName(
    font_token_to_font(family) ?? DEFAULT_FAMILY,
    weight,
    options,
  );
  if (own(globalThis.app_fonts, name)) return { fontFamily: name };
  const plain_weight = own(NAMED_WEIGHTS, weight) ?? (weight || '400');
  return {
    fontWeight: (options.bold ? '700' : plain_weight) as Style['fontWeight'],
    fontStyle: options.italic ? 'italic' : 'normal',
  };
}
