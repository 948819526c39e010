import { log } from '@/logger';
import type { AppData, Metadata } from './app_data';
import { mark_load } from './marks';
import { getNewUserAssetWithRetry, loadNewAppMetadata, loadNewUserAsset } from './ota/assets';

/** App data and what tells how new it is. */
export interface Release {
  data: AppData;
  metadata: Metadata;
}

interface Outcome {
  /** The newest data of the server; the given data when that is the newest. */
  fresh?: AppData | null;
  /** How the search ended, for the log. */
  branch?: string;
}

/** Asks the server for newer app data and stores it for the next start. Never rejected. */
export async function update(current: Release, runtimeVersion: string): Promise<Outcome> {
  const { data, metadata } = current;
  const known = [data, metadata, runtimeVersion] as const;
  try {
    mark_load('loadNewAppMetadataStart');
    const newest = await loadNewAppMetadata(...known, data.base_url);
    mark_load('loadNewAppMetadataEnd');
    if (Number(newest.timestamp) <= Number(metadata.timestamp)) return { branch: '2' };
  } catch (failure) {
    log(failure);
    return {};
  }
  try {
    const fresh = await loadNewUserAsset(...known, data.base_url);
    mark_load('loadNewUserAssetEnd');
    if (!fresh) retry(...known);
    return { fresh, branch: '3' };
  } catch (failure) {
    log(failure);
    retry(...known);
    return { branch: '4' };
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
