import type { Locator } from '@playwright/test';
import { type TOTP, URI } from 'otpauth';
import decode from 'qr/decode.js';

/** Scans the picture, as the app on somebody's other phone does. Gives what shows the codes. */
export async function scan(picture: Locator): Promise<TOTP> {
  const seen = await picture.evaluate(async (shown) => {
    const image = new Image();
    image.src = (shown as HTMLImageElement).src;
    await image.decode();
    const [width, height] = [570, 670];
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    const drawing = canvas.getContext('2d');
    drawing?.drawImage(image, 0, 0, width, height);
    return { width, height, data: [...(drawing?.getImageData(0, 0, width, height).data ?? [])] };
  });
  return URI.parse(decode({ ...seen, data: Uint8Array.from(seen.data) })) as TOTP;
}
