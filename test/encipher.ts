import { createCipheriv, pbkdf2Sync } from 'node:crypto';
import { database_cipher } from '../example/app/cipher.ts';

/** The body in which phones ask the app's database; a text is taken for its JSON. */
export function encipher(body: unknown): { enciphered: string } {
  const { key_secret, iv_secret, salt, iterations } = database_cipher;
  const derive = (secret: string, size: number) =>
    pbkdf2Sync(secret, salt, iterations, size, 'md5');
  const text = typeof body === 'string' ? body : JSON.stringify(body);
  const aes = createCipheriv('aes-256-cbc', derive(key_secret, 32), derive(iv_secret, 16));
  return { enciphered: aes.update(text, 'utf8', 'base64') + aes.final('base64') };
}
