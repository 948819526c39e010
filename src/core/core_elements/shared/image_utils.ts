import client_config from '@/client_config';
import { or_throw } from '@/lib';
import { get_file_cdn_url, is_file_cdn_url, replace_s3_with_cdn_url } from '@/shared/file_cdn';
import { get_reduced_file_url, type ImageOptions, is_video } from './image_processing';

/** True for an image that is drawn as it stands: only the app's uploaded files are processed. */
export function skip_image_processing(url: string): boolean {
  if (!client_config.image_optimization_service) return true;
  if (url.includes('ignore_imgix') || url.includes('.svg')) return true;
  return !client_config.always_proxy_user_files && !is_file_cdn_url(url);
}

/**
 * The address from which an image is drawn in a box of that size, in pixels. Uploaded files come from
 * the app's own host, and smaller where that helps.
 */
export function optimize_image(
  source: unknown,
  width?: number | null,
  height?: number | null,
  options: ImageOptions = {},
  unchanged = false,
): string | undefined {
  if (typeof source !== 'string') return undefined;
  if (unchanged || /^(?:data:image\/|blob:)/.test(source)) return source;
  const lib = or_throw();
  const stored = replace_s3_with_cdn_url(source, lib.appname());
  if (is_video(stored)) return stored;

  const scheme = stored.startsWith('https://') ? 'https:' : (lib.location.protocol() ?? 'https:');
  const address = stored
    .replace(/^http:\/\//, '')
    .replace(/^https:\/\//, '')
    .replace(/^\/\//, '');
  if (!options.force && skip_image_processing(address)) {
    return `${scheme}//${with_own_host(address, lib.appname())}`;
  }
  if (!lib.is_edit_mode()) options.dpr = pixel_ratio();
  const service = client_config.image_optimization_service;
  return get_reduced_file_url(service, scheme, address, width || null, height || null, options);
}

function with_own_host(address: string, appname: string): string {
  const { user_file_cdn } = client_config;
  return user_file_cdn ? address.replace(user_file_cdn, () => get_file_cdn_url(appname)) : address;
}

/** In quarters, so that few sizes serve all screens. */
function pixel_ratio(): number {
  const ratio = globalThis.window?.devicePixelRatio ?? 1;
  return Math.min(Math.max(Math.floor(ratio * 4) / 4, 0.5), 8);
}
