/*
 * Checks the loading and fitting of pictures without a network: a fake Image answers from a small
 * table of sizes and notes the addresses it is asked for. The world is opened once, with a
 * debugger whose warnings are recorded, while the fake class is put in and taken out around each
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { open_world } from '../../test/world';
import { download_image, rescale_image, transparent_1px_image } from './pictures';

const reportError = vi.fn();
open_world({
  lib: {
    appname: () => 'small',
    is_edit_mode: () => false,
    location: { protocol: () => 'https:' },
    workflow: { debugger: { reportError, getRequestSize() {} } },
  },
});

/** Of each address asked for, how large its picture is; none that is missing can be loaded. */
const sizes: Record<string, [width: number, height: number]> = {
  'https://x.example/wide.png': [800, 400],
  'https://x.example/tall.png': [500, 1000],
};
const asked: string[] = [];

class FakeImage {
  onload?: () => void;
  onerror?: () => void;
  naturalWidth = 0;
  naturalHeight = 0;
  set src(address: string) {
    asked.push(address);
    const size = sizes[address];
    if (size) [this.naturalWidth, this.naturalHeight] = size;
    queueMicrotask(() => (size ? this.onload?.() : this.onerror?.()));
  }
}
beforeEach(() => vi.stubGlobal('Image', FakeImage));
afterEach(() => vi.unstubAllGlobals());

test('a picture is loaded once, and one that fails is told of and tried again', async () => {
  // The retry after a failure goes to this setTimeout, which drops it; otherwise more addresses
  // could be asked for.
  const instance = { setTimeout() {} } as never;
  const get = (address: string) =>
    new Promise((resolve) => download_image(address, instance, resolve));
  const [good, bad] = ['https://x.example/wide.png', 'https://x.example/gone.png'];
  expect([await get(good), await get(good)]).toEqual([good, good]);
  expect([await get(bad), await get(bad)]).toEqual(Array(2).fill(transparent_1px_image()));
  // The good address is remembered after its first load, a failed one isn't.
  expect(asked).toEqual([good, bad, bad]);
  const message = `The image could not be loaded: ${bad} .`;
  expect(reportError).toHaveBeenCalledWith({ type: 'warning', instance, error: { message } });
});

// The wide picture, 800 by 400, gets height 400 / 800 * 400 = 200 and margin (300 - 200) / 2 = 50.
test.each([
  ['wide', { height: 200, 'margin-top': 50 }],
  ['tall', { width: 150, 'margin-left': 125 }],
  ['missing', undefined],
])('a %s picture keeps its proportions in its box', async (name, css) => {
  const written = vi.fn();
  const box = { element_width: 400, element_height: 300 };
  const src = `https://x.example/${name}.png`;
  await new Promise<void>((cb) =>
    rescale_image({ src, img: { css: written } as never, ...box, cb }),
  );
  // The last call counts, as the styles are reset just before the fitted ones are written.
  expect(written.mock.calls.at(-1)?.[0]).toEqual(css);
});
