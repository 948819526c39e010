/*
 * Computes the CSS of text from an element's values: its font, shadow, spacing and the colour of
 * its placeholder. Each look is a function given to `writes`, and an unset property becomes an
 * empty text that takes back what stood before. `Font` relies on `family_css`, which also
 * announces the family through `offer_family` before naming it.
 */
import { FONT_FAMILY_VERSION } from '@/constants/elements';
import { CUSTOM_FONT_FLAG, NAMED_WEIGHTS } from '@/constants/fonts';
import { own } from '@/u/shared/k_object';
import { get_face_and_variant } from '@/webfonts';
import { offer_family } from '../fonts';
import { in_pixels, quoted, writes } from './style';

/**
 * Matches the whole name, as in `var(--font_default)`. Such a name must stay without quotes, or
 * CSS would take it for the name of a family.
 */
const TOKEN = /^var\(--font_[\w-]+\)$/;

/** A family may be named by a token, which is a variable of the page. Else the system has one. */
export function family_css(name: string | null | undefined): string {
  if (!name) return '';
  // Gets the name with its custom font flag still in it; the flag is taken off just for the CSS.
  offer_family(name);
  const family = TOKEN.test(name) ? name : quoted(name.replace(CUSTOM_FONT_FLAG, ''));
  return `${family}, system-ui, sans-serif`;
}

/**
 * A name that the table lacks passes as it is, so 600 gives '600', while null gives the empty
 * text.
 */
const weight = (name: unknown): string => own(NAMED_WEIGHTS, `${name}`) ?? `${name ?? ''}`;

export const Font = writes((values, instance) => {
  // Older elements keep family and weight together in `font_face`. Without an instance the newer
  // properties are read.
  const is_old = instance && instance.element.element_version(true) < FONT_FAMILY_VERSION;
  const face = is_old
    ? get_face_and_variant(values.font_face)
    : { font_family: values.font_family, variant: values.font_weight };
  return {
    'font-family': family_css(face.font_family),
    'font-weight': values.bold ? '700' : weight(face.variant),
    'font-style': values.italic ? 'italic' : '',
    'font-size': in_pixels(values.font_size),
    color: values.font_color ?? '',
    'text-align': values.font_alignment ?? '',
    'text-decoration': values.underline ? 'underline' : '',
  };
});

export const FontShadow = writes((values) => {
  if (!values.textshadow) return { 'text-shadow': '' };
  // CSS tells these lengths apart by their order. With 1 across, 2 down and no blur the text
  // begins `1px 2px 0px`.
  const lengths = ['horizontal', 'vertical', 'blur'].map(
    (name) => `${values[`textshadow_${name}`] ?? 0}px`,
  );
  return { 'text-shadow': [...lengths, values.textshadow_color ?? ''].join(' ') };
});

export const FontSpacing = writes((values) => ({
  'letter-spacing': in_pixels(values.letter_spacing),
  // A multiple of the letters' size.
  'line-height': values.line_height || '',
  'word-spacing': in_pixels(values.word_spacing),
}));

/** The page's rule for placeholders reads the variable. */
export const PlaceholderColor = writes((values) => ({
  '--placeholder_color': values.placeholder_color ?? '',
}));
