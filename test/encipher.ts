import { createCipheriv, pbkdf2Sync } from 'node:crypto';
import { database_cipher } from '../example/app/cipher.ts';

/** The body in which phones ask the app's database. */
export function encipher(body: unknown): { enciphered: string } {
  const { key_secret, iv_secret, salt, iterations } = database_cipher;
  const derive = (secret: string, size: number) =>
    pbkdf2Sync(secret, salt, iterations, size, 'md5');
  const aes = createCipheriv('aes-256-cbc', derive(key_secret, 32), derive(iv_secret, 16));
  return { enciphered: aes.update(JSON.stringify(body), 'utf8', 'base64') + aes.final('base64') };
}
