/*
 * Puts a small interface before the library's key-value stores, one for each id, which the
 * browser's form fulfils too.
 */
import { createMMKV } from 'react-native-mmkv';

/** A synchronous store of texts that outlives the process. */
export interface Store {
  getItem(key: string): string | undefined;
  setItem(key: string, value: string): void;
  removeItem(key: string): void;
  getAllKeys(): string[];
  /**
   * Empties the store of this id alone; others keep their entries.
   */
  clear(): void;
}

export function open_store(id: string): Store {
  const store = createMMKV({ id });
  return {
    getItem: (key) => store.getString(key),
    setItem: (key, value) => store.set(key, value),
    removeItem: (key) => {
      store.remove(key);
    },
    getAllKeys: () => store.getAllKeys(),
    clear: () => store.clearAll(),
  };
}
