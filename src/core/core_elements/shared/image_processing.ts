import type { AuthorValue } from '@/lang/contracts/values';
import * as logger from '@/logger';
import { format_query } from '@/shared/url_parts';
import { rgb_to_hex } from '@/u/shared/colors';
import { fixedEncodeURIComponent } from '@/u/shared/k_string';

/** By their names in a query. */
export interface ImageOptions {
  /** "max" fits the image into its box, "crop" fills the box, "facearea" shows a face. */
  fit?: string;
  auto?: string;
  /** Device pixels per pixel. */
  dpr?: number;
  q?: number;
  fm?: string;
  /** Processes an image that would be drawn as it stands. Never sent. */
  force?: boolean;
}

type Size = number | string | null | undefined;

const video = /\.(?:mov|mp4|mkv|avi|flv|webm)$/i;
export const is_video = (address: string): boolean => video.test(address);

/**
 * An image in a size that the element needs. The image's own host resizes it, unless it is of a kind
 * or has effects that only the processing service knows. The address comes without its scheme.
 */
export function get_reduced_file_url(
  service: string,
  scheme: string | undefined,
  address: string,
  width?: Size,
  height?: Size,
  options: ImageOptions = {},
): string {
  if (is_video(address)) return address;
  if (Number.isNaN(width) || Number.isNaN(height)) {
    logger.warn('Picture with NaN dimensions', { src: address, width, height, options });
  }
  const [w, h] = round_up(number_of(width), number_of(height));
  const [path = '', query = ''] = split_at(address, '?');
  const given = Object.entries(options).filter(([, value]) => value != null);
  const parameters = new Map<string, unknown>([
    ['w', w],
    ['h', h],
    ['auto', 'compress'],
    ...given,
    ...new URLSearchParams(query),
  ]);
  if (!parameters.get('fit')) parameters.set('fit', 'max');
  const protocol = scheme ?? 'https:';
  return (
    resized_by_host(`${protocol}//${address}`, w, h, parameters) ??
    get_imgix_url(service, protocol, path, parameters)
  );
}

function split_at(text: string, separator: string): [before: string, after?: string] {
  const at = text.indexOf(separator);
  return at < 0 ? [text] : [text.slice(0, at), text.slice(at + 1)];
}

const number_of = (size: Size): number | undefined => (Number(size) > 0 ? Number(size) : undefined);

/** Few sizes serve all elements. The height follows the width, so that the box keeps its shape. */
function round_up(
  width: number | undefined,
  height: number | undefined,
): [number | undefined, number | undefined] {
  const w = width && normalize_size(width);
  if (!w || !height) return [w, height && normalize_size(height)];
  return [w, Math.round((height * w) / width)];
}

/** The next power of two, or one and a half of one, behind the size and a tenth of it. */
function normalize_size(size: number): number {
  const least = size * 1.1;
  const power = 2 ** Math.floor(Math.log2(least));
  return least >= 1.5 * power ? 2 * power : 1.5 * power;
}

const unknown_kinds = /\.(?:ai|avif|bmp|eps|heic|dng|ico|oga|pdf|psd|tiff?)$/i;
const unknown_options = ['fm', 'facepad', 'blur', 'mask', 'px', 'sepia', 'mono'];
const fits = new Map<unknown, string>([
  ['max', 'contain'],
  ['crop', 'cover'],
]);

function resized_by_host(
  address: string,
  width: number | undefined,
  height: number | undefined,
  parameters: Map<string, unknown>,
): string | undefined {
  const url = parse(address);
  const fit = fits.get(parameters.get('fit'));
  if (!url || unknown_kinds.test(url.pathname) || !fit) return undefined;
  if (parameters.get('auto') !== 'compress') return undefined;
  if (unknown_options.some((name) => parameters.has(name))) return undefined;

  const option = (name: string) => {
    // These may come from the image's address, and stand in the path of the new one.
    const value = Number(parameters.get(name));
    return value > 0 && value < Infinity ? [`${name}=${value}`] : [];
  };
  const texts = [
    ...[`w=${width ?? ''}`, `h=${height ?? ''}`, 'f=auto'],
    ...[...option('dpr'), `fit=${fit}`, ...option('q')],
  ];
  url.pathname = `/cdn-cgi/image/${texts.join(',')}${url.pathname}`;
  url.search = '';
  return url.href;
}

function parse(address: string): URL | undefined {
  try {
    return new URL(address);
  } catch {
    return undefined;
  }
}

function get_imgix_url(
  service: string,
  scheme: string,
  address: string,
  parameters: Map<string, unknown>,
): string {
  if (!service) return address;
  parameters.delete('force');
  const source = fixedEncodeURIComponent(absolute(address, scheme));
  const query = format_query(Object.fromEntries(parameters));
  return `${scheme}//${service}/${source}${query && `?${query}`}`;
}

function absolute(address: string, scheme: string): string {
  const start = /^https?:\/\//.test(address)
    ? ''
    : address.startsWith('//')
      ? scheme
      : `${scheme}//`;
  return (start + address).replace(/^https?:\/\/\//, '');
}

/** The address with what the author chose for the image in its query. */
export function add_processing_options(url: unknown, options: Record<string, AuthorValue>): string {
  if (typeof url !== 'string') return '';
  const cut = url.indexOf('?');
  const query = new URLSearchParams(cut < 0 ? '' : url.slice(cut + 1));
  if (options.auto_enhance) query.set('auto', 'enhance');
  if (options.red_eye) {
    const others = query.get('auto');
    query.set('auto', others ? `${others},redeye` : 'redeye');
  }
  if (options.extract_face) {
    query.set('fit', 'facearea');
    query.set('facepad', options.facepad || 1);
  } else if (options.crop_to_fit) {
    query.set('fit', 'crop');
  }
  if (options.blur) query.set('blur', options.blur_level);
  if (options.sepia) query.set('sepia', options.sepia_level);
  if (options.pixel) query.set('px', options.pixel_level);
  if (options.mono) query.set('mono', rgb_to_hex(options.mono_level).code.replace('#', ''));
  if (options.mask) query.set('mask', 'ellipse');
  if (options.q) query.set('q', options.q);
  if (options.fm) query.set('fm', options.fm);
  return `${cut < 0 ? url : url.slice(0, cut)}?${query}`;
}
