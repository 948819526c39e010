import {
  ALL_WEIGHTS,
  DEFAULT_FAMILY,
  FONT_VARIANT_TO_NAME,
  NAMED_WEIGHTS,
} from '@/constants/fonts';
import type { EditorLib } from '@/editor/host';
import { font_token_to_font } from '@/lang/font_tokens';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import { convert_if_legacy } from '@/webfonts/values';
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

/** The files of each family that authors can choose, by their variants: "700italic". */
export const create_all_google_fonts_hash_client = (): Record<string, Record<string, string>> =>
  Object.fromEntries(
    ((or_throw() as Partial<EditorLib>).font_catalogue ?? []).map(({ family, files }) => [
      family,
      files,
    ]),
  );

/** The weights that authors can choose: a view shows only those that the font has files for. */
export function fontWeights(font: string): string[] {
  const { design_tab } = or_throw() as Partial<EditorLib>;
  const files =
    design_tab?.get_root()?.is_mobile() &&
    own(create_all_google_fonts_hash_client(), font_token_to_font(font) ?? font);
  if (!files) return ALL_WEIGHTS;
  const upright = Object.keys(files).filter((variant) => !variant.includes('italic'));
  return upright.map((variant) => own(NAMED_WEIGHTS, variant) ?? variant).sort();
}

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
    fontWeight: String(options.bold ? '700' : plain_weight) as Style['fontWeight'],
    fontStyle: options.italic ? 'italic' : 'normal',
  };
}
