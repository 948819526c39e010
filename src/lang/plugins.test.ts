/*
 * Checks which settings paths and ids count as plugins, how versions compare and are tagged, and
 * which behaviour flags each plugin API version turns on. The tag cases first open a world whose
 * app settings hold the installed version, because `version_tag` reads it from there, while the
 * marketplace data goes straight to the constructor.
 */
import { expect, test } from 'vitest';
import { PluginVersionTag } from '@/constants/plugin';
import { get_all_version_messages, get_pv } from '@/plugins/plugin_api_versions';
import { open_world } from '../../test/world.ts';
import { is_hardcoded, is_plugin_path, is_semver_lte, Plugin } from './plugins';

const id = '1700000000000x000000000000000001';

test.each([
  ['settings.client_safe.plugins.stars', true],
  ['settings.secure.stripe_appsecret', true],
  [`settings.client_safe.${id}_appid`, true],
  [`settings.client_safe.${id}_`, false],
  ['settings.secure', false],
  ['settings.secure.colours_main', false],
  [null, false],
])('whether the settings at %s belong to a plugin: %s', (path, belongs) => {
  expect(is_plugin_path(path)).toBe(belongs);
});

test('plugins have generated ids, also while they are tested; built-in ones have names', () => {
  expect([id, `${id}_current`, 'apiconnector2'].map(is_hardcoded)).toEqual([false, false, true]);
});

// The last version is 1.10.0. Deprecating 1.9.5 catches 1.9.0 but leaves a newer version to move
// to, hence NeedsUpdate; deprecating 1.10.0 itself leaves none, hence Deprecated.
test.each([
  ['1.10.0', {}, 'UpToDate'],
  ['1.9.0', {}, 'Outdated'],
  ['1.9.0', { official: true }, 'UpToDate'],
  ['1.9.0', { deprecated_versions: ['1.9.5'] }, 'NeedsUpdate'],
  ['1.9.0', { deprecated_versions: ['1.10.0'] }, 'Deprecated'],
  ['current', {}, undefined],
  ['1.9.0', { broken: true }, 'Broken'],
] as const)('version %s of a plugin with %j is %s', (installed, more, tag) => {
  open_world({ app: { settings: { client_safe: { plugins: { [id]: installed } } } } });
  // The placeholder creator name keeps the plugin unofficial. Without it the absent creator id
  // would make it official, and the Outdated case would come out as UpToDate.
  const data = { display: 'Stars', creator_name: '(no name provided)', last_version: '1.10.0' };
  const plugin = new Plugin(id, { ...data, ...more } as never);
  expect(plugin.version_tag()).toBe(tag && PluginVersionTag[tag]);
});

test('versions are compared number by number', () => {
  expect([is_semver_lte('1.10', '1.9'), is_semver_lte('1.9', '1.10')]).toEqual([false, true]);
});

test('what a version of the plugin API changed holds for all before it', () => {
  // Versions may be numbers or texts, and leaving the version out gives the same flags as "0".
  const flags = ['0', '1', 2, 3, '4_alpha', undefined].map((version) => {
    const behaviour = get_pv(version);
    return [
      behaviour?.fix_server_dates,
      behaviour?.kestro_props_as_functions,
      behaviour?.responsive_version,
    ];
  });
  expect(flags).toEqual([
    [false, false, 0],
    [true, false, 0],
    [true, true, 0],
    [true, true, 1],
    [true, true, 1],
    [false, false, 0],
  ]);
  // An unlisted version gives nothing at all, not the behaviour of the nearest one.
  expect(get_pv('5')).toBeUndefined();
  expect(get_pv()?.fix_server_field_types({ a: 'Date, Date' })).toEqual({ a: 'String, Date' });
  expect(get_all_version_messages().map(({ id }) => id)).toEqual([
    '0',
    '1',
    '2',
    '3',
    '4_alpha',
    '4',
  ]);
});
