/*
 * Expects each exported function to do nothing, rather than throw, when its native counterpart is
 * missing.
 */
import { expect, test, vi } from 'vitest';

test('a host without the module, or with an older one, is left alone', async () => {
  for (const module of [undefined, { addListener() {}, removeListeners() {} }]) {
    // The native module is looked up once, on loading, so each case needs a fresh import.
    vi.resetModules();
    vi.doMock('react-native', async (original) => ({
      ...(await original<object>()),
      NativeModules: { KestroModule: module },
    }));
    const host = await import('./native_host');
    host.ownerError('text');
    host.loadInnerApp({});
    host.addEventListener('ExitedInnerApp', () => {})();
    await expect(host.setGoogleMapsKey('key')).resolves.toBeUndefined();
  }
});
