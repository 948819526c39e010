import {
  CUSTOM_FONT_FLAG,
  DEFAULT_FAMILY,
  FONT_TOKEN_NAME_AND_WEIGHT,
  MISSING_USER_FONT_TOKEN_TEXT,
} from '@/constants/fonts';
import { MakeKey } from '@/u/shared/async/k_async';
import { find_font_token } from './webfonts/tokens';
import { get_face_and_variant } from './webfonts/values';

export * from './webfonts/lists';
export * from './webfonts/previews';
export * from './webfonts/tokens';
export * from './webfonts/values';

// What evaluation asks of the page's fonts. The phone has its fonts before it draws, so nothing
// waits for them.

/** The fonts of the page are active; each face has arrived; one face has, by its name. */
export const active_key = MakeKey(null, 'webfonts.active_key');
export const fontface_key = MakeKey(null, 'webfonts.fontface_key');
export const fontface_keys: Record<string, typeof fontface_key> = Object.create(null);
active_key.turn();
fontface_key.turn();

/** "App Font (Lato) (700)" */
export function pretty_font(value: string): string {
  const { font_family, variant } = get_face_and_variant(value);
  const token = FONT_TOKEN_NAME_AND_WEIGHT.test(value) && font_token_to_font(value);
  const name = token ? `${token.token_name} (${token.font_family})` : font_family;
  return variant && variant !== 'custom' ? `${name} (${variant})` : `${name}`;
}

/** For people, who don't care whether a font was uploaded. */
export function font_token_to_font(value: string): {
  font_token: string;
  token_name: string;
  font_family: string;
} {
  const font_token = FONT_TOKEN_NAME_AND_WEIGHT.exec(value)?.[1] ?? '';
  const token = find_font_token(font_token);
  return {
    font_token,
    token_name: token?.name ?? (token ? font_token : MISSING_USER_FONT_TOKEN_TEXT),
    font_family: (token?.font_family ?? DEFAULT_FAMILY).replace(CUSTOM_FONT_FLAG, ''),
  };
}

/** Puts the token's family in place of its name, in whatever text names one. */
export const substitute_font_token = (value: string): string =>
  value.replace(FONT_TOKEN_NAME_AND_WEIGHT, (_, name: string, rest: string) => {
    const family = find_font_token(name)?.font_family ?? DEFAULT_FAMILY;
    return family.includes(CUSTOM_FONT_FLAG) ? family : family + rest;
  });
