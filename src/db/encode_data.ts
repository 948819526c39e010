import { cbc } from '@noble/ciphers/aes.js';
import { md5 } from '@noble/hashes/legacy.js';
import { pbkdf2 } from '@noble/hashes/pbkdf2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { fromUint8Array } from 'js-base64';
import client_config, { type DatabaseCipher } from '@/client_config';
import { UnexpectedError } from '@/u/shared/errors';

/** What is posted in place of a request to the app's database. */
export interface Envelope {
  enciphered: string;
}

/** The server knows the same secrets and reads the request. */
export function encode_data(request: object, appname: string): Envelope {
  const { database_cipher } = client_config;
  if (!database_cipher) {
    throw new UnexpectedError('No database_cipher is configured for the data of the app', {
      appname,
    });
  }
  return { enciphered: encipher(database_cipher, JSON.stringify(request)) };
}

function encipher(cipher: DatabaseCipher, text: string): string {
  const { key, iv } = derive(cipher);
  return fromUint8Array(cbc(key, iv).encrypt(utf8ToBytes(text)));
}

interface Derived {
  key: Uint8Array;
  iv: Uint8Array;
}
const derived = new WeakMap<DatabaseCipher, Derived>();

/** For a moment in which nobody waits: the first request is sent at once then. */
export function prepare_cipher(): void {
  const { database_cipher } = client_config;
  try {
    if (database_cipher) encipher(database_cipher, '');
  } catch {
    // A faulty one fails again with the first request, which tells of it.
  }
}

/** It takes its time, so it is done once. */
function derive(cipher: DatabaseCipher): Derived {
  let found = derived.get(cipher);
  if (!found) {
    const { key_secret, iv_secret, salt, iterations: c } = cipher;
    found = {
      key: pbkdf2(md5, key_secret, salt, { c, dkLen: 32 }),
      iv: pbkdf2(md5, iv_secret, salt, { c, dkLen: 16 }),
    };
    derived.set(cipher, found);
  }
  return found;
}
