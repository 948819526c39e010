import { PAUSES_FOR_LOST_FILES } from '@/constants/time';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { run_outside } from '@/u/shared/async/reactive_state';
import { own } from '@/u/shared/k_object';
import type { WebElementInstance } from './instance/WebElementInstance';

const TIMEOUT_SECONDS = 30;

const TRANSPARENT =
  'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
export const transparent_1px_image = (): string => TRANSPARENT;

/** By address: the pictures that the browser has. */
export const downloaded_images: Record<string, true> = {};

/** Browsers tell the answer of the page's own server, and of others that allow it. */
const is_refused = (address: string): boolean =>
  (performance.getEntriesByName(address) as PerformanceResourceTiming[]).some(
    ({ responseStatus = 0 }) => responseStatus >= 400 && responseStatus < 500,
  );

/**
 * Calls back once the browser has the picture, or with a transparent one when it can't be had. Should the
 * picture come later after all, it calls back again.
 */
export function download_image(
  address: string,
  instance: WebElementInstance,
  callback?: (address: string) => void,
  [pause, ...pauses]: readonly number[] = PAUSES_FOR_LOST_FILES,
): void {
  if (own(downloaded_images, address)) {
    callback?.(address);
    return;
  }
  const { debugger: workflow_debugger } = or_throw().workflow;
  const image = new Image();
  image.onload = () => {
    downloaded_images[address] = true;
    callback?.(address);
    workflow_debugger?.getRequestSize(address, 'image');
  };
  image.onerror = () => {
    if (!callback) return;
    callback(TRANSPARENT);
    if (pause && !is_refused(address)) {
      const again = () => download_image(address, instance, callback, pauses);
      instance.setTimeout(again, pause);
    }
    const message = `The image could not be loaded: ${address} .`;
    workflow_debugger?.reportError({ type: 'warning', instance, error: { message } });
  };
  image.src = address;
}

interface Size {
  width: number;
  height: number;
}

const measured = new Map<string, Size>();

/** Calls back with the picture's own size, or with none when it can't be had. */
export function get_image_real_dimensions(
  address: string | null | undefined,
  callback: (size: Partial<Size>) => void,
): void {
  if (!address) {
    callback({});
    return;
  }
  const known = measured.get(address);
  if (known) {
    callback(known);
    return;
  }
  const image = new Image();
  image.onload = () => {
    const size = { width: image.naturalWidth, height: image.naturalHeight };
    measured.set(address, size);
    callback(size);
  };
  image.onerror = () => callback({});
  image.src = address;
}

/** The picture fills its node, whatever fitted it before. */
export function reset_img_settings(img: JQuery): void {
  img.css({ margin: '0px', width: '100%', height: '100%', 'object-fit': '' });
}

/** Whoever draws a picture doesn't follow its number: he would draw without end. */
const version_of = (instance: WebElementInstance): number =>
  run_outside(() => instance.state('src_version')) ?? 0;

/** Gives each picture that is drawn in the element a number: by the next, another one has come. */
export function begin_version(instance: WebElementInstance): number {
  const version = version_of(instance) + 1;
  instance.state('src_version', version);
  return version;
}
export const is_newest = (instance: WebElementInstance, version?: number): boolean =>
  version_of(instance) === version;

interface Rescaled {
  src: string;
  img: JQuery;
  /** The box is the instance's, or has these sizes. */
  instance?: WebElementInstance;
  element_width?: number;
  element_height?: number;
  /** Of the instance's picture, see `begin_version`. */
  ref_version?: number;
  cb(): void;
}

/** Fits a picture into its box without changing its proportions, and calls back for it to be drawn. */
export function rescale_image({ src, img, instance, ref_version, cb, ...given }: Rescaled): void {
  const is_inline = src.startsWith('data:image/');
  if (is_inline) cb();
  const done = () => {
    if (!is_inline) cb();
  };
  const fit = (box: Size) =>
    get_image_real_dimensions(optimize_image(src, box.width, box.height), ({ width, height }) => {
      if (!width || !height) {
        done();
        return;
      }
      if (instance && !is_newest(instance, ref_version)) return;
      reset_img_settings(img);
      img.css(letterbox({ width, height }, box));
      done();
    });
  if (!instance) {
    fit({ width: given.element_width ?? 0, height: given.element_height ?? 0 });
    return;
  }
  const size = (name: string) => evaluate_property(instance, name) as number;
  run_once(
    TIMEOUT_SECONDS,
    () => ({ width: size('width'), height: size('height') }),
    (error, box) => (box ? fit(box) : log(error)),
  );
}

/** In pixels. */
function letterbox(picture: Size, box: Size): JQuery.PlainObject {
  if (picture.height / picture.width > box.height / box.width) {
    const width = (picture.width / picture.height) * box.height;
    return { width, 'margin-left': (box.width - width) / 2 };
  }
  const height = (picture.height / picture.width) * box.width;
  return { height, 'margin-top': (box.height - height) / 2 };
}

/** The height of an element of the older layout that has got another width. */
export function keep_proportions(
  instance: WebElementInstance,
  width: number,
  is_forced = false,
): number {
  const { element } = instance;
  const designed = element.get_height();
  if (!is_forced && !instance.get_static_property('keep_proportion_resize')) return designed;
  const height = (width / element.get_width()) * designed;
  instance.set_height(height);
  return height;
}
