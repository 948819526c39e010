import { decode, encode, fromUint8Array, isValid, toUint8Array } from 'js-base64';
import type { AuthorValue } from '@/lang/contracts/values';
import { KestroError } from '@/u/shared/errors';
import { escape_markup } from '@/u/shared/escape_markup';
import { is_plain_record, is_record, json_parse } from '@/u/shared/k_object';

/** In lower case. What stands under one of these keys never leaves in clear, at any depth. */
export const UNLOGGABLE_KEYS: ReadonlySet<string> = new Set([
  'authorization',
  'x-auth-token',
  'x-api-key',
  'cookie',
  'ssn',
  'password',
  'password2',
  'account',
  'old_password',
  'new_password',
  'new_password_again',
  'token',
]);

export const is_unloggable = (key: string): boolean => UNLOGGABLE_KEYS.has(key.toLowerCase());

/** The secrets that a workflow request carries. */
export function extract_bad_values(body: AuthorValue): AuthorValue[] {
  const calls: AuthorValue[] = Array.isArray(body?.calls) ? body.calls : [];
  const secrets = calls.flatMap((call) => call?.client_state?.other_data?.secure_list ?? []);
  const { password, mobile_password_reset_token: token } = body ?? {};
  if (typeof token === 'string') secrets.push(token);
  return typeof password === 'string' && password.length > 3 ? [...secrets, password] : secrets;
}

/** The secrets of every request that the data tells of, be it in an error inside an error. */
export function secrets_in(data: object): AuthorValue[] {
  const met = new Set([data]);
  const secrets: AuthorValue[] = [];
  // The set grows while it is walked, and takes no object twice: an error may hold itself.
  for (const object of met) {
    const members = object instanceof KestroError ? object.args : object;
    if (!Array.isArray(members) && !is_plain_record(members)) continue;
    for (const [name, value] of Object.entries(members)) {
      if (!is_record(value)) continue;
      met.add(value);
      if (name === 'request_data') secrets.push(...extract_bad_values(body_of(value)));
    }
  }
  return secrets;
}

const body_of = ({ data }: Record<string, AuthorValue>) =>
  typeof data === 'string' ? json_parse(data, true) : data;

/** Short secrets show nothing but their length. */
export function mask(secret: string): string {
  if (secret.length < 12) return '*'.repeat(secret.length);
  return `${secret.slice(0, 2)}*****${secret.slice(-2)}`;
}

/** So many bytes of a secret are found within Base64: fewer would be found by chance. */
const LEAST_IN_BASE64 = 6;

/** How a service may quote a secret: as it is, or as a part of a page, of JSON, of an address or a header. */
export function forms_of(secret: string): string[] {
  // Keys are entered as they stand in a header, too.
  const [, scheme = '', bare = ''] = /^(\w+) +(\S{6,})$/.exec(secret) ?? [];
  const pair = /^basic$/i.test(scheme) && isValid(bare) ? decode(bare) : '';
  const texts = [secret, bare, pair, pair.slice(pair.indexOf(':') + 1)].filter(Boolean);
  const forms = texts.flatMap((text) => [
    text,
    escape_markup(text),
    JSON.stringify(text).slice(1, -1),
    ...address_forms(text),
    ...base64_forms(text),
  ]);
  return [...new Set(forms)];
}

function address_forms(text: string): string[] {
  try {
    const escaped = encodeURIComponent(text);
    return [
      escaped,
      escaped.replaceAll('%20', '+'),
      escaped.replace(/%../g, (one) => one.toLowerCase()),
    ];
  } catch {
    // Half of a character has no such form.
    return [];
  }
}

/** Whatever stands around it: three bytes make four letters, so there are three ways to write it. */
function base64_forms(text: string): string[] {
  const bytes = toUint8Array(encode(text));
  if (bytes.length < LEAST_IN_BASE64) return [];
  return [0, 1, 2].flatMap((before) => {
    const written = fromUint8Array(new Uint8Array([...new Uint8Array(before), ...bytes]));
    const whole = written.slice(
      Math.ceil((before * 4) / 3),
      Math.floor(((before + bytes.length) * 4) / 3),
    );
    return [whole, whole.replaceAll('+', '-').replaceAll('/', '_')];
  });
}

const COOKIE_LINES = /^(?:set-)?cookie:.*(?:\r?\n|$)/gim;
const keys = [...UNLOGGABLE_KEYS].join('|');
/** A line of request or reply headers. */
const HEADER_LINES = new RegExp(`^((?:${keys}):[ \\t]*)(.+)`, 'gim');
/** A field of a form or of an address's query: "reset" lets who has it choose a new password. */
const FORM_FIELDS = new RegExp(`((?:^|[?&])(?:${keys}|reset)=)([^&#\\s]+)`, 'gi');
/** A member of a JSON text that broke off, so that it can't be parsed. */
const JSON_MEMBERS = new RegExp(`("(?:${keys})"\\s*:\\s*"?)((?:[^"\\\\]|\\\\.)+)`, 'gi');

/**
 * Gives the function that masks these secrets in a text, and those that their key gives away: the
 * bodies of requests and replies are logged as one text.
 */
export function masker(secrets: readonly AuthorValue[]): (text: string) => string {
  const known = [...new Set(secrets)]
    .flatMap((secret) => (typeof secret === 'string' && secret ? forms_of(secret) : []))
    // A short one that begins a longer one would uncover the rest of it.
    .sort((a, b) => b.length - a.length);

  const mask_text = (text: string): string => {
    let masked = mask_json(text) ?? mask_fields(text);
    for (const secret of known) masked = masked.replaceAll(secret, () => mask(secret));
    return masked;
  };

  function mask_json(text: string): string | undefined {
    if (!/^\s*[[{]/.test(text)) return undefined;
    try {
      return JSON.stringify(
        JSON.parse(text, (key, value) => {
          if (is_unloggable(key) && value !== null) {
            return mask(typeof value === 'string' ? value : JSON.stringify(value));
          }
          return typeof value === 'string' ? mask_text(value) : value;
        }),
      );
    } catch {
      return undefined;
    }
  }
  return mask_text;
}

function mask_fields(text: string): string {
  const masked = (_: string, key: string, secret: string) => key + mask(secret);
  return text
    .replace(COOKIE_LINES, '')
    .replace(HEADER_LINES, masked)
    .replace(FORM_FIELDS, masked)
    .replace(JSON_MEMBERS, masked);
}
