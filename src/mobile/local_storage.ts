import { warn } from '@/logger';
import { open_store } from '@/platform/store';

/**
 * The runtime's one store on the device. It holds JSON texts of the client storage beside raw texts
 * that other modules of the shell write.
 */
export const { getItem, setItem, removeItem, getAllKeys, clear } = open_store('local-storage');

/** Writes what the app can do without: a store that is full costs the note alone. */
export function note(key: string, value: string): void {
  try {
    setItem(key, value);
  } catch (err) {
    warn('The device has no room for a note', { key, err });
  }
}
