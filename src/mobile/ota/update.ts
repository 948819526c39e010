import { log } from '@/logger';
import type { AppData, Metadata } from '@/mobile/app_data';
import { mark_branch, mark_load } from '@/mobile/marks';
import {
  getFilesystemAsset,
  getNewUserAssetWithRetry,
  getRuntimeMetadata,
  loadNewAppMetadata,
  loadNewUserAsset,
} from './assets';

/** App data and what tells how new it is. */
export interface Release {
  data: AppData;
  metadata: Metadata;
}

/** The app data that came over the air last, unless it is older than what shipped. */
export async function stored_release(shipped: Release): Promise<Release | undefined> {
  const stored = await getFilesystemAsset(shipped.metadata);
  return stored ? { data: stored.fsAppData, metadata: stored.fsMetadata } : undefined;
}

/**
 * Gives what asks the server for newer app data, and tells whether the device has some then. It is never
 * rejected. Nothing where none can come, as in a browser without HTTPS, whose page has the newest.
 */
export function look_for_newer({ data, metadata }: Release, runtimeVersion: string) {
  if (data.base_url.startsWith('http:')) return undefined;
  return async (): Promise<boolean> => {
    await loadNewUserAsset(data, metadata, runtimeVersion, data.base_url).catch(log);
    const { timestamp } = await getRuntimeMetadata(metadata);
    return Number(timestamp) > Number(metadata.timestamp);
  };
}

/** Asks the server for newer app data and stores it for the next start. Never rejected. */
export async function update(current: Release, runtimeVersion: string): Promise<void> {
  const { data, metadata } = current;
  const known = [data, metadata, runtimeVersion] as const;
  try {
    mark_load('loadNewAppMetadataStart');
    const newest = await loadNewAppMetadata(...known, data.base_url);
    mark_load('loadNewAppMetadataEnd');
    // What shipped with the app may have been published since.
    const { last_change } = data.appjson;
    const is_running = last_change && String(newest.last_change) === String(last_change);
    if (is_running || Number(newest.timestamp) <= Number(metadata.timestamp)) {
      mark_branch('nothing_newer');
      return;
    }
  } catch (failure) {
    log(failure);
    return;
  }
  try {
    const fresh = await loadNewUserAsset(...known, data.base_url);
    mark_load('loadNewUserAssetEnd');
    mark_branch('downloaded');
    if (!fresh) void retry(...known);
  } catch (failure) {
    log(failure);
    mark_branch('download_failed');
    void retry(...known);
  }
}

async function retry(...known: Parameters<typeof getNewUserAssetWithRetry>): Promise<void> {
  mark_load('getNewUserAssetWithRetryStart');
  try {
    await getNewUserAssetWithRetry(...known);
    mark_load('getNewUserAssetWithRetryEnd');
  } catch (failure) {
    log(failure);
  }
}
