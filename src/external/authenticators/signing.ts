/*
 * Makes two kinds of signature. `signed_assertion` builds a JWT and leaves the RSA signing to the
 * server's `call_host`, while `sign_by_oauth1` computes an HMAC itself and writes it into the
 * request's `Authorization` header. For the latter, `signature_base` brings method, address and
 * fields into the one form that the provider can rebuild from what it receives.
 */
import { hmac } from '@noble/hashes/hmac.js';
import { sha1 } from '@noble/hashes/legacy.js';
import { encode, fromUint8Array } from 'js-base64';
import type { CallRequest } from '@/lang/contracts/service';
import { or_throw } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { fixedEncodeURIComponent } from '@/u/shared/k_string';

/** How a provider knows an assertion: the grant type of its request. */
export const JWT_GRANT = 'urn:ietf:params:oauth:grant-type:jwt-bearer';

/** A claim that the private key has signed. */
export function signed_assertion(claims: object, private_key: string, header: object = {}): string {
  const { call_host } = or_throw();
  if (!call_host) throw new UnexpectedError('Only the app’s server signs');
  const parts = [{ alg: 'RS256', typ: 'JWT', ...header }, claims];
  // The flag asks for the URL-safe alphabet without padding, as a JWT needs. The signature covers
  // exactly this text, so it must not be serialized again.
  const text = parts.map((part) => encode(JSON.stringify(part), true)).join('.');
  return `${text}.${call_host.sign(text, private_key)}`;
}

interface OAuth1Keys {
  consumer: string;
  consumer_secret: string;
  token?: string;
  token_secret?: string;
}

/** Signs the request by OAuth 1 (RFC 5849). What it is sent with must be complete but for this. */
export function sign_by_oauth1(
  request: CallRequest,
  { consumer, consumer_secret, token, token_secret = '' }: OAuth1Keys,
  more: Record<string, string> = {},
): void {
  // These fields are both signed and sent, so the nonce and the time are fixed once here. Entries
  // of `more` win over those above.
  const oauth: Record<string, string> = {
    oauth_consumer_key: consumer,
    oauth_nonce: UUID(),
    oauth_signature_method: 'HMAC-SHA1',
    oauth_timestamp: String(Math.floor(Date.now() / 1000)),
    oauth_version: '1.0',
    ...(token && { oauth_token: token }),
    ...more,
  };
  // The `&` stays even without a token secret: `app secret` alone gives `app%20secret&`.
  const key = `${percent(consumer_secret)}&${percent(token_secret)}`;
  const text = signature_base(request, oauth);
  const signature = fromUint8Array(hmac(sha1, utf8(key), utf8(text)));
  const fields = Object.entries({ ...oauth, oauth_signature: signature });
  const header = fields.map(([name, value]) => `${percent(name)}="${percent(value)}"`).join(', ');
  request.headers = { ...request.headers, Authorization: `OAuth ${header}` };
}

/** Signatures are compared, so the digits of an escape have one form. */
const percent = (text: string) => fixedEncodeURIComponent(text).replaceAll('%2a', '%2A');
const utf8 = (text: string) => new TextEncoder().encode(text);

const FORM = 'application/x-www-form-urlencoded';

function signature_base(request: CallRequest, oauth: Record<string, string>): string {
  const { url = '', method = 'get', qs, data, body, headers } = request;
  const { protocol, host, pathname, searchParams } = new URL(url);
  const is_form = Object.entries(headers ?? {}).some(
    ([name, type]) => /^content-type$/i.test(name) && type.startsWith(FORM),
  );
  // For these methods the data count as part of the query, so they are signed; for others only a
  // form body is.
  const in_address = /^(get|delete)$/i.test(method) ? data : undefined;
  const fields = [
    ...searchParams,
    ...Object.entries({ ...qs, ...in_address, ...oauth }),
    ...(is_form && typeof body === 'string' ? new URLSearchParams(body) : []),
  ];
  // Sorting comes after escaping, by name and then by value, since a different order would give a
  // different signature.
  const pairs = fields
    .map(([name, value]) => [percent(name), percent(String(value ?? ''))] as const)
    .sort(([a, x], [b, y]) => compare(a, b) || compare(x, y))
    .map((pair) => pair.join('='));
  // `host` leaves out a default port, and the query is left out because its pairs are already
  // among the fields.
  const address = `${protocol}//${host}${pathname}`;
  return [method.toUpperCase(), percent(address), percent(pairs.join('&'))].join('&');
}

/**
 * Compares by code units, not by the rules of a language, so the order is the same on every
 * machine.
 */
const compare = (a: string, b: string): number => (a < b ? -1 : Number(a > b));
