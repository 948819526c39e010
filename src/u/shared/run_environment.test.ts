/*
 * Loads the environment module anew for each case, since it reads the window and the bundle name
 * once, while it is evaluated. The globals are therefore stubbed before the import, and the hook
 * after each test drops both the stubs and the loaded module.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

async function load(globals: Record<string, unknown>) {
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
  return import('./run_environment');
}

// A missing name and constructor both have to give a bundle without flags: a name that objects
// inherit must not pass for a known one.
test.each([
  { bundle: undefined, edit: false, plugin: false, debug: false, refuses: true },
  { bundle: 'plugin', edit: true, plugin: true, debug: false, refuses: false },
  { bundle: 'web_preview', edit: false, plugin: false, debug: true, refuses: false },
  { bundle: 'constructor', edit: false, plugin: false, debug: false, refuses: true },
])('a client that loads the bundle $bundle', async ({ bundle, edit, plugin, debug, refuses }) => {
  const environment = await load({ window: {}, kestro_bundle_name: bundle });
  expect([environment.is_edit_mode(), environment.is_plugin_edit_mode()]).toEqual([edit, plugin]);
  expect(environment.is_debug_mode()).toBe(debug);
  for (const guard of [() => environment.edit_mode_only(true), environment.no_runmode]) {
    if (refuses) expect(guard).toThrow(/^Oops.*edit-mode code\. {2}Look/);
    else expect(guard).not.toThrow();
  }
});

test('the server may load what allows it, and nothing else for the editor', async () => {
  const environment = await load({ window: undefined });
  expect(environment.on_server()).toBe(true);
  expect(() => environment.edit_mode_only(true)).not.toThrow();
  expect(() => environment.edit_mode_only()).toThrow();
  environment.set_running_tests(true);
  expect(() => environment.edit_mode_only()).not.toThrow();
});

test('the native flag is read at each call', async () => {
  const environment = await load({ window: {} });
  expect(environment.on_native_app()).toBe(false);
  // No second import here: the stub has to reach the module already loaded, so a flag kept in a
  // constant would fail.
  vi.stubGlobal('isNativeRuntime', true);
  expect(environment.on_native_app()).toBe(true);
});
