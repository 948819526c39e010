import { NoAssetReason } from '@/constants/mobile';
import { or_throw } from '@/lib';
import { fetch_whole } from '@/lib/silence';
import { Location } from '@/locations';
import type { AppData, Metadata } from '@/mobile/app_data';
import { canonicalizeLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { is_vantor_hostname } from '@/util';

export interface AppDataRequest {
  appname: string;
  appVersion: string;
  /** The runtime version that the host was built for. */
  runtimeVersion: string;
  /** The newest timestamp known on the device. */
  currentTimestamp: string;
  /** Without one, the address of the running app. */
  baseUrl?: string;
}

export interface Package {
  jsonAsset: AppData;
  jsonMetadata: Metadata;
}

const METADATA_TIMEOUT_MS = 10000;

export async function fetchUserMetadata(
  request: AppDataRequest,
): Promise<Metadata | NoAssetReason> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const too_late = new Promise<NoAssetReason>((resolve) => {
    timer = setTimeout(resolve, METADATA_TIMEOUT_MS, NoAssetReason.NO_BUNDLE);
  });
  const reply = get<Metadata>('app-metadata', 'user metadata', request);
  return Promise.race([reply, too_late]).finally(() => clearTimeout(timer));
}

export const fetchUserAssets = (request: AppDataRequest): Promise<Package | NoAssetReason> =>
  get('user-assets', 'user assets', request);

export const fetchLocalUserAssets = (request: AppDataRequest): Promise<Package | NoAssetReason> =>
  get('local-user-assets', 'user assets', request);

async function get<T>(
  kind: string,
  label: string,
  request: AppDataRequest,
): Promise<T | NoAssetReason> {
  const address = address_of(kind, request);
  if (!is_secure(address)) return NoAssetReason.NO_BUNDLE;
  const { response, parts } = await fetch_securely(address);
  if (!response.ok) {
    throw new Error(`Failed to fetch ${label} with status code ${response.status}`);
  }
  const decoder = new TextDecoder();
  const text = parts.map((part) => decoder.decode(part, { stream: true })).join('');
  return JSON.parse(text + decoder.decode());
}

type Reply = Awaited<ReturnType<typeof fetch_whole>>;

/**
 * App data carries code. So redirects are followed one by one: on a connection without HTTPS, even
 * one in the middle, anybody could send us on to code of their own.
 */
async function fetch_securely(address: string, redirects_left = 5): Promise<Reply> {
  const reply = await fetch_whole(address, { redirect: 'manual' });
  const { response } = reply;
  const next = redirects_left && response.status >= 300 && response.headers.get('location');
  // Some engines follow redirects whatever they are told, and then name the last address.
  const last = next ? new URL(next, address).href : response.url || address;
  if (!is_secure(last)) throw new Error(`Redirected away from HTTPS, to ${last}`);
  return next ? fetch_securely(last, redirects_left - 1) : reply;
}

const is_secure = (address: string) => new URL(address).protocol === 'https:';

function address_of(kind: string, request: AppDataRequest): string {
  const location = request.baseUrl ? new Location(request.baseUrl) : or_throw().location;
  const { domain } = location.get_pieces();
  return location.format_pieces({
    // An app that has its own address has its server there.
    ...(domain && !is_vantor_hostname(domain) && { domain }),
    appname: request.appname,
    app_version: canonicalizeLiveVersion(request.appVersion),
    version_explicit: 'default',
    path: ['api', '1.1', 'mobile', kind],
    query: {
      runtimeVersion: request.runtimeVersion,
      currentTimestamp: request.currentTimestamp,
    },
  });
}
