import type { AppData, Metadata } from '@/mobile/app_data';
import { getItem, note, removeItem } from '@/mobile/local_storage';
import * as files from '@/platform/files';
import { is_plain_record } from '@/u/shared/k_object';
import { from_stored_form, to_stored_form } from './stored_form';

/*
 * The app data that came over the air last, and its trial: until a start has drawn a view with it,
 * it may be broken, and nothing but this memory keeps the next start from breaking on it again.
 *
 * Data that have drawn a view are set aside when newer ones take their place, and come back when
 * those fail: the shipped data may be months old.
 */

const DATA_FILE = 'userAsset.txt';
const METADATA_FILE = 'assetMetadata.txt';
const PROVEN_DATA_FILE = 'provenAsset.txt';
const PROVEN_METADATA_FILE = 'provenMetadata.txt';

/** The timestamp of the newest app data that failed: only newer data is taken from now on. */
const FAILED_KEY = 'failed_app_data';
/** The timestamp of the stored data, if it has drawn a view. */
const PROVEN_KEY = 'proven_app_data';
/** How many starts have run the stored data without drawing a view. */
const STARTS_KEY = 'undrawn_starts';
const STARTS_ALLOWED = 2;

export interface StoredAppData {
  fsAppData: AppData;
  fsMetadata: Metadata;
}

export const failed_timestamp = (): number =>
  Number(getItem(FAILED_KEY) ?? Number.NEGATIVE_INFINITY);

/** Rejects when there is none, or when it failed before and could not be deleted. */
export async function read_metadata(): Promise<Metadata> {
  const metadata: Metadata = JSON.parse(await files.read(METADATA_FILE));
  const has_failed = Number(metadata.timestamp) <= failed_timestamp();
  if (has_failed && !is_proven(metadata)) throw new Error('This app data has failed');
  return metadata;
}

const is_proven = ({ timestamp }: Metadata): boolean => getItem(PROVEN_KEY) === String(timestamp);

/** Rejects when there is none. What is no app data at all has failed before it is tried. */
export async function read_app_data(): Promise<AppData> {
  const data = from_stored_form(await files.read(DATA_FILE));
  if (is_plain_record(data)) return data;
  tried = await read_metadata();
  await failTrial();
  throw new Error('The stored app data is no record');
}

/** The data goes first: data newer than its metadata says is only downloaded once more. */
export async function store(data: AppData, metadata: Metadata): Promise<void> {
  const last = await read_metadata().catch(() => undefined);
  if (last && is_proven(last)) {
    await copy(DATA_FILE, PROVEN_DATA_FILE);
    await copy(METADATA_FILE, PROVEN_METADATA_FILE);
  }
  await files.write(DATA_FILE, to_stored_form(data));
  await files.write(METADATA_FILE, JSON.stringify(metadata));
  removeItem(STARTS_KEY);
}

/** What this process tries. Newer data may be stored before it fails. */
let tried: Metadata | undefined;

/**
 * To be called before the stored app data is applied. False: it had its chances, is deleted, and
 * must not be used.
 */
export async function startTrial(): Promise<boolean> {
  tried = await read_metadata().catch(() => undefined);
  const starts = Number(getItem(STARTS_KEY) ?? 0);
  if (!tried || starts >= STARTS_ALLOWED) {
    await failTrial();
    return false;
  }
  note(STARTS_KEY, String(starts + 1));
  return true;
}

/** To be called when the first view is drawn. */
export function passTrial(): void {
  removeItem(STARTS_KEY);
  if (tried) note(PROVEN_KEY, String(tried.timestamp));
}

/**
 * To be called when what is tried can't be applied: deletes it, and remembers not to take it again.
 * The data that it had replaced are the stored ones from now on, if they have drawn a view.
 */
export async function failTrial(): Promise<void> {
  if (tried) {
    note(FAILED_KEY, String(Math.max(Number(tried.timestamp), failed_timestamp())));
    if (is_proven(tried)) removeItem(PROVEN_KEY);
  }
  const failed = tried?.timestamp;
  tried = undefined;
  removeItem(STARTS_KEY);
  // The note of the failure may not have been kept.
  const is_newer = await read_metadata().then(
    ({ timestamp }) => timestamp !== failed,
    () => false,
  );
  if (!is_newer) await bring_back().catch(remove_all);
}

async function bring_back(): Promise<void> {
  const { timestamp }: Metadata = JSON.parse(await files.read(PROVEN_METADATA_FILE));
  await copy(PROVEN_DATA_FILE, DATA_FILE);
  await copy(PROVEN_METADATA_FILE, METADATA_FILE);
  await files.remove(PROVEN_METADATA_FILE);
  note(PROVEN_KEY, String(timestamp));
}

async function remove_all(): Promise<void> {
  // What can't be deleted now is never used again: it has failed, or its metadata is unreadable.
  const remove = (file: string) => files.remove(file).catch(() => {});
  await Promise.all([METADATA_FILE, DATA_FILE, PROVEN_DATA_FILE].map(remove));
}

const copy = async (from: string, to: string) => files.write(to, await files.read(from));
