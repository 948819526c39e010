/*
 * Turns a text into the format that an author picked by its type: phone and social security
 * numbers, URL encoding, a hash or a signature. One table maps types to functions, another to
 * captions. Input that doesn't fit comes back unchanged or as a message in place of the result,
 * without an error being thrown here.
 */
import { hmac } from '@noble/hashes/hmac.js';
import { sha1 } from '@noble/hashes/legacy.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { fromUint8Array } from 'js-base64';
import { type InputMask, masks } from '@/core/core_elements/shared/input_masks';
import type { AuthorValue } from '@/lang/contracts/values';
import { digest } from '@/u/shared/digest';
import { own } from '@/u/shared/k_object';
import { cast_to_string } from '@/u/shared/k_string';
import { on_server } from '@/u/shared/run_environment';
import { encode_uri_component } from '@/u/shared/uri';

type Properties = Record<string, AuthorValue>;

const format_names = new Map([
  ['url_encode', 'URL'],
  ['md5_hash', 'MD5 hash'],
  ['hmac', 'HMAC SHA256 digest'],
  ['hmac_sha1', 'HMAC SHA1 digest'],
]);
/**
 * Types without a name here take the caption of the input mask of that type, and failing that the
 * type itself.
 */
export const format_name = (type: string) =>
  format_names.get(type) ?? own<InputMask>(masks, type)?.caption ?? type;

const formats = new Map<string, (text: string, properties: Properties) => string>([
  ['us_phone', us_phone],
  ['us_ssn', (text) => (text.length === 9 ? cut(text, 3, '-', 5, '-') : text)],
  [
    'url_encode',
    (text, { replace_space }) =>
      encode_uri_component(replace_space ? text.replace(/\s/g, '+') : text),
  ],
  ['md5_hash', (text) => digest(text)],
  ['hmac', (text, properties) => sign(sha256, text, properties)],
  ['hmac_sha1', (text, properties) => sign(sha1, text, properties)],
]);

export function format_text(text: string, properties: Properties): string {
  const write = formats.get(properties.formatting_type);
  if (write) return write(text, properties);
  return `unrecognized format type: ${properties.formatting_type}`;
}

/** "(555) 123-4567", with the country's digit in front when there is one. */
function us_phone(text: string): string {
  // The rest has ten characters, so this recurs just once: "15551234567" gives "1 (555) 123-4567".
  // Lengths other than 10 and 11 are returned as they are.
  if (text.length === 11) return `${text[0]} ${us_phone(text.slice(1))}`;
  return text.length === 10 ? `(${cut(text, 3, ') ', 6, '-')}` : text;
}

/**
 * Both positions count in the original text, not in the result: "123456789" cut at 3 and 5 with
 * hyphens gives "123-45-6789".
 */
function cut(text: string, first: number, a: string, second: number, b: string): string {
  return text.slice(0, first) + a + text.slice(first, second) + b + text.slice(second);
}

function sign(
  hash: typeof sha256 | typeof sha1,
  text: string,
  { hmac_key, encode_b64 }: Properties,
): string {
  // This and the next case return their message as the formatted text, so a caller can't tell it
  // from a digest by type.
  if (!on_server()) return 'HMAC Digest computation on the client';
  if (!hmac_key) return 'HMAC Secret missing';
  const signature = hmac(hash, utf8ToBytes(cast_to_string(hmac_key)), utf8ToBytes(text));
  // Hexadecimal unless base64 is asked for: with SHA-256 that is 64 characters against 44.
  return encode_b64 ? fromUint8Array(signature) : bytesToHex(signature);
}
