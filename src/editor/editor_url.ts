/*
 * Reads the editor's address into an EditorAddress and picks the version to open when the address
 * names none. parseUrl takes the address apart and asks getDefaultVersion, which may make a key
 * and keep it in localStorage, so reading an address can also write to the browser's storage.
 */
import client_config from '@/client_config';
import { LIVE_VERSION, TEST_VERSION } from '@/constants/locations';
import { is_hardcoded, is_local_editable } from '@/shared/special_apps';
import { UUID } from '@/u/shared/ids';

/** Which app the author has opened, and where in it. */
export interface EditorAddress {
  app_id: string | undefined;
  version: string | undefined;
  type: string;
  name: string | null;
  edit: boolean;
  tab: string | null;
  app_type: string | undefined;
}

/**
 * Drops all but letters, digits, hyphens and underscores: "my app!" becomes "myapp". Null becomes
 * undefined.
 */
const clean = (text: string | null | undefined) => text?.replace(/[^-_a-z0-9]/gi, '');

export function parseUrl(address: string): EditorAddress {
  const query = new URL(address).searchParams;
  const app_id = clean(query.get('id'));
  const edit = query.has('edit');
  return {
    app_id,
    version: clean(query.get('version') ?? getDefaultVersion(app_id, edit)),
    type: query.get('type') ?? 'page',
    name: query.get('name'),
    edit,
    tab: query.get('tab'),
    app_type: query.get('app_type')?.toLowerCase(),
  };
}

export const readUrl = (): EditorAddress => parseUrl(document.location.href);

export const getCurrentTab = (): string | null =>
  new URLSearchParams(window.location.search).get('tab');

/** What opens when the address names no version. */
export function getDefaultVersion(app_id: string | undefined, edit: boolean): string | undefined {
  if (!app_id) return undefined;
  const reads_hardcoded = edit || client_config.read_private_hardcode_apps;
  // This comes before the question of local editing, so an app that passes both tests opens live.
  if (reads_hardcoded && is_hardcoded(app_id)) return LIVE_VERSION;
  return is_local_editable(app_id) ? private_version() : TEST_VERSION;
}

const PRIVATE_VERSION = 'private_version_key';

/** This browser's own version of an app that is edited in its files. */
function private_version(): string {
  // A key is made only once and then written back, which keeps this browser on the same version at
  // later visits.
  const key = localStorage.getItem(PRIVATE_VERSION) || UUID();
  localStorage.setItem(PRIVATE_VERSION, key);
  return client_config.private_version_prefix + key;
}
