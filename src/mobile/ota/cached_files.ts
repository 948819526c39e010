import { LOCAL_STORAGE_PREFIXES } from '@/constants/db';
import { WEEK_MS } from '@/constants/time';
import { or_throw } from '@/lib';
import { getAllKeys, getItem, note, removeItem } from '@/mobile/local_storage';
import * as files from '@/platform/files';
import { evict_fonts } from './fonts';

/** Before a file's name: the key under which the time of its last use is kept. */
const LAST_USE = LOCAL_STORAGE_PREFIXES.ASSET_ENTRY;
const KEPT_UNUSED_MS = 4 * WEEK_MS;

/** The text of a file from the app's server, kept on the device from its first use on. */
export async function downloadAsset(server_path: string): Promise<string> {
  const file = server_path.replaceAll('/', '_');
  const text = await files.read(file).catch(async () => {
    const base = or_throw().location.get_server_base();
    await files.download(base + server_path.replace(/^\//, ''), file);
    return files.read(file);
  });
  note(LAST_USE + file, String(Date.now()));
  return text;
}

/** Deletes files that were not used for four weeks, and fonts that the app no longer has. */
export async function evictAssets(fonts: Record<string, string> = {}): Promise<void> {
  for (const key of getAllKeys()) {
    if (!key.startsWith(LAST_USE) || !(Date.now() - Number(getItem(key)) > KEPT_UNUSED_MS))
      continue;
    // A file that can't be deleted now is in nobody's way.
    files.remove(key.slice(LAST_USE.length)).catch(() => {});
    removeItem(key);
  }
  await evict_fonts(fonts);
}

export const getLocalUri = (address: string): string => address;
