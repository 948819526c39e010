import { DEFAULT_TOKENS, TOKEN_NAMES } from '@/constants/fonts';
import { DEFAULT_USER_TOKENS } from '@/constants/user_tokens';
import { token_setting } from '@/lib/token_setting';
import { deep_copy, own } from '@/u/shared/k_object';

/* Names for fonts: what stands behind one can change in the whole app at once. */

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
