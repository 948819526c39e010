import { CUSTOM_FONT_FLAG } from '@/constants/fonts';
import { own } from '@/u/shared/k_object';

/* The texts that name fonts: "Lato:::700". */

/** Families that their makers have replaced. */
export const LEGACY_FONT_RENAMES = {
  'Source Sans Pro': 'Source Sans 3',
  'Source Serif Pro': 'Source Serif 4',
  'Droid Sans': 'Noto Sans',
  'Droid Serif': 'Noto Serif',
};

interface FaceAndVariant {
  font_family?: string;
  variant?: string | null;
}

export const standardized_name = ({ font_family, variant }: FaceAndVariant): string =>
  `${font_family}:::${variant || ''}`;

/** The family may hold ":::" itself. A value of old is all family. */
export function get_unquoted_face_and_variant(value: string | null | undefined): FaceAndVariant {
  if (!value) return {};
  const end = value.lastIndexOf(':::');
  if (end < 0) return { font_family: value, variant: null };
  return { font_family: value.slice(0, end), variant: value.slice(end + 3) || null };
}

export const get_face_and_variant = (value: string | null | undefined): FaceAndVariant =>
  get_unquoted_face_and_variant(value && convert_if_legacy(value));

export const get_canonical = (value: string | null | undefined): string | undefined =>
  value ? standardized_name(get_face_and_variant(value)) : undefined;

export function convert_if_legacy(value: string): string {
  const { font_family = '', variant } = get_unquoted_face_and_variant(value);
  const renamed = own(LEGACY_FONT_RENAMES, font_family);
  return renamed ? standardized_name({ font_family: renamed, variant }) : value;
}

export function convert_all_legacy(values: string[]): void {
  values.forEach((value, at) => {
    values[at] = convert_if_legacy(value);
  });
}

/** The text of one font: "Lato:::700". A custom family is a whole font by itself. */
export function to_font_face(
  family: string | null | undefined,
  variant?: string | null,
): string | null {
  if (!family || family.includes(CUSTOM_FONT_FLAG)) return family || null;
  const font_family = convert_if_legacy(family).split(':::', 1)[0];
  return standardized_name({ font_family, variant });
}
