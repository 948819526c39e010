import { beforeEach, expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../../test/lib';
import { KestroNativeBridge } from './KestroNativeBridge';

vi.mock('expo-font', () => ({}));
vi.mock('@/platform/pictures', () => ({}));
vi.mock('@/platform/position', () => ({}));
vi.mock('@/platform/push', () => ({ setNotificationHandler() {} }));
vi.mock('@/platform/system_browser', () => ({ maybeCompleteAuthSession() {} }));

const host = vi.hoisted(() => {
  const handlers = new Map<string, () => void>();
  return {
    handlers,
    loadInnerApp: vi.fn(),
    addEventListener(event: string, handler: () => void) {
      handlers.set(event, handler);
      return () => handlers.delete(event);
    },
  };
});
vi.mock('@/mobile/native_host', () => host);

const get = vi.fn();
const load = () => new KestroNativeBridge().loadInnerApp('shop', 'test');

beforeEach(() => {
  vi.clearAllMocks();
  get.mockResolvedValue('app data');
  set_global_lib(lib_of({ location: { get } }));
});

test('an inner app is fetched again whenever the host asks, until the user leaves it', async () => {
  await load();
  expect(get).toHaveBeenCalledWith('server://appeditor/ostrel?appname=shop&app_version=test');
  expect(host.loadInnerApp).toHaveBeenCalledExactlyOnceWith('app data');

  get.mockRejectedValueOnce(new Error('no server'));
  host.handlers.get('ReloadInnerApp')?.();
  host.handlers.get('ReloadInnerApp')?.();
  await expect.poll(() => host.loadInnerApp).toHaveBeenCalledTimes(2);
  expect(get).toHaveBeenCalledTimes(3);

  host.handlers.get('ExitedInnerApp')?.();
  expect(host.handlers.size).toBe(0);
});

test('an inner app that can not be fetched is a failure, and nothing waits for the host', async () => {
  get.mockRejectedValue(new Error('no server'));
  await expect(load()).rejects.toThrow('no server');
  expect(host.handlers.size).toBe(0);
});
