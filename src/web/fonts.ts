import { CUSTOM_FONT_FLAG } from '@/constants/fonts';
import { font_token_to_font } from '@/lang/font_tokens';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import { get_font_tokens, get_user_font_tokens } from '@/webfonts';
import { add_face, add_stylesheet } from '@/webfonts/faces';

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
    if (name.startsWith(start)) add_face(family, address, name.slice(start.length));
  }
  const stylesheet = own(or_throw().app().get_public_setting('fonts'), family);
  if (typeof stylesheet === 'string') void add_stylesheet(stylesheet);
}

/** For the editor, where any text may take any of the app's fonts. */
export function offer_token_fonts(): void {
  const own = Object.values(get_user_font_tokens()).flatMap((tokens) => Object.values(tokens));
  const families = [...Object.values(get_font_tokens()), ...own.map((token) => token.font_family)];
  for (const family of families) if (family) offer_family(family);
}
