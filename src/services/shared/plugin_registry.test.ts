/*
 * Checks how built-in plugins are registered, looked up, announced to listeners and switched on by
 * the app. The registry lives at module level and is not reset between tests, so they run in
 * order: the last one relies on "named" from the first.
 */
import { expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../../test/lib';
import {
  defaults_for_plugins_settings,
  get_app_hardcoded_plugins,
  get_hardcoded_plugin,
  on_plugin_registration,
  register_plugin,
} from './plugin_registry';

class Storage {
  authenticator = { _service: null };
  /**
   * Only a key with a default reaches the settings table, so "secret" leaves no entry there.
   */
  keys = { region: { default: 'eu' }, secret: {} };
}
class Named {
  human = 'My own name';
  authenticator = () => null;
}

test('a service is built once, named, and offers defaults for its keys', () => {
  const early = vi.fn();
  on_plugin_registration(early);
  register_plugin('my storage service', { cls: Storage });
  register_plugin('named', { cls: Named });
  // The name is taken, so the first service stays: no "named_region" default appears below, yet
  // listeners hear of "named" twice.
  register_plugin('named', { cls: Storage });
  const storage = get_hardcoded_plugin('my storage service');
  expect(storage?.human).toBe('My Storage Service');
  expect(storage?.authenticator).toHaveProperty('_service', storage);
  expect(get_hardcoded_plugin('named')?.human).toBe('My own name');
  expect(get_hardcoded_plugin(null)).toBeUndefined();
  expect(defaults_for_plugins_settings).toEqual({ 'my storage service_region': 'eu' });
  const late = vi.fn();
  on_plugin_registration(late);
  expect(late.mock.calls).toEqual(early.mock.calls);
  expect(late.mock.calls.map(([name]) => name)).toEqual(['my storage service', 'named', 'named']);
});

test('a service that nobody can log in to stays out and does not block the right one', () => {
  class Open {}
  expect(() => register_plugin('late', { cls: Open })).toThrow(
    'Error building service late: missing authenticator',
  );
  expect(get_hardcoded_plugin('late')).toBeUndefined();
  register_plugin('late', { cls: Named });
  expect(get_hardcoded_plugin('late')).toBeInstanceOf(Named);
});

test('the app switches built-in plugins on', () => {
  set_global_lib(
    lib_of({
      app: () => ({ get_plugin_versions: () => ({ named: true, other: '1.2.0', unknown: true }) }),
    }),
  );
  // "other" has a version string and is filtered out, while "unknown" is switched on but
  // unregistered and keeps its place as undefined.
  expect(get_app_hardcoded_plugins()).toEqual([get_hardcoded_plugin('named'), undefined]);
});
