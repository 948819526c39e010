/*
 * Encrypts a value as JSON with AES-256-GCM under a key hashed from a text, and opens it with that
 * same text.
 */
import { createCipheriv, createDecipheriv, hash, randomBytes } from 'node:crypto';

const key_of = (text: string) => hash('sha256', `sealed by ${text}`, 'buffer');

/** Nobody reads the value who doesn't know the text: the store doesn't hold that. */
export function seal(value: unknown, text: string): string {
  const iv = randomBytes(12);
  const aes = createCipheriv('aes-256-gcm', key_of(text), iv);
  const content = Buffer.concat([aes.update(JSON.stringify(value)), aes.final()]);
  return Buffer.concat([iv, aes.getAuthTag(), content]).toString('base64');
}

export function unseal(sealed: string, text: string): unknown {
  const bytes = Buffer.from(sealed, 'base64');
  const aes = createDecipheriv('aes-256-gcm', key_of(text), bytes.subarray(0, 12));
  // Bytes 0 to 11 are the iv, 12 to 27 the tag, the rest the content. With another text final
  // throws, before anything is parsed.
  aes.setAuthTag(bytes.subarray(12, 28));
  return JSON.parse(aes.update(bytes.subarray(28), undefined, 'utf8') + aes.final('utf8'));
}
