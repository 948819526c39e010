import client_config from '@/client_config';
import { SECOND_MS } from '@/constants/time';
import { or_throw } from '@/lib';
import { warn } from '@/logger';
import { error_json } from '@/mobile/error_json';
import * as files from '@/platform/files';
import { register_font } from '@/platform/fonts';

/** Addresses of font files by font key. */
type FontMap = Record<string, string>;

/** The fonts of the platform's own app, "vantor". */
const brand_fonts = (): FontMap =>
  Object.fromEntries(
    ['Kestro Sans', 'Kestro Sans:500', 'Kestro Sans:700'].map((key) => [
      key,
      `https://${client_config.cdn_host}/fonts/${file_name(key)}`,
    ]),
  );

const DIRECTORY = 'fonts';
const file_name = (key: string) => `${key.replace(/[ :]/g, '')}.ttf`;

/** An app without its fonts is still the app, and must not look broken while it waits for them. */
const LONGEST_WAIT_MS = 5 * SECOND_MS;

let of_app: Promise<void> | undefined;

/** Loads those of the running app at the first call. */
export const fonts_of_app = (): Promise<void> => (of_app ??= loadFonts(globalThis.app_fonts));

/**
 * Downloads the fonts that are not on the device yet, and registers all under their keys. Resolves
 * after the longest wait at the latest; a font that arrives later is registered then.
 */
export async function loadFonts(fonts?: FontMap): Promise<void> {
  await files.make_directory(DIRECTORY).catch((error) => {
    warn('Error creating directory', { error: error_json(error) });
  });
  const wanted = { ...(or_throw().appname() === 'vantor' && brand_fonts()), ...fonts };
  const loaded = Object.entries(wanted).map(async ([key, uri]) => {
    const file = await local_address(key, uri).catch((error) =>
      report('error downloading font; skipping', { err: error_json(error), uri, key }),
    );
    if (!file || !fonts) return;
    await register_font(key, file).catch((err) => report('Error loading fonts', { err }));
  });
  const too_late = new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT_MS));
  await Promise.race([Promise.all(loaded), too_late]);
}

/** Without a network nothing else was to be expected. */
function report(message: string, data: Record<string, unknown>): void {
  if (or_throw().location.is_online()) warn(message, data);
}

async function local_address(key: string, uri: string): Promise<string> {
  if (key.includes('/') || key.includes('..')) throw new Error('A font key names no other place');
  const file = `${DIRECTORY}/${file_name(key)}`;
  if (!(await files.exists(file))) await files.download(encodeURI(uri), file);
  return files.address_of(file);
}

/** Deletes the files of fonts that are not in the map. */
export async function evict_fonts(fonts: FontMap): Promise<void> {
  const kept = new Set(Object.keys({ ...brand_fonts(), ...fonts }).map(file_name));
  for (const name of await files.list(DIRECTORY)) {
    if (!kept.has(name)) files.remove(`${DIRECTORY}/${name}`).catch(() => {});
  }
}
