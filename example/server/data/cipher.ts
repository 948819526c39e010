import { createDecipheriv, pbkdf2Sync } from 'node:crypto';
import { database_cipher } from '../../app/cipher.ts';

const { key_secret, iv_secret, salt, iterations } = database_cipher;
const key = pbkdf2Sync(key_secret, salt, iterations, 32, 'md5');
const iv = pbkdf2Sync(iv_secret, salt, iterations, 16, 'md5');

/** The text that a phone enciphered. Throws when it used other secrets. */
export function decipher(base64: string): string {
  const aes = createDecipheriv('aes-256-cbc', key, iv);
  return aes.update(base64, 'base64', 'utf8') + aes.final('utf8');
}
