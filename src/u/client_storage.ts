import { LocalStorageKey } from '@/constants/local_storage_keys';
import { info } from '@/logger';
import type { Epoch } from '@/monitoring/performance';
import { is_development } from '@/shared/environment_utilities';
import { global_clipboard_put } from './client_storage/clipboard';
import { browser_store, remove_entry, uses_fallback } from './client_storage/entries';
import { type WriteOptions, write_entry } from './client_storage/write';
import { ensure_kestro_error } from './shared/errors';
import { LUID } from './shared/ids';
import { is_edit_mode, on_native_app } from './shared/run_environment';

export {
  approve_global_clipboard,
  clipboard_script,
  handle_clipboard_message,
  initialize_global_clipboard,
} from './client_storage/clipboard';
export {
  cookies_enabled,
  createCookie,
  eraseCookie,
  get_all_cookies,
  readCookie,
  rebuild_cookies,
} from './client_storage/cookies';
export { copy_on_click } from './client_storage/copy_on_click';
export { events } from './client_storage/write';

/** Small JSON values under text keys, kept on the device. */
export function local_storage_put(
  key: string,
  data: unknown,
  show_warning = false,
  skip_global = false,
  skip_key_check = false,
): void {
  if (!skip_key_check) check_key(key);
  local_storage_put_object({ key, data, show_warning, skip_global });
}

export function local_storage_put_object(
  entry: { key: string; data: unknown; skip_global?: boolean } & WriteOptions,
): void {
  const { key, data, skip_global, ...options } = entry;
  if (!skip_global && is_edit_mode() && key.includes('clipboard')) global_clipboard_put(key, data);
  write_entry(key, data, options);
}

/** The stored value; null when there is none or it can't be read. Never throws. */
export function local_storage_get(key: string, skip_key_check = false): unknown {
  return read(() => {
    if (!skip_key_check) check_key(key);
    if (uses_fallback())
      return JSON.parse((local_storage_fallback('get', key) as string) ?? 'null');
    const store = browser_store();
    if (store) return JSON.parse(store.getItem(key) ?? 'null');
    info('no local storage present');
    return null;
  }, null);
}

export function get_all_keys(): string[] | undefined {
  return read(() => {
    if (uses_fallback()) return local_storage_fallback('allKeys') as string[];
    const store = browser_store();
    if (store) return Object.keys(store);
    info('no local storage present');
    return undefined;
  }, undefined);
}

function read<T>(from_store: () => T, otherwise: T): T {
  try {
    return from_store();
  } catch (error) {
    info('cannot read local storage', { error: ensure_kestro_error(error) });
    return otherwise;
  }
}

/** Keeps a value to be retrieved once, and gives the key to do so. */
export function local_data_store(data: unknown, show_warning = false): string {
  const key = LUID();
  local_storage_put(key, data, show_warning, false, true);
  return key;
}

export function local_data_retrieve(key: string): unknown {
  const data = local_storage_get(key, true);
  remove_entry(key);
  return data;
}

/** Whether a browser's own store takes entries; no phone has one. */
export function local_storage_is_available(): boolean {
  const store = browser_store();
  if (!store) return false;
  const key = LUID();
  try {
    store.setItem(key, 'testing-localstorage');
    store.removeItem(key);
    return true;
  } catch {
    return false;
  }
}

const known_keys = new Set<string>(Object.values(LocalStorageKey));

function check_key(key: string): void {
  if (is_development() && !known_keys.has(key)) {
    throw new Error(`Invalid storage key: ${key}. Must use LocalStorageKey enum.`);
  }
}

/**
 * The browser's store of one visit. Those who use it cope with a phone, which has none, and with a
 * browser that keeps nothing: in a frame of a private window, say.
 */
export const session_storage: Storage | undefined = read(
  () => (on_native_app() ? undefined : globalThis.sessionStorage),
  undefined,
);

let active_epoch: Epoch | undefined;

/** The performance epoch that is measured now; every request names it. */
export const get_active_epoch = () => active_epoch;
export const set_active_epoch = (epoch?: Epoch): void => {
  active_epoch = epoch;
};
