import { CUSTOM_FONT_FLAG, FONT_VARIANT_TO_NAME } from '@/constants/fonts';
import { font_token_to_font } from '@/lang/font_tokens';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import { get_font_tokens, get_user_font_tokens } from '@/webfonts';
import { quoted } from './looks/style';

/*
 * A browser loads a font when a text first needs it, and shows the text in the system's font meanwhile.
 * So all that is to be done is to tell it where the fonts are.
 */

const known = new Set<string>();

/** Tells the browser where the app has the family, which a token may name. */
export function offer_family(value: string): void {
  const family = font_token_to_font(value)?.replace(CUSTOM_FONT_FLAG, '');
  if (!family || known.has(family)) return;
  known.add(family);
  const start = `${family.replace(/\s/g, '')}-`;
  for (const [name, address] of Object.entries(globalThis.app_fonts ?? {})) {
    if (!name.startsWith(start)) continue;
    const source = `url(${quoted(address)})`;
    document.fonts.add(new FontFace(family, source, face_of(name.slice(start.length))));
  }
  const stylesheet = own(or_throw().app().get_public_setting('fonts'), family);
  if (typeof stylesheet === 'string') add_stylesheet(stylesheet);
}

/** For the editor, where any text may take any of the app's fonts. */
export function offer_token_fonts(): void {
  const own = Object.values(get_user_font_tokens()).flatMap((tokens) => Object.values(tokens));
  const families = [...Object.values(get_font_tokens()), ...own.map((token) => token.font_family)];
  for (const family of families) if (family) offer_family(family);
}

const weights = new Map(
  Object.entries(FONT_VARIANT_TO_NAME).map(([weight, name]) => [name.toLowerCase(), weight]),
);

/** Of a file's name the end: "SemiBold", "Italic" or "700italic". */
function face_of(variant: string): FontFaceDescriptors {
  const [, weight = '', slant] = /^(.*?)(italic)?$/i.exec(variant) ?? [];
  return {
    weight: weights.get(weight.toLowerCase()) ?? (weight || '400'),
    style: slant ? 'italic' : 'normal',
  };
}

function add_stylesheet(href: string): void {
  const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href });
  document.head.append(link);
}
