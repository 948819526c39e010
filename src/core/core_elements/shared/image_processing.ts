import type { AuthorValue } from '@/lang/contracts/values';
import { rgb_to_hex } from '@/u/shared/colors';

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
