import { LOCAL_STORAGE_PREFIXES } from '@/constants/db';

/* Keys of the device's store begin with one of these. Live versions share theirs: pass "live". */

const prefix = (kind: string) => (appname: string, app_version: string) =>
  `${appname}_${app_version}_${kind}`;

export const getKesstroThingPrefix = prefix(LOCAL_STORAGE_PREFIXES.KESTRO_THING);
export const getResultCachePrefix = prefix(LOCAL_STORAGE_PREFIXES.RESULT_CACHE_ENTRY);
export const getResultDependencyPrefix = prefix(LOCAL_STORAGE_PREFIXES.RESULT_DEP_ENTRY);
export const getViewCountPrefix = prefix(LOCAL_STORAGE_PREFIXES.VIEW_COUNT_ENTRY);
export const getOwningViewPrefix = prefix(LOCAL_STORAGE_PREFIXES.OWNING_VIEW_ENTRY);
export const getUnsavedChangePrefix = prefix('unsaved_change_');
/** The user to whom the stored data were sent. */
export const getDataOwnerKey = prefix('data_owner');
