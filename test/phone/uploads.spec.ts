/*
 * Checks what uploading does to a picture, and what a browser reports while it sends. The first
 * test paints a picture inside the page, hands it to the app's uploader as if somebody had chosen
 * the file, and fetches back what was stored; sizes and sampled greys are then compared outside
 * the page. `upload` carries its helpers within itself, because Playwright sends the function to
 * the page as source text.
 */
import type { ajax } from '../../src/mobile/ajax.ts';
import { expect, see_view, test } from '../fixtures.ts';

interface Photo {
  width: number;
  height: number;
  /** How the camera was held: an EXIF code. What no camera took has a transparent quarter. */
  held?: number;
}

/** Runs in the page: how a photo looks there, and what the app's storage gets of it. */
async function upload({ width, height, held }: Photo) {
  const draw = (source: CanvasImageSource | null, size: { width: number; height: number }) => {
    const canvas = Object.assign(document.createElement('canvas'), size);
    const context = canvas.getContext('2d') as CanvasRenderingContext2D;
    if (source) context.drawImage(source, 0, 0);
    return { canvas, context };
  };
  const look = async (photo: Blob) => {
    const bitmap = await createImageBitmap(photo);
    const { context } = draw(bitmap, bitmap);
    const greys = [0.1, 0.9].flatMap((down) =>
      [0.1, 0.9].map((right) => {
        const at = [bitmap.width * right, bitmap.height * down] as const;
        return context.getImageData(...at, 1, 1).data[0] ?? 0;
      }),
    );
    // Four even steps of grey become 0 to 3. Rounding swallows the drift of lossy compression: a
    // 170 that comes back as 165 is still 2.
    const corners = greys.map((grey) => Math.round(grey / 0x55));
    return { size: `${bitmap.width} x ${bitmap.height}`, corners };
  };

  const { canvas, context } = draw(null, { width, height });
  for (const [at, grey] of ['#000', '#555', '#aaa', held ? '#fff' : 'transparent'].entries()) {
    const place = [at % 2 ? width / 2 : 0, at < 2 ? 0 : height / 2, width, height] as const;
    // Each rectangle reaches beyond its quarter and the next ones paint over it. A transparent
    // fill changes nothing, so without clearing, the last quarter would keep the grey of the
    // third.
    context.clearRect(...place);
    context.fillStyle = grey;
    context.fillRect(...place);
  }
  const type = held ? 'image/jpeg' : 'image/webp';
  const taken = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type));
  if (!taken) throw new Error('no picture');
  const mark = Uint8Array.of(
    ...[0xff, 0xe1, 0, 34, 69, 120, 105, 102, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8],
    ...[0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, held ?? 0, 0, 0, 0, 0, 0, 0],
  );
  const photo = held
    ? new File([taken.slice(0, 2), mark, taken.slice(2)], 'photo.jpg')
    : new File([taken], 'drawing.webp');

  const input = Object.assign(document.createElement('input'), { type: 'file' });
  const { MakeImageUploader } = safe_require.safe_require('./core/widgets');
  const address = await new Promise<string>((cb_success, cb_fail) => {
    MakeImageUploader({ input, limit_size: true, cb_success, cb_fail });
    const chosen = new DataTransfer();
    chosen.items.add(photo);
    input.files = chosen.files;
    // Setting the files from a script fires no event, so the change is sent by hand, once the
    // uploader has been given the input.
    input.dispatchEvent(new Event('change'));
  });
  return [await look(photo), await look(await (await fetch(address)).blob())] as const;
}

test('a large photo is stored smaller, and upright however the camera was held', async ({
  page,
}) => {
  await page.goto('/');
  await see_view(page, 'Home');
  // Held 6 and 8 swap the sides: 1000 x 700 is seen as 700 x 1000 and shrinks by 0.6 to 420 x 600,
  // while 300 x 200 only turns.
  const photos = [
    [{ width: 1000, height: 900, held: 1 }, '800 x 720'],
    [{ width: 1000, height: 700, held: 6 }, '420 x 600'],
    [{ width: 1000, height: 500, held: 3 }, '800 x 400'],
    [{ width: 300, height: 200, held: 8 }, '200 x 300'],
  ] as const;
  for (const [photo, size] of photos) {
    const [taken, stored] = await page.evaluate(upload, photo);
    expect(stored).toEqual({ size, corners: taken.corners });
  }
  // Shrunk to a fifth, the height of 2 would be 0.4; a picture needs at least one row.
  const [, line] = await page.evaluate(upload, { width: 4000, height: 2, held: 1 });
  expect(line.size).toBe('800 x 1');
  const [, drawing] = await page.evaluate(upload, { width: 100, height: 100 });
  // The 3 is white: that is what the transparent quarter has become.
  expect(drawing.corners).toEqual([0, 1, 2, 3]);
});

test('a browser tells how much of a request it has sent', async ({ page }) => {
  await page.goto('/');
  await see_view(page, 'Home');
  const sent = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const { $: phone } = globalThis as unknown as { $: { ajax: typeof ajax } };
        const request = phone.ajax('/nowhere', { type: 'POST', data: 'a'.repeat(1000) });
        request.upload.addEventListener('progress', ({ loaded }) => resolve(loaded));
      }),
  );
  expect(await sent).toBe(1000);
});
