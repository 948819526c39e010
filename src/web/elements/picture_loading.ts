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
/** Without a source the picture goes. */
type Load = (source: unknown, width?: Size, height?: Size, options?: ImageOptions) => void;

/**
 * Has pictures loaded for an element, each at the size that its box needs, and shows the one that was
 * asked for last. The old one stands until the new one is there.
 */
export function picture_loader(
  instance: WebElementInstance,
  show: (address: string) => void,
): Load {
  let wanted: unknown;
  let latest: string | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const load = (address: string) => {
    latest = address;
    download_image(address, instance, (found) => {
      if (latest === address && !instance.destroy_started()) show(found);
    });
  };
  return (source, width, height, options = {}) => {
    instance.clearTimeout(timer);
    const is_new = source !== wanted;
    wanted = source;
    const address = source ? optimize_image(source, width, height, options) : undefined;
    if (!address) {
      latest = undefined;
      show(transparent_1px_image());
      return;
    }
    const is_at_hand = own(downloaded_images, address) || is_test(or_throw().appname());
    if (is_new || is_at_hand) load(address);
    else timer = instance.setTimeout(() => load(address), WAIT_FOR_SIZE);
  };
}
