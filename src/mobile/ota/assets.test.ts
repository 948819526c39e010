/*
 * Tests how app data is downloaded, stored on the device and given up when it fails, against a
 * running example server over HTTPS. Each test gets a new cache storage and loads the module
 * afresh. In most of them publish puts data on the server, download fetches it, and stored tells
 * the title of what the next start would use. A trial begins with startTrial and ends with
 * passTrial or failTrial, which decides whether the stored data may stay.
 */
import tls from 'node:tls';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type RunningServer, startServer } from '../../../example/server/server.ts';
import { cache_storage } from '../../../test/cache_storage.ts';
import { lib_of } from '../../../test/lib';

vi.mock('expo-font', () => ({ loadAsync: vi.fn() }));

let server: RunningServer;
/**
 * Imported anew before each test, after the modules are reset, so that nothing the module keeps in
 * memory passes from one test to the next.
 */
let ota: typeof import('./assets');

// The platform's domain for apps makes the server's address of this app's name.
const app = (title: string) => ({
  appjson: { _id: '127', app_version: 'live', title },
  base_url: server.url,
});
/**
 * Published data has to be newer than this: a time of 200 is taken, 100 is not.
 */
const shipped = { timestamp: 100 };

beforeEach(async () => {
  vi.resetModules();
  vi.stubGlobal('caches', cache_storage());
  server = await startServer({ https: true, for_tests: true });
  // Lets fetch accept the certificate of the server, which is known only once that has started. It
  // replaces Node's whole default list.
  tls.setDefaultCACertificates([server.certificate ?? '']);
  ota = await import('./assets');
});

afterEach(async () => {
  vi.restoreAllMocks();
  await server.close();
});

/**
 * A time may be a number or a string, and comes back in the form in which it was published.
 */
const publish = (title: string, timestamp: number | string) => {
  const jsonMetadata = { timestamp, note: 'kept' };
  const body = JSON.stringify({ runtimeVersion: '7', jsonAsset: app(title), jsonMetadata });
  return fetch(`${server.url}/publish`, { method: 'POST', body });
};

/**
 * Its results differ: the new data, the shipped data if the server has nothing newer to take, or
 * null if it has none for this runtime version.
 */
const download = () => ota.loadNewUserAsset(app('shipped'), shipped, '7', server.url);
const stored = async () => (await ota.getFilesystemAsset(shipped))?.fsAppData.appjson.title;

test('newer app data is announced, downloaded and there at the next start', async () => {
  expect(await ota.getFilesystemAsset(shipped)).toBeNull();
  await publish('new', '200');
  expect(await ota.loadNewAppMetadata(app('shipped'), shipped, '7', server.url)).toEqual({
    timestamp: '200',
    note: 'kept',
  });
  expect(await download()).toEqual(app('new'));
  expect(await ota.getFilesystemAsset(shipped)).toEqual({
    fsAppData: app('new'),
    fsMetadata: { timestamp: '200', note: 'kept' },
  });
  // An update from the store can bring data that is newer still.
  expect(await ota.getFilesystemAsset({ timestamp: 201 })).toBeNull();
  expect(await ota.getRuntimeMetadata({ timestamp: 201 })).toEqual({ timestamp: 201 });
  // At equal times the stored metadata still counts, as its note shows. Only a later shipped time,
  // such as 201 against 200, outdoes it.
  expect(await ota.getRuntimeMetadata({ timestamp: 200 })).toMatchObject({ note: 'kept' });
});

test('nothing is taken when the server has nothing newer for this host', async () => {
  expect(await download()).toBeNull();
  await publish('same', 100);
  expect(await download()).toEqual(app('shipped'));
  expect(await ota.loadNewAppMetadata(app('shipped'), shipped, '7', server.url)).toBe(shipped);
  await publish('new', 200);
  expect(await ota.loadNewUserAsset(app('shipped'), shipped, '8', server.url)).toBeNull();
  expect(await stored()).toBeUndefined();
});

test.each([
  ['an error status', { status: 500, body: {} }],
  ['a page of some other server', { body: '<html>' }],
  ['a reply cut short', { cut: true }],
  ['data without a time', { body: { jsonAsset: {}, jsonMetadata: {} } }],
  ['no data', { body: { jsonAsset: null, jsonMetadata: { timestamp: 300 } } }],
])('a failed download leaves the stored data alone: %s', async (_, misbehaviour) => {
  await publish('good', 200);
  await download();
  // Something newer has to be on offer, or the download would leave the stored data alone even
  // without a failure.
  await publish('newer', 300);
  server.misbehave({ path: '/api/1.1/mobile/user-assets', ...misbehaviour });
  await expect(download()).rejects.toMatchObject({
    message: 'Error downloading new user assets',
    args: { appname: '127', appVersion: 'live' },
  });
  expect(await stored()).toBe('good');
});

test('app data comes over HTTPS only, also after a redirect', async () => {
  const plain = await startServer();
  const watched = vi.spyOn(globalThis, 'fetch');
  expect(await ota.loadNewUserAsset(app('shipped'), shipped, '7', plain.url)).toBeNull();
  expect(watched).not.toHaveBeenCalled();

  await publish('new', 200);
  const redirect = (origin: string) =>
    server.misbehave({
      path: '/api/1.1/mobile/user-assets',
      status: 302,
      headers: { location: `${origin}/api/1.1/mobile/user-assets?runtimeVersion=7` },
    });
  redirect(plain.url);
  await expect(download()).rejects.toMatchObject({
    args: { error: { message: expect.stringContaining('away from HTTPS') } },
  });
  // This redirect stays on HTTPS and is followed: only one that leaves HTTPS is refused.
  redirect(server.url);
  expect(await download()).toEqual(app('new'));
  await plain.close();
});

test('app data that fails is deleted, and only newer data is taken from then on', async () => {
  await publish('broken', 200);
  await download();
  await ota.startTrial();
  await ota.failTrial();
  // No earlier data has passed a trial, so nothing takes the place of what failed.
  expect(await stored()).toBeUndefined();
  // The server still offers the data of time 200, but that has failed, so the shipped data is
  // given and nothing is stored.
  expect(await download()).toEqual(app('shipped'));
  expect(await stored()).toBeUndefined();
  await publish('repaired', 201);
  await download();
  expect(await stored()).toBe('repaired');
});

test('on a device without room stored app data start, and are deleted when they fail', async () => {
  await publish('broken', 200);
  await download();
  const setItem = () => {
    throw new Error('The quota has been exceeded');
  };
  vi.stubGlobal('localStorage', { getItem: () => null, removeItem() {}, setItem });
  // The module is loaded again to meet the full storage from its start. The app data stays, as it
  // lies in the caches.
  vi.resetModules();
  ota = await import('./assets');
  expect(await ota.startTrial()).toBe(true);
  expect(await stored()).toBe('broken');
  // Neither this nor startTrial may throw where nothing can be written.
  ota.passTrial();
  await ota.failTrial();
  expect(await stored()).toBeUndefined();
  // restoreAllMocks doesn't undo a stubbed global, so the full storage would stay for the tests
  // that follow.
  vi.stubGlobal('localStorage', undefined);
});

test('app data that fails is not used again, even when it can not be deleted', async () => {
  await publish('broken', 200);
  await download();
  await ota.startTrial();
  // Kept from before the spy, as the mock needs the real one and would otherwise call itself.
  const { open } = caches;
  vi.spyOn(caches, 'open').mockImplementation(async (name) => ({
    ...(await open(name)),
    delete: () => Promise.reject(new Error('The file is busy')),
  }));
  await ota.failTrial();
  // The file is still there, so the failure itself has to be remembered for the data to be passed
  // over.
  expect(await stored()).toBeUndefined();
});

test('stored app data that is none at all has failed', async () => {
  await publish('lost', 200);
  await download();
  // This can be parsed as JSON but holds no app data. The cache name and the path have to be those
  // that the module uses.
  await (await caches.open('document-directory')).put('/userAsset.txt', new Response('null'));
  expect(await ota.getFilesystemAsset(shipped)).toBeNull();
  expect(await ota.getRuntimeMetadata(shipped)).toBe(shipped);
  await publish('repaired', 201);
  await download();
  expect(await stored()).toBe('repaired');
});

test('data that have drawn a view come back when those that replaced them fail', async () => {
  const fail = async () => {
    await ota.startTrial();
    await ota.failTrial();
  };
  await publish('good', 200);
  await download();
  await ota.startTrial();
  // Passing makes the data of time 200 the one to return to when 300 fails, and again when 400
  // does.
  ota.passTrial();
  for (const [title, timestamp] of [
    ['broken', 300],
    ['broken, too', 400],
  ] as const) {
    await publish(title, timestamp);
    expect(await download()).toEqual(app(title));
    await fail();
    expect(await stored()).toBe('good');
    // What has failed isn't taken again.
    expect(await download()).toEqual(app('shipped'));
  }
  // Now the good data fails itself, and nothing older is left to return to.
  await fail();
  expect(await stored()).toBeUndefined();
});

test('newer app data that arrives while the old one fails is not to blame', async () => {
  await publish('broken', 200);
  await download();
  await ota.startTrial();
  await publish('repaired', 201);
  await download();
  // The trial began with the data of time 200, while 201 is what is stored by now. The failure
  // must fall on the data that was tried.
  await ota.failTrial();
  expect(await stored()).toBe('repaired');
});

test('app data has failed when two starts running drew no view with it', async () => {
  await publish('new', 200);
  await download();
  expect(await ota.startTrial()).toBe(true);
  ota.passTrial();
  // The trial passed before doesn't count any more. This start and the next both end without
  // passTrial, so the third one is refused and the data is deleted.
  expect(await ota.startTrial()).toBe(true);
  expect(await ota.startTrial()).toBe(true);
  expect(await ota.startTrial()).toBe(false);
  expect(await stored()).toBeUndefined();

  await publish('next', 300);
  await download();
  // New data begins with a count of its own.
  expect(await ota.startTrial()).toBe(true);
});

test('a download is tried again, ever more rarely, until it succeeds', async () => {
  // Imported after the modules were reset, so that the lib set here is the one that the module
  // under test sees.
  const { set_global_lib } = await import('@/lib');
  const { Location } = await import('@/locations');
  set_global_lib(lib_of({ location: new Location(server.url) }));
  await publish('new', 200);
  const { fetch } = globalThis;

  vi.useFakeTimers();
  const start = Date.now();
  const seconds: number[] = [];
  vi.stubGlobal('fetch', async () => {
    seconds.push((Date.now() - start) / 1000);
    throw new Error('No network');
  });
  const retry = () => ota.getNewUserAssetWithRetry(app('shipped'), shipped, '7');
  // Two calls at once share their attempts: each time stands only once in the list.
  const both = Promise.all([retry(), retry()]);
  await vi.advanceTimersByTimeAsync(3600 * 1000);
  // The first attempt comes after 1 second. The waits then grow fivefold, 5, 25, 125 and 625
  // seconds, and stay at 900 from there on, where 3125 would have followed.
  expect(seconds).toEqual([1, 6, 31, 156, 781, 1681, 2581, 3481]);

  vi.stubGlobal('fetch', fetch);
  // The next attempt is due at 3481 + 900 = 4381 seconds, and this leads from 3600 to 4400.
  await vi.advanceTimersByTimeAsync(800 * 1000);
  vi.useRealTimers();
  await both;
  expect(await stored()).toBe('new');
});
