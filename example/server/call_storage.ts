/*
 * Gives calls to outside services a place for files, login secrets and private settings, all kept
 * by the store and files that the caller hands over.
 */
import type { Files } from './files.ts';
import type { Store } from './store.ts';
import type { CallStorage } from './workflows/host.ts';

interface World {
  store: Store;
  files: Files;
  url(): string;
}

/** What calls to outside services leave with the server. */
export function call_storage({ store, files, url }: World): CallStorage {
  const logins = store.kept<string>('login');
  const settings = store.kept<string>('private setting');
  return {
    store_file: (name, type, content) =>
      `${url()}${files.keep(name, type, Buffer.from(content, 'base64'))}`,
    // Writes and reads in one: without a value, or with an empty one, it only reads what is there.
    small(key, value) {
      if (value) logins.put(key, value);
      return logins.get(key);
    },
    private_settings: () => Object.fromEntries(settings.under('')),
    set_private_setting: (name, value) => settings.put(name, value),
  };
}
