import { beforeEach, expect, test, vi } from 'vitest';
import { lib_of } from '../../../test/lib';

const device = vi.hoisted(() => ({
  getCurrentPositionAsync: vi.fn(),
  getForegroundPermissionsAsync: vi.fn(),
  requestForegroundPermissionsAsync: vi.fn(),
  watchPositionAsync: vi.fn(),
}));
const openSettings = vi.hoisted(() => vi.fn());
const alert = vi.hoisted(() => vi.fn());
vi.mock('@/platform/position', () => device);
vi.mock('@/platform/links', () => ({ openSettings }));
vi.mock('@/platform/alert', () => ({ alert }));

const yes = { status: 'granted', granted: true, canAskAgain: true };
const no = { status: 'denied', granted: false, canAskAgain: true };
const never = { ...no, canAskAgain: false };
const at = (latitude: number, longitude = 0) => ({ coords: { latitude, longitude } });

let location: typeof import('./location');
let Watcher: typeof import('@/u/shared/async/autorun').Watcher;

beforeEach(async () => {
  vi.resetModules();
  vi.resetAllMocks();
  device.watchPositionAsync.mockResolvedValue({ remove() {} });
  openSettings.mockResolvedValue(undefined);
  const { set_global_lib } = await import('@/lib');
  const { init } = await import('@/geolocation/geolocation_service');
  init('client', { localization_hasher: JSON.stringify } as never);
  set_global_lib(
    lib_of({
      app_language: () => 'en_us',
      get_text: (_section: string, key: string) => key,
    }),
  );
  ({ Watcher } = await import('@/u/shared/async/autorun'));
  location = await import('./location');
});

/** Every value that a reactive reader gets to see. */
function values_of(read: () => unknown): unknown[] {
  const values: unknown[] = [];
  Watcher(read).on_value((value: unknown) => values.push(value));
  return values;
}

test('only a refusal after a final one points to the settings', async () => {
  device.requestForegroundPermissionsAsync.mockResolvedValue(never);
  expect(await location.requestLocationPermissions(true)).toBe(false);
  expect(alert).not.toHaveBeenCalled();
  expect(await location.requestLocationPermissions()).toBe(false);
  expect(alert).not.toHaveBeenCalled();
  expect(await location.requestLocationPermissions(true)).toBe(false);
  const [title, message, buttons] = alert.mock.calls[0] ?? [];
  expect([title, message]).toEqual(['LOCATION_HEADER', 'LOCATION_BODY']);
  buttons[1].onPress();
  expect(openSettings).toHaveBeenCalledOnce();
});

test.each([
  { status: yes, ask: false, answer: no, found: true },
  { status: no, ask: false, answer: yes, found: false },
  { status: no, ask: true, answer: yes, found: true },
  { status: no, ask: true, answer: { ...no, ios: { scope: 'whenInUse' } }, found: true },
  { status: no, ask: true, answer: no, found: false },
])('one position: $status.status, asking $ask', async ({ status, ask, answer, found }) => {
  device.getForegroundPermissionsAsync.mockResolvedValue(status);
  device.requestForegroundPermissionsAsync.mockResolvedValue(answer);
  device.getCurrentPositionAsync.mockResolvedValue(at(1));
  expect(await location.getLocationWithPermission(ask)).toEqual(found ? at(1) : null);
});

test('readers of the position follow the moves that matter, with one subscription', async () => {
  device.getForegroundPermissionsAsync.mockResolvedValue(yes);
  device.requestForegroundPermissionsAsync.mockResolvedValue(yes);
  device.getCurrentPositionAsync.mockResolvedValue(at(10));
  const values = values_of(location.getCurrentLocationIfPermitted);
  values_of(location.getCurrentLocationIfPermitted);
  expect(values).toEqual([]);
  await expect.poll(() => values).toEqual([{ lat: 10, lng: 0 }]);
  await location.requestLocationPermissions();
  expect(device.getCurrentPositionAsync).toHaveBeenCalledOnce();
  expect(device.watchPositionAsync).toHaveBeenCalledOnce();

  const [, update] = device.watchPositionAsync.mock.calls[0] ?? [];
  update(at(10.00004)); // 4 metres north
  update(at(10.01));
  await expect.poll(() => values).toHaveLength(2);
  expect(values[1]).toEqual({ lat: 10.01, lng: 0 });
});

test('a subscription that failed is made anew at the next grant', async () => {
  device.requestForegroundPermissionsAsync.mockResolvedValue(yes);
  device.watchPositionAsync.mockRejectedValueOnce(new Error('switched off'));
  await location.requestLocationPermissions();
  await location.requestLocationPermissions();
  expect(device.watchPositionAsync).toHaveBeenCalledTimes(2);

  const [, , fail] = device.watchPositionAsync.mock.calls[1] ?? [];
  await location.requestLocationPermissions();
  fail('switched off again');
  await location.requestLocationPermissions();
  expect(device.watchPositionAsync).toHaveBeenCalledTimes(3);
});

test.each([
  ['refused', no, undefined],
  ['broken', yes, new Error('no signal')],
])('a %s position ends the wait with none', async (_, status, failure) => {
  device.getForegroundPermissionsAsync.mockResolvedValue(status);
  device.getCurrentPositionAsync.mockRejectedValue(failure);
  const values = values_of(location.getCurrentLocationIfPermitted);
  await expect.poll(() => values).toEqual([null]);
});

test('readers of the permission get the answer, and nothing when there is none', async () => {
  device.getForegroundPermissionsAsync.mockRejectedValue(new Error('busy'));
  const values = values_of(location.getForegroundLocationPermissions);
  await expect.poll(() => values).toEqual([null]);
  device.requestForegroundPermissionsAsync.mockResolvedValue(yes);
  await location.requestLocationPermissions();
  await expect.poll(() => values).toEqual([null, true]);
});
