import {
  CUSTOM_FONT_FLAG,
  DEFAULT_FAMILY,
  DEFAULT_TOKENS,
  FONT_TOKEN_NAME_AND_WEIGHT,
  MISSING_USER_FONT_TOKEN_TEXT,
  TOKEN_NAMES,
} from '@/constants/fonts';
import { DEFAULT_USER_TOKENS } from '@/constants/user_tokens';
import { token_setting } from '@/lib/token_setting';
import { MakeKey } from '@/u/shared/async/k_async';
import { deep_copy, own } from '@/u/shared/k_object';
import { get_face_and_variant } from './webfonts/values';

export * from './webfonts/lists';
export * from './webfonts/previews';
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

interface UserFontToken {
  font_family: string;
  name: string;
  description: string;
  order: number;
  /** It still has its family. */
  deleted: boolean;
}

/** Families by token. */
export const get_font_tokens = (): Record<string, string> =>
  token_setting('font_tokens') ?? DEFAULT_TOKENS;

/** By variant and id. */
export const get_user_font_tokens = (): Record<string, Record<string, UserFontToken>> =>
  token_setting('font_tokens_user') ?? deep_copy({}, DEFAULT_USER_TOKENS);

export const is_user_font_token = (name: string): boolean => !Object.hasOwn(DEFAULT_TOKENS, name);

/** What a token stands for, by its name in a reference: an author's own has its id and variant. */
export function find_font_token(
  reference: string,
): { name?: string; font_family: string } | undefined {
  const [id = '', variant, ...more] = reference.split('_');
  if (variant !== undefined && !more.length) {
    const token = own(own(get_user_font_tokens(), variant), id);
    return token?.font_family ? token : undefined;
  }
  const font_family = own(get_font_tokens(), reference) ?? own(DEFAULT_TOKENS, reference);
  return font_family ? { name: own(TOKEN_NAMES, reference), font_family } : undefined;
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
