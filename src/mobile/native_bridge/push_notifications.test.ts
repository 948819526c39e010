/*
 * Runs the push token module against a mocked device and a real local server, so a test sees both
 * what the module remembers and what the server ends up knowing. The module keeps its last token
 * in a module variable, so the registry is reset before each test and start() imports a new copy.
 * The environment and the library are imported after that reset too, because the values have to be
 * set on the same fresh instances that the module will read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type RunningServer, startServer } from '../../../example/server/server.ts';
import { lib_of } from '../../../test/lib';
import { NodeXMLHttpRequest } from '../../../test/xml_http_request.ts';

const granted = { granted: true };
const refused = { granted: false };
/**
 * Not granted by the flag: such an answer counts as allowed through the iOS status alone.
 */
const provisional = { granted: false, ios: { status: 3 } };

/**
 * Hoisted, because vi.mock moves above the imports and its factory needs this object by then.
 * setNotificationHandler has to be in it, since the module calls it while it loads.
 */
const device = vi.hoisted(() => ({
  setNotificationHandler: vi.fn(),
  addPushTokenListener: vi.fn(),
  getDevicePushTokenAsync: vi.fn(),
  getNotificationPermissionsAsync: vi.fn(),
  requestNotificationPermissionsAsync: vi.fn(),
}));
vi.mock('@/platform/push', () => device);

let server: RunningServer;
/**
 * One entry for each update request that reaches the server; only the count matters.
 */
let posted: unknown[];
let push: typeof import('./push_notifications');

const token = (data: string) => ({ data, type: 'android' });
const A = { token: 'A', type: 'android' };
const B = { token: 'B', type: 'android' };

async function start(executionEnvironment: 'prod' | 'ostrel' = 'prod') {
  const { setEnvironment } = await import('@/mobile/environment');
  const { set_global_lib } = await import('@/lib');
  const { LocationService } = await import('@/mobile/services/LocationService');
  setEnvironment({ executionEnvironment });
  set_global_lib(lib_of({ location: new LocationService(server.url) }));
  push = await import('./push_notifications');
}

beforeEach(async () => {
  vi.resetModules();
  // This drops the return values of the previous test, so the defaults below have to come after
  // it.
  vi.resetAllMocks();
  vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
  vi.stubGlobal('addEventListener', () => {});
  device.getNotificationPermissionsAsync.mockResolvedValue(granted);
  device.getDevicePushTokenAsync.mockResolvedValue(token('A'));
  posted = [];
  server = await startServer({
    for_tests: true,
    watch: async (request) => {
      if (request.url.endsWith('/update-user-device')) posted.push(1);
    },
  });
});
afterEach(() => server.close());

const devices = async () => (await fetch(`${server.url}/devices`)).json();

// Token A is posted at the start, then B with A as its old token. The second B equals the
// remembered token and is dropped, which leaves two posts and B alone on the server. The polling
// is needed because the setup gives its result without waiting for the post.
test('the server learns of the token at the start, and of every change', async () => {
  const remove = vi.fn();
  device.addPushTokenListener.mockReturnValue({ remove });
  await start();
  const end = push.setupPushNotificationHandling();
  await expect.poll(devices).toEqual({ A: 'android' });

  // The listener that the module handed to the device, called by hand here in place of the system.
  const [change] = device.addPushTokenListener.mock.calls[0] ?? [];
  change(token('B'));
  change(token('B'));
  await expect.poll(devices).toEqual({ B: 'android' });
  expect(push.getPushNotificationToken()).toEqual(B);
  expect(posted).toHaveLength(2);
  end();
  expect(remove).toHaveBeenCalled();
});

// In the first two rows the user would refuse if asked, so a needless request shows up in the
// count of calls.
test.each([
  { status: granted, answer: refused, gives: A, asks: 0 },
  { status: provisional, answer: refused, gives: A, asks: 0 },
  { status: refused, answer: granted, gives: A, asks: 1 },
  { status: refused, answer: refused, gives: null, asks: 1 },
])('registering, $asks times asking, gives $gives', async ({ status, answer, gives, asks }) => {
  await start();
  device.getNotificationPermissionsAsync.mockResolvedValue(status);
  device.requestNotificationPermissionsAsync.mockResolvedValue(answer);
  expect(push.getPushNotificationToken()).toBeUndefined();
  expect(await push.registerForPushNotifications()).toEqual(gives);
  // After a refusal the getter still gives undefined while registering gives null, hence the
  // fallback.
  expect(push.getPushNotificationToken() ?? null).toEqual(gives);
  expect(device.requestNotificationPermissionsAsync).toHaveBeenCalledTimes(asks);
  // Whoever asked for the token registers the device.
  expect(posted).toEqual([]);
});

// Not even the permission is read there, and the function that ends the handling can still be
// called.
test('the preview app has notifications of its own', async () => {
  await start('ostrel');
  expect(await push.registerForPushNotifications()).toBeNull();
  push.setupPushNotificationHandling()();
  expect(device.getNotificationPermissionsAsync).not.toHaveBeenCalled();
  expect(device.addPushTokenListener).not.toHaveBeenCalled();
});
