import { ALL_WEIGHTS } from '@/constants/fonts';
import { own } from '@/u/shared/k_object';
import { get_canonical, get_face_and_variant, standardized_name } from './values';

/*
 * The fonts that an author is offered beside those that he has chosen. A phone's first view needs none of them:
 * what is marked as pure is made when somebody asks for it.
 */

/** A font that can be chosen, with the address of each variant's file. */
interface FontInfo {
  family: string;
  files: Record<string, string>;
}

/** Every device has them, or something like them. */
export const SYSTEM_FONTS = /* @__PURE__ */ [
  ...['Arial', 'Times New Roman', 'Courier New', 'Georgia', 'Trebuchet MS', 'Verdana', 'Palatino'],
  ...['Garamond', 'Bookman', 'Avant Garde', 'Arial Black', 'Impact'],
].map((font_family) => standardized_name({ font_family }));

const BASE_VARIANTS = ['regular', 'italic'];

const BOLD = ['700', '700italic'];

/** What a text in the variant may need as soon as parts of it are bold or slanted. */
const VARIANT_EXPANSIONS: Record<string, string[]> = /* @__PURE__ */ {
  regular: ['regular', 'italic', ...BOLD],
  italic: ['italic', 'regular'],
  ...Object.fromEntries(
    ALL_WEIGHTS.filter((weight) => weight !== '400').map((weight) => [
      weight,
      [...new Set([weight, `${weight}italic`, ...BOLD])],
    ]),
  ),
};

/** The other name under which a list may have a variant. */
const VARIANT_PARTNERS: Record<string, string> = /* @__PURE__ */ {
  '400': 'regular',
  regular: '400',
  italic: '400italic',
  '400italic': 'italic',
  ...Object.fromEntries(
    ALL_WEIGHTS.filter((weight) => weight !== '400').flatMap((weight) => [
      [weight, `${weight}italic`],
      [`${weight}italic`, weight],
    ]),
  ),
};

/** Those that have to be loaded. */
export const clean_list = (values: readonly (string | null | undefined)[]): string[] =>
  values.filter((value): value is string => {
    const canonical = get_canonical(value);
    return !!canonical && !SYSTEM_FONTS.includes(canonical);
  });

/** Gives the variants that come with one, of those that the font has; nothing to leave it alone. */
type Expand = (variant: string, has: (variant: string) => boolean) => string[] | undefined;

function expanded(values: readonly string[], font_info: readonly FontInfo[], expand: Expand) {
  const complete = values.flatMap((value) => {
    const { font_family, variant } = get_face_and_variant(value);
    const files = font_info.find(({ family }) => family === font_family)?.files;
    if (!files || !variant) return [value];
    const variants = expand(variant, (name) => Object.hasOwn(files, name));
    return variants?.map((name) => standardized_name({ font_family, variant: name })) ?? [value];
  });
  return clean_list([...new Set(complete)]);
}

export const get_full_clean_list = (
  values: readonly string[],
  font_info: readonly FontInfo[],
): string[] =>
  expanded(values, font_info, (variant, has) =>
    BASE_VARIANTS.includes(variant) ? BASE_VARIANTS.filter(has) : undefined,
  );

export const get_full_clean_list_mobile = (
  values: readonly string[],
  font_info: readonly FontInfo[],
): string[] =>
  expanded(values, font_info, (variant, has) => {
    const partner = (name: string) => own(VARIANT_PARTNERS, name) ?? '';
    const expansion = own(VARIANT_EXPANSIONS, variant) ?? own(VARIANT_EXPANSIONS, partner(variant));
    return expansion?.filter((name) => has(name) || has(partner(name)));
  });
