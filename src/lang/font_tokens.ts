/*
 * Translates between font values that may refer to a token and the families behind them, and turns
 * the tokens into CSS variables for a page. The readers share one pattern that extracts the
 * reference from a value, and the editor functions change the user's token table through the
 * shared token helpers.
 */
import { CUSTOM_FONT_FLAG, DEFAULT_FAMILY, FONT_TOKEN_NAME_AND_WEIGHT } from '@/constants/fonts';
import { find_font_token, get_font_tokens, get_user_font_tokens } from '@/webfonts/tokens';
import { add_token, delete_token } from './user_tokens';

export { get_user_font_tokens };

const reference_in = (value: string): string | undefined =>
  FONT_TOKEN_NAME_AND_WEIGHT.exec(value)?.[1];

/** The family of the token that the value names, as it is stored; else the value. */
export function font_token_to_font(value: string): string | undefined {
  const reference = reference_in(value);
  // A plain family comes back unchanged, but a reference to an unknown token gives undefined.
  return reference === undefined ? value : find_font_token(reference)?.font_family;
}

/** Which of the author's own tokens the value names. */
export function font_variable_to_user_token_variant(
  value: string,
): { variant: string; token: string } | null {
  // A reference must have exactly two parts: 't1_default' gives token 't1' and variant 'default',
  // while 't1' or 'a_b_c' gives null.
  const [token, variant, ...more] = reference_in(value)?.split('_') ?? [];
  return token && variant && !more.length ? { variant, token } : null;
}

export function is_user_font_token(value: string): boolean {
  const reference = reference_in(value);
  // Any reference outside the default tokens counts, whether or not the user has such a token.
  return reference !== undefined && !Object.hasOwn(get_font_tokens(), reference);
}

/** The variables of a web page. */
export const default_font_tokens_to_property = (): Record<string, string> =>
  Object.fromEntries(
    Object.entries(get_font_tokens()).map(([token, family]) => [`--font_${token}`, quoted(family)]),
  );

/**
 * The table nests tokens under variants, but the variable name puts the token first. Tokens
 * without a family get no variable.
 */
export const user_font_tokens_to_property = (): Record<string, string> =>
  Object.fromEntries(
    Object.entries(get_user_font_tokens()).flatMap(([variant, tokens]) =>
      Object.entries(tokens)
        .filter(([, { font_family }]) => font_family)
        .map(([id, { font_family }]) => [`--font_${id}_${variant}`, quoted(font_family)]),
    ),
  );

/**
 * JSON.stringify adds the quotes and escapes any inside the name.
 */
const quoted = (family: string) => JSON.stringify(family.replace(CUSTOM_FONT_FLAG, ''));

// For the editor.

export const add_user_font_token = (
  name: string,
  description: string,
  variant = 'default',
  font_family = DEFAULT_FAMILY,
): string => add_token('Font', get_user_font_tokens(), variant, { font_family, name, description });

export const delete_user_font_token = (variant: string, token: string): void =>
  delete_token('Font', get_user_font_tokens(), variant, token);
