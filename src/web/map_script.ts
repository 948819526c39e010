/*
 * Brings the maps' script into the page and hands out one key that turns when the script calls
 * back. `load` first waits for the address parameters from `query`, then appends the script
 * element. `loaded` and `is_loading` are shared by all calls: together they keep a second script
 * from being added while one is under way or has arrived.
 */
import { using_kestro_key } from '@/core/core_elements/shared/maps';
import { app_language, format_iso_code_for_browser, get_iso_code } from '@/languages';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { type Key, MakeKey } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';

const SCRIPT = 'https://maps.googleapis.com/maps/api/js';
const CALLBACK = 'initialize_google_map_api';
const TIMEOUT_SECONDS = 30;

/**
 * Kept after a failure, so that a later success turns the very key that earlier callers hold.
 */
let loaded: Key | undefined;
let is_loading = false;

/** Loads the maps' script once. After a failure the next call tries again, also for those who wait. */
export function load_google_map_api(): Key {
  loaded ??= MakeKey(undefined, 'google_map_api_loaded');
  if (!loaded.is_turned() && !is_loading) load(loaded);
  return loaded;
}

function load(key: Key): void {
  is_loading = true;
  // Has to stand on the global object before the script is appended, since the script looks it up
  // by name.
  Object.assign(globalThis, { [CALLBACK]: () => key.turn() });
  // The time limit is for getting the parameters; a failed download is reported by `onerror`.
  run_once(TIMEOUT_SECONDS, query, (error, found) => {
    if (found) {
      add_script(`${SCRIPT}?${found}`);
      return;
    }
    is_loading = false;
    log(error);
  });
}

function query(): URLSearchParams {
  const key: string | undefined = or_throw()
    .app()
    .get_public_setting('general_keys.google_map_key');
  const language = code_of(app_language(true));
  // A condition that is false or empty spreads to nothing, so its parameter is left out of the
  // address.
  return new URLSearchParams({
    v: '3',
    callback: CALLBACK,
    ...(!using_kestro_key() && { libraries: 'places' }),
    ...(language && { language }),
    ...(key?.trim() && { key: key.trim() }),
  });
}

/** Of these the maps know the regions, too. */
const with_region = ['zh_cn', 'zh_tw', 'pt_br', 'pt_pt', 'en_au', 'en_gb', 'fr_ca'];

/**
 * `pt_br` keeps its region, while the ISO code of a language outside the list is cut at the
 * underscore: `de_de` would become `de`.
 */
const code_of = (language: string | null): string | undefined =>
  language && with_region.includes(language)
    ? format_iso_code_for_browser(language)
    : language
      ? get_iso_code(language)?.split('_')[0]
      : undefined;

function add_script(address: string): void {
  const script = document.createElement('script');
  script.src = address;
  script.async = true;
  // Clearing `is_loading` is what lets the next call append a new script.
  script.onerror = () => {
    script.remove();
    is_loading = false;
    log(new UnexpectedError("The maps' script could not be loaded"));
  };
  document.head.append(script);
}
