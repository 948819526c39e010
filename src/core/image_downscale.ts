const WIDTH = 800;
const HEIGHT = 600;
const QUALITY = 0.8;

const NO_JPEG = -2;
const NO_ORIENTATION = -1;

/** A chosen file, or the Base64 text of one. */
type Picture = Blob | { contents: string };

interface Downscale {
  /** Its `contents` become the smaller picture. */
  file: Picture & { contents?: string };
  /** The picture as a data URL. */
  image_url: string;
  /** In lower case. */
  extension: string;
  success_callback: () => void;
  fail_callback?: () => void;
  progress_bar_hide_fn?: () => void;
}

/** Makes a picture small enough to travel as text. Only a browser can. */
export default function downscale_image(options: Downscale): void {
  const { file, image_url, extension, success_callback } = options;
  const fail = () => {
    options.progress_bar_hide_fn?.();
    options.fail_callback?.();
  };
  const image = new Image();
  image.onerror = fail;
  image.onload = () => {
    const { width, height } = size_within_limits(image);
    get_orientation({ file }, (orientation) => {
      const canvas = document.createElement('canvas');
      Object.assign(canvas, { width, height });
      const context = canvas.getContext('2d');
      if (!context) return fail();
      reorient_image(orientation, canvas, context);
      const type = extension === 'png' ? 'image/png' : 'image/jpeg';
      if (type === 'image/jpeg') {
        // It would show black what is transparent.
        context.fillStyle = '#FFFFFF';
        context.fillRect(0, 0, width, height);
      }
      context.drawImage(image, 0, 0, width, height);
      file.contents = canvas.toDataURL(type, QUALITY).split(',')[1] ?? '';
      success_callback();
    });
  };
  image.src = image_url;
}

export function size_within_limits({ width, height }: { width: number; height: number }) {
  const scale = Math.min(1, width > height ? WIDTH / width : HEIGHT / height);
  // A long thin line stays one.
  return { width: Math.max(1, width * scale), height: Math.max(1, height * scale) };
}

/** How the camera was held: an EXIF code from 1 to 8, or less than 0 when the file doesn't tell. */
export function get_orientation(
  { file }: { file: Picture },
  callback: (orientation: number) => void,
): void {
  bytes_of(file).then(
    (bytes) => callback(orientation_in(new DataView(bytes))),
    () => callback(NO_ORIENTATION),
  );
}

const bytes_of = async (file: Picture): Promise<ArrayBuffer> =>
  file instanceof Blob
    ? file.arrayBuffer()
    : Uint8Array.from(atob(file.contents), (char) => char.charCodeAt(0)).buffer;

function orientation_in(data: DataView): number {
  if (data.byteLength < 2 || data.getUint16(0) !== 0xffd8) return NO_JPEG;
  try {
    for (let at = 2; at < data.byteLength; ) {
      const marker = data.getUint16(at);
      if (marker === 0xffe1) return orientation_in_exif(data, at + 4);
      if (marker >> 8 !== 0xff) break;
      at += 2 + data.getUint16(at + 2);
    }
  } catch {
    // The file ends in the middle of what it announced.
  }
  return NO_ORIENTATION;
}

function orientation_in_exif(data: DataView, start: number): number {
  if (data.getUint32(start) !== 0x45786966) return NO_ORIENTATION;
  const tiff = start + 6;
  const is_little = data.getUint16(tiff) === 0x4949;
  const directory = tiff + data.getUint32(tiff + 4, is_little);
  const count = data.getUint16(directory, is_little);
  for (let index = 0; index < count; index++) {
    const entry = directory + 2 + index * 12;
    if (data.getUint16(entry, is_little) === 0x0112) return data.getUint16(entry + 8, is_little);
  }
  return NO_ORIENTATION;
}

export const browser_handles_orientation = (): boolean =>
  getComputedStyle(document.body).imageOrientation === 'from-image';

/** Turns the surface, so that what is drawn on it next stands upright. */
export function reorient_image(
  orientation: number,
  canvas: HTMLCanvasElement,
  context: CanvasRenderingContext2D,
): void {
  if (browser_handles_orientation()) return;
  if (orientation > 4) {
    Object.assign(canvas, { width: canvas.height, height: canvas.width });
  }
  const { width, height } = canvas;
  const turn = TURNS[orientation];
  if (turn) context.transform(...turn(width, height));
}

type Matrix = [number, number, number, number, number, number];

const TURNS: Record<number, (width: number, height: number) => Matrix> = {
  2: (width) => [-1, 0, 0, 1, width, 0],
  3: (width, height) => [-1, 0, 0, -1, width, height],
  4: (_, height) => [1, 0, 0, -1, 0, height],
  5: () => [0, 1, 1, 0, 0, 0],
  6: (width) => [0, 1, -1, 0, width, 0],
  7: (width, height) => [0, -1, -1, 0, width, height],
  8: (_, height) => [0, -1, 1, 0, 0, height],
};
