import type { ImageOptions } from '@/core/core_elements/shared/image_processing';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import { or_throw } from '@/lib';
import { is_test } from '@/shared/special_apps';
import { own } from '@/u/shared/k_object';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { download_image, downloaded_images, transparent_1px_image } from '@/web/pictures';

/** For a box to come to rest. */
const WAIT_FOR_SIZE = 300;

type Size = number | null | undefined;

interface PictureLoader {
  /** Without a source the picture goes. */
  load(source: unknown, width?: Size, height?: Size, options?: ImageOptions): void;
  /** Hides what stands there, if it comes from another source: beside a new name it would be wrong. */
  make_way(source: unknown): void;
}

/**
 * Has pictures loaded for an element, each at the size that its box needs, and shows the one that was
 * asked for last. Until it is there, the old one stands, or keeps the room without being seen.
 */
export function picture_loader(
  instance: WebElementInstance,
  show: (address: string) => void,
  hide: () => void,
): PictureLoader {
  let wanted: unknown;
  let shown: unknown;
  let latest: string | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const make_way = (source: unknown) => {
    if (source !== shown) hide();
  };
  const load = (source: unknown, address: string) => {
    latest = address;
    download_image(address, instance, (found) => {
      if (latest !== address || instance.destroy_started()) return;
      // At another size it is better than none.
      if (found === transparent_1px_image() && source === shown) return;
      shown = source;
      show(found);
    });
  };
  return {
    make_way,
    load(source, width, height, options = {}) {
      instance.clearTimeout(timer);
      const is_new = source !== wanted;
      wanted = source;
      const address = source ? optimize_image(source, width, height, options) : undefined;
      if (!address) {
        latest = undefined;
        shown = undefined;
        show(transparent_1px_image());
        return;
      }
      make_way(source);
      const is_at_hand = own(downloaded_images, address) || is_test(or_throw().appname());
      if (is_new || is_at_hand) load(source, address);
      else timer = instance.setTimeout(() => load(source, address), WAIT_FOR_SIZE);
    },
  };
}

/** For an element that no component draws. */
export const load_into = (instance: WebElementInstance, image: JQuery): PictureLoader =>
  picture_loader(
    instance,
    (address) => image.attr('src', address).css('visibility', ''),
    () => image.css('visibility', 'hidden'),
  );
