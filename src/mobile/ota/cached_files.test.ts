/*
 * Runs text files and fonts through download, reuse and eviction against a local server, with font
 * registration, logging and the device's cache storage replaced. One server lasts for all tests,
 * while storage and recorded calls start anew before each. A test first serves a path, then loads
 * it through `assets`; as a served reply is good for one request, a needless second download
 * fails.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { WEEK_MS } from '@/constants/time';
import { set_global_lib } from '@/lib';
import { Location } from '@/locations';
import * as files from '@/platform/files';
import { type RunningServer, startServer } from '../../../example/server/server.ts';
import { cache_storage } from '../../../test/cache_storage.ts';
import { lib_of } from '../../../test/lib';
import { downloadAsset, evictAssets, loadFonts } from './assets';

/**
 * Mock factories are moved above the imports, so what they use has to be hoisted with them.
 */
const loadAsync = vi.hoisted(() => vi.fn(async (_: object) => {}));
vi.mock('expo-font', () => ({ loadAsync }));
const warn = vi.hoisted(() => vi.fn());
vi.mock('@/logger', () => ({ warn, log: vi.fn() }));

let server: RunningServer;

/** The server has this file once. */
const serve = (path: string, body: string) => server.misbehave({ path, body });

beforeAll(async () => {
  server = await startServer();
  // A font that fails is reported only while the app is online, so the warnings expected below
  // depend on this.
  const location = Object.assign(new Location(server.url), { is_online: () => true });
  set_global_lib(lib_of({ location, appname: () => 'shop' }));
});
afterAll(() => server.close());
beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal('caches', cache_storage());
});
afterEach(() => vi.useRealTimers());

test('a file is downloaded once, and deleted after four weeks without use', async () => {
  // With only the date faked, requests to the server still run in real time.
  vi.useFakeTimers({ toFake: ['Date'] });
  serve('/icons/small.json', 'icons');
  expect(await downloadAsset('/icons/small.json')).toBe('icons');
  vi.setSystemTime(Date.now() + 3 * WEEK_MS);
  expect(await downloadAsset('/icons/small.json')).toBe('icons');

  // Seven weeks after the download but exactly four after the last use, which is not yet more than
  // the limit; one millisecond later it is.
  vi.setSystemTime(Date.now() + 4 * WEEK_MS);
  await evictAssets();
  expect(await files.exists('_icons_small.json')).toBe(true);
  vi.setSystemTime(Date.now() + 1);
  await evictAssets();
  expect(await files.exists('_icons_small.json')).toBe(false);
  await expect(downloadAsset('/icons/small.json')).rejects.toThrow('404');
});

test('fonts are registered from the device, and stay there as long as the app has them', async () => {
  const fonts = { 'Open Sans:500': `${server.url}/a b.ttf`, Old: `${server.url}/old.ttf` };
  serve('/a%20b.ttf', 'font');
  serve('/old.ttf', 'font');
  await loadFonts(fonts);
  const { Old, ...kept } = fonts;
  await evictAssets(kept);
  expect(await files.list('fonts')).toEqual(['OpenSans500.ttf']);

  // The file is still there, so this registers it again without a request: two calls for the kept
  // font, one for the old.
  await loadFonts(kept);
  const registered = loadAsync.mock.calls.flatMap(([local]) => Object.keys(local));
  expect(registered.sort()).toEqual(['Old', 'Open Sans:500', 'Open Sans:500']);
  expect(warn).not.toHaveBeenCalled();
});

// The first two keys are refused for their path characters before any request; the third gets as
// far as the server, which has no such file.
test.each(['../userAsset', 'a/b', 'Missing'])('the font "%s" is left out', async (key) => {
  serve('/good.ttf', 'font');
  const uri = `${server.url}/none.ttf`;
  await loadFonts({ [key]: uri, Good: `${server.url}/good.ttf` });
  expect(loadAsync).toHaveBeenCalledWith({ Good: expect.stringContaining('blob:') });
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    'error downloading font; skipping',
    expect.objectContaining({ uri, key }),
  );
});

test('a font that hangs keeps the app waiting for 5 seconds, and is registered when it comes', async () => {
  serve('/good.ttf', 'font');
  server.misbehave({ path: '/slow.ttf', delay: 100, body: 'font' });
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const fonts = { Slow: `${server.url}/slow.ttf`, Good: `${server.url}/good.ttf` };
  const ready = loadFonts(fonts);
  // By now the timer of the longest wait exists, as it is set in the same step that starts the
  // downloads. Advancing the clock earlier could miss it.
  await expect.poll(() => loadAsync).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(5000);
  await ready;
  expect(Object.keys(loadAsync.mock.lastCall?.[0] ?? {})).toEqual(['Good']);
  await expect.poll(() => loadAsync).toHaveBeenCalledTimes(2);
  expect(Object.keys(loadAsync.mock.lastCall?.[0] ?? {})).toEqual(['Slow']);
});
