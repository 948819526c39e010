import { log } from '@/logger';
import type { AppData, Metadata } from '@/mobile/app_data';
import { mark_branch, mark_load } from '@/mobile/marks';
import { getNewUserAssetWithRetry, loadNewAppMetadata, loadNewUserAsset } from './assets';

/** App data and what tells how new it is. */
export interface Release {
  data: AppData;
  metadata: Metadata;
}

/**
 * Asks the server for newer app data and stores it for the next start. Gives what it downloaded, if
 * anything. Never rejected.
 */
export async function update(
  current: Release,
  runtimeVersion: string,
): Promise<AppData | undefined> {
  const { data, metadata } = current;
  const known = [data, metadata, runtimeVersion] as const;
  try {
    mark_load('loadNewAppMetadataStart');
    const newest = await loadNewAppMetadata(...known, data.base_url);
    mark_load('loadNewAppMetadataEnd');
    if (Number(newest.timestamp) <= Number(metadata.timestamp)) {
      mark_branch('nothing_newer');
      return undefined;
    }
  } catch (failure) {
    log(failure);
    return undefined;
  }
  try {
    const fresh = await loadNewUserAsset(...known, data.base_url);
    mark_load('loadNewUserAssetEnd');
    mark_branch('downloaded');
    if (!fresh) void retry(...known);
    return fresh ?? undefined;
  } catch (failure) {
    log(failure);
    mark_branch('download_failed');
    void retry(...known);
    return undefined;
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
