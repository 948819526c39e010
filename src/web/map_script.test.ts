/*
 * Follows one loading of the maps' script through failure and success, with a stubbed document
 * that merely collects the scripts appended to it. The steps build on each other, since the module
 * under test keeps its state between calls.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { register_logger } from '@/logger';
import { open_world } from '../../test/world';
import { load_google_map_api } from './map_script';

// Hoisted, so that `window` exists before the imported modules are evaluated.
vi.hoisted(() => vi.stubGlobal('window', {}));

/**
 * The blanks around the key show that it is trimmed before it goes into the address.
 */
const settings: Record<string, string> = { 'general_keys.google_map_key': ' the-key ' };
open_world({
  lib: {
    appname: () => 'small',
    is_edit_mode: () => false,
    app: () => ({ get_public_setting: (name: string) => settings[name] }),
  },
});
const log = vi.fn();
register_logger({ log });
afterEach(() => vi.unstubAllGlobals());

test("the maps' script is loaded once, and again after a failure, also for those who wait", () => {
  const scripts: { src: string; remove(): void; onerror(): void }[] = [];
  vi.stubGlobal('application_language', 'pt_br');
  vi.stubGlobal('document', {
    createElement: () => ({ remove() {} }),
    head: { append: (script: (typeof scripts)[0]) => scripts.push(script) },
  });
  const waiting = load_google_map_api();
  expect(load_google_map_api()).toBe(waiting);
  expect(scripts.map(({ src }) => src)).toEqual([
    'https://maps.googleapis.com/maps/api/js?v=3&callback=initialize_google_map_api&libraries=places&language=pt-BR&key=the-key',
  ]);

  // The failure is logged, yet the key handed out earlier stays valid and unturned, so those who
  // wait needn't ask again.
  scripts[0]?.onerror();
  expect(log).toHaveBeenCalledOnce();
  expect(waiting.is_turned()).toBe(false);
  load_google_map_api();
  expect(scripts).toHaveLength(2);
  // Plays the part of the loaded script, which calls the global function named in its address.
  (globalThis as unknown as { initialize_google_map_api(): void }).initialize_google_map_api();
  expect(waiting.is_turned()).toBe(true);
  load_google_map_api();
  expect(scripts).toHaveLength(2);
});
