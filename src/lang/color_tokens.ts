/*
 * Turns references to colour tokens, such as var(--color_primary_default), into the colours held
 * by the settings or the built-in defaults, and derives display names and CSS variables from the
 * same data. A value is first parsed into token and variant, then looked up, and finally given the
 * opacity written in it. Built-in colours are nested by token and then variant, an author's own by
 * variant and then token, so the look-ups swap their keys. Nothing is cached here: the settings
 * are read again at each look-up.
 */
import {
  CAPTURE_ALPHA,
  COLOR_VARIANTS,
  DEFAULT_COLOR_TOKENS,
  DEFAULT_TOKEN_NAMES_DESCRIPTIONS,
  DEFAULT_USER_COLOR_TOKEN_RGBA,
  MISSING_USER_COLOR_TOKEN_TEXT,
  RGB_VAR_IDENTIFIER,
  TOKEN_NAME,
  VAR_IDENTIFIER,
} from '@/constants/color_tokens';
import { DEFAULT_USER_TOKENS } from '@/constants/user_tokens';
import { token_setting } from '@/lib/token_setting';
import { hexToRGB, is_hex, rgb_to_hex, rgba_to_array } from '@/u/shared/colors';
import { deep_copy, own } from '@/u/shared/k_object';
import { add_token, delete_token, type Token, type Tokens } from './user_tokens';

/** Colours by token and variant. */
type ColorTokens = Record<string, Record<string, string>>;

interface UserColorToken extends Token {
  rgba: string;
}

/**
 * A stored palette replaces the defaults as a whole; tokens missing from it are not filled in from
 * DEFAULT_COLOR_TOKENS.
 */
const get_color_tokens = (): ColorTokens => token_setting('color_tokens') ?? DEFAULT_COLOR_TOKENS;

/**
 * The fallback is a fresh copy, so that adding or deleting a token can't alter the shared
 * defaults.
 */
export const get_user_color_tokens = (): Tokens<UserColorToken> =>
  token_setting('color_tokens_user') ?? deep_copy({}, DEFAULT_USER_TOKENS);

export const is_user_color_token = (token: string): boolean =>
  !Object.hasOwn(DEFAULT_COLOR_TOKENS, token);

export const color_token = (token: string, variant: string) => `var(--color_${token}_${variant})`;
export const font_token = (token: string, variant: string) => `var(--font_${token}_${variant})`;
export const is_color_token = (value: string): boolean => value.includes('var(--color');
export const is_font_token = (value: string): boolean => value.includes('var(--font');

interface TokenVariant {
  variant: string;
  token_set: string;
}

/** The token that a colour names, if it names one. */
export function variable_to_token_variant(value: unknown): TokenVariant | null {
  if (typeof value !== 'string' || !value.includes(VAR_IDENTIFIER)) return null;
  const token = TOKEN_NAME.exec(value)?.[1];
  // The first listed variant found anywhere in the name wins, so the order of COLOR_VARIANTS
  // matters if several fit.
  const variant = COLOR_VARIANTS.find((name) => token?.includes(name));
  if (!token || !variant) return null;
  // From text_default_rgb the variant goes first and the channel suffix next, which leaves text.
  return {
    variant,
    token_set: token.replace(`_${variant}`, '').replace(RGB_VAR_IDENTIFIER, ''),
  };
}

/** The colour of a token as it is stored: that of an author's own token only if none is built in. */
function get_token_color({ token_set, variant }: TokenVariant): string | undefined {
  return (
    own(own(get_color_tokens(), token_set), variant) ??
    own(own(get_user_color_tokens(), variant), token_set)?.rgba
  );
}

/** Puts the token's colour in place of its name. Every other value comes back as it is. */
export function color_property_to_rgba<T>(value: T): T | string {
  const token = variable_to_token_variant(value);
  const color = token && get_token_color(token);
  return color ? override_alpha(color, alpha_of(String(value))) : value;
}

const alpha_of = (color: string) => CAPTURE_ALPHA.exec(color)?.groups?.opacity;

/**
 * Without an opacity the stored colour is kept whole, its own alpha included; otherwise the given
 * opacity takes the place of that alpha.
 */
const override_alpha = (color: string, alpha: string | undefined): string =>
  alpha === undefined ? color : `rgba(${channels_of(color)},${alpha})`;

/** Red, green and blue. Settings hold colours as "rgba(2, 5, 211, 1)", but also as "#0205D3". */
function channels_of(color: string): string {
  if (is_hex(color)) return hexToRGB(color).join(',');
  // Takes the first three parts and stops before the alpha: rgba(9, 23, 71, 1) gives 9, 23, 71
  // with its blanks. Text of another form comes back unchanged.
  return /^rgba?\(([^,]*,[^,]*,[^,)]*)/.exec(color)?.[1] ?? color;
}

export function token_variant_to_properties(
  token: string,
  variant: string,
): Pick<UserColorToken, 'name' | 'description' | 'rgba' | 'deleted'> {
  const built_in = own(DEFAULT_TOKEN_NAMES_DESCRIPTIONS, token);
  if (built_in) {
    const rgba = own(own(get_color_tokens(), token), variant) ?? DEFAULT_USER_COLOR_TOKEN_RGBA;
    return { ...built_in, rgba, deleted: false };
  }
  // An unknown id or variant gets placeholder properties, so callers needn't handle a missing
  // token.
  const { name, description, rgba, deleted } = own(
    own(get_user_color_tokens(), variant),
    token,
  ) ?? {
    name: MISSING_USER_COLOR_TOKEN_TEXT,
    description: MISSING_USER_COLOR_TOKEN_TEXT,
    rgba: DEFAULT_USER_COLOR_TOKEN_RGBA,
    deleted: false,
  };
  return { name, description, rgba, deleted };
}

/** "Primary (#0205D3)" */
export function get_color_token_display(token: string, variant: string, color: string): string {
  const { name } = token_variant_to_properties(token, variant);
  return `${name} (${rgb_to_hex(color).code.toUpperCase()})`;
}

/** Null for a value that names no token. */
export function get_color_token_display_from_variable(value: unknown): string | null {
  const token = variable_to_token_variant(value);
  if (!token) return null;
  const color = get_token_color(token);
  // The value names a token that neither palette has a colour for, which is not the same as naming
  // none.
  if (!color) return 'color token';
  const shown = override_alpha(color, alpha_of(String(value)));
  return get_color_token_display(token.token_set, token.variant, shown);
}

/** The token's colour, with the opacity of the value that names it. */
export function get_color_token_color(value: string, token: string, variant: string): string {
  const { rgba } = token_variant_to_properties(token, variant);
  // A plain variable carries no opacity of its own, so the stored colour is returned as it is.
  if (!value.includes(RGB_VAR_IDENTIFIER)) return rgba;
  return `rgba(${without_blanks(channels_of(rgba))},${rgba_to_array(value)?.at(-1) ?? -1})`;
}

const without_blanks = (text: string) => text.replaceAll(' ', '');

/** The variables of a web page: each token's colour, and its channels for an opacity of their own. */
export function default_color_tokens_to_property(): Record<string, string> {
  // Goes through COLOR_VARIANTS and not the stored keys, so a variant outside that list gets no
  // variables.
  return Object.fromEntries(
    Object.entries(get_color_tokens()).flatMap(([token, colors]) =>
      COLOR_VARIANTS.flatMap((variant) => variables_of(token, variant, colors[variant])),
    ),
  );
}

export function user_color_tokens_to_property(): Record<string, string> {
  return Object.fromEntries(
    Object.entries(get_user_color_tokens()).flatMap(([variant, tokens]) =>
      Object.entries(tokens).flatMap(([id, { rgba }]) => variables_of(id, variant, rgba)),
    ),
  );
}

/**
 * An empty or absent colour gives no pairs, and flatMap then leaves the token out. For rgba(9, 23,
 * 71, 1) the pairs hold that text and 9,23,71.
 */
function variables_of(token: string, variant: string, color?: string): [string, string][] {
  if (!color) return [];
  const name = `--color_${token}_${variant}`;
  const channels = /\d/.test(color) ? without_blanks(channels_of(color)) : '';
  return [
    [name, color],
    [name + RGB_VAR_IDENTIFIER, channels],
  ];
}

/** "Copy of 'Brand'", or with a number that no other copy has. */
export function generate_copy_token_name(
  tokens: Record<string, { name: string }>,
  name: string,
): string {
  const copy = `Copy of '${name}'`;
  let candidate = copy;
  // Reads candidate anew at each call, which lets the loop end. A name that merely contains the
  // candidate counts as taken: with only "Copy of 'Brand' 2" present, the plain copy and number 2
  // are both refused, and the result ends in 3.
  const is_taken = () => Object.values(tokens).some((token) => token.name.includes(candidate));
  for (let count = 2; is_taken(); count++) candidate = `${copy} ${count}`;
  return candidate;
}

// For the editor.

export const add_user_color_token = (
  name: string,
  description: string,
  variant = 'default',
  rgba = DEFAULT_USER_COLOR_TOKEN_RGBA,
): string => add_token('Color', get_user_color_tokens(), variant, { rgba, name, description });

export const delete_user_color_token = (variant: string, token: string): void =>
  delete_token('Color', get_user_color_tokens(), variant, token);
