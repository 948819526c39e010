import { or_throw } from '@/lib';
import { canonicalizeLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { get_all_keys } from '@/u/client_storage';
import { remove_entry } from '@/u/client_storage/entries';
import { getKesstroThingPrefix, getResultCachePrefix } from '../storage_prefixes';

/**
 * Runs a function that writes what nobody else has. If the store is full, copies of what the server
 * has make room for it: lists first, then things. Throws what the function throws when all are gone.
 */
export function with_room(write: () => void): void {
  const { appname, app_version } = or_throw().db_instance();
  const copies = [getResultCachePrefix, getKesstroThingPrefix].map((prefix) =>
    prefix(appname, canonicalizeLiveVersion(app_version)),
  );
  for (;;) {
    try {
      write();
      return;
    } catch (failure) {
      const prefix = copies.shift();
      if (!prefix) throw failure;
      for (const key of get_all_keys() ?? []) if (key.startsWith(prefix)) remove_entry(key);
    }
  }
}
