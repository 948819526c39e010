import { NoAssetReason } from '@/constants/mobile';
import { MINUTE_MS } from '@/constants/time';
import { log } from '@/logger';
import type { AppData, Metadata } from '@/mobile/app_data';
import { ensure_kestro_error, UnexpectedError } from '@/u/shared/errors';
import { is_plain_record } from '@/u/shared/k_object';
import { type AppDataRequest, fetchUserAssets, fetchUserMetadata } from './fetch_user_assets';
import {
  failed_timestamp,
  read_app_data,
  read_metadata,
  type StoredAppData,
  store,
} from './stored_app_data';

export { downloadAsset, evictAssets, getLocalUri } from './cached_files';
export { loadFonts } from './fonts';
export { failTrial, passTrial, startTrial } from './stored_app_data';

const is_older = (metadata: Metadata, than: Metadata) =>
  Number(metadata.timestamp) < Number(than.timestamp);

/** The stored app data, unless the shipped one is newer, as after an update from the store. */
export async function getFilesystemAsset(shipped: Metadata): Promise<StoredAppData | null> {
  try {
    const fsMetadata = await read_metadata();
    return is_older(fsMetadata, shipped) ? null : { fsAppData: await read_app_data(), fsMetadata };
  } catch {
    return null;
  }
}

/** The newer of the stored metadata and the given one. */
export async function getRuntimeMetadata(metadata: Metadata): Promise<Metadata> {
  const stored = await read_metadata().catch(() => metadata);
  return is_older(stored, metadata) ? metadata : stored;
}

/** The server's metadata when it has newer app data, else the given one. */
export async function loadNewAppMetadata(
  data: AppData,
  metadata: Metadata,
  runtimeVersion: string,
  baseUrl?: string,
): Promise<Metadata> {
  return explained('Error downloading new app metadata', data, async () => {
    const known = await known_timestamp(metadata);
    const reply = await fetchUserMetadata(request(data, known, runtimeVersion, baseUrl));
    if (reply === NoAssetReason.NO_BUNDLE || reply === NoAssetReason.UP_TO_DATE) return metadata;
    return Number(reply.timestamp) <= failed_timestamp() ? metadata : reply;
  });
}

/**
 * Downloads newer app data and stores it for the next start. Gives it, or the given data when that
 * is the newest, or null when the server had nothing to give.
 */
export async function loadNewUserAsset(
  data: AppData,
  metadata: Metadata,
  runtimeVersion: string,
  baseUrl?: string,
): Promise<AppData | null> {
  return explained('Error downloading new user assets', data, async () => {
    const known = await known_timestamp(metadata);
    const reply = await fetchUserAssets(request(data, known, runtimeVersion, baseUrl));
    if (reply === NoAssetReason.NO_BUNDLE) return null;
    if (reply === NoAssetReason.UP_TO_DATE) return data;
    const { jsonAsset, jsonMetadata } = reply;
    if (!is_plain_record(jsonAsset)) throw new Error('App data that is no record');
    if (!Number.isFinite(Number(jsonMetadata.timestamp)))
      throw new Error('App data without a time');
    if (known >= Number(jsonMetadata.timestamp)) return null;
    await store(jsonAsset, jsonMetadata);
    return jsonAsset;
  });
}

const LONGEST_WAIT_MS = 15 * MINUTE_MS;
let is_retrying = false;
let next_wait_ms = 1000;

/** Tries in the background, for as long as it takes, until newer app data is stored. */
export async function getNewUserAssetWithRetry(
  data: AppData,
  metadata: Metadata,
  runtimeVersion: string,
): Promise<void> {
  if (is_retrying) return;
  is_retrying = true;
  try {
    let fresh: AppData | null = null;
    while (!fresh) {
      await new Promise((resolve) => setTimeout(resolve, next_wait_ms));
      next_wait_ms = Math.min(next_wait_ms * 5, LONGEST_WAIT_MS);
      fresh = await loadNewUserAsset(data, metadata, runtimeVersion).catch((error) => {
        log(error);
        return null;
      });
    }
  } finally {
    is_retrying = false;
  }
}

/** The newest timestamp that is not worth downloading: what is here, or what has failed here. */
async function known_timestamp(metadata: Metadata): Promise<number> {
  const { timestamp } = await getRuntimeMetadata(metadata);
  return Math.max(Number(timestamp), failed_timestamp());
}

const request = (
  { appjson }: AppData,
  known: number,
  runtimeVersion: string,
  baseUrl?: string,
): AppDataRequest => ({
  appname: appjson._id,
  appVersion: appjson.app_version,
  runtimeVersion,
  currentTimestamp: String(known),
  baseUrl,
});

async function explained<T>(message: string, data: AppData, run: () => Promise<T>): Promise<T> {
  try {
    return await run();
  } catch (error) {
    throw new UnexpectedError(message, {
      appname: data.appjson._id,
      appVersion: data.appjson.app_version,
      error: ensure_kestro_error(error),
    });
  }
}
