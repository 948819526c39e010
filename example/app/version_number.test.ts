/*
 * Checks that a change to the runtime's texts or fonts alone changes what number_of gives for the
 * same app.
 */
import { expect, test, vi } from 'vitest';
import { number_of } from './version_number.ts';

const shop = { _id: 'shop', app_version: 'live' };

test.each([
  ['texts', './texts.ts', { translation_data: {} }],
  ['fonts', './look.ts', { app_fonts: () => ({}) }],
])('phones get new %s of the runtime as a new version of the app', async (_, module, newer) => {
  // Without the reset, the import below could return the module already loaded with the real texts
  // and fonts.
  vi.resetModules();
  vi.doMock(module, async (load) => ({ ...(await load<object>()), ...newer }));
  const next = await import('./version_number.ts');
  vi.doUnmock(module);
  expect(next.number_of(shop)).not.toBe(number_of(shop));
});
