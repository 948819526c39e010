/*
 * These tests drive the plugin wrapper through its public methods and through the getter that
 * builds it from `globalThis.plugins`. Some get a plugin straight from `install`; others register
 * the getter with `initialize` and ask `get_plugin`, so that the lookup is covered too.
 * `open_world` sets up the app that a test runs in. What the owner is told is read from one mocked
 * logger, which is emptied before each test, while the table of plugins and the registered getter
 * stay until a test replaces them.
 */
import { beforeEach, expect, test, vi } from 'vitest';

// Vitest runs a hoisted block ahead of the imports, so modules that read `window` while they load
// find the global object there.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import '@/mobile/prelude';
import type { PluginApi } from '@/lang/contracts/plugin_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { register_logger } from '@/logger';
import { get_ktype_ids } from '@/services';
import { runmode_pluginservice_getter } from '@/services/client/runmode_pluginservice_getter';
import { install } from '../../../test/plugins.ts';
import { open_world } from '../../../test/world.ts';
import { get_plugin, initialize } from './plugin_getter';

const log = vi.fn();
/**
 * The logger gets the message as its second argument; the first and any further ones are dropped
 * here.
 */
const told = () => log.mock.calls.map(([, message]) => message);
beforeEach(() => {
  log.mockClear();
  register_logger({ log });
});

/**
 * The single entry has the id `a`, which is why the keys expected below end in it, as in
 * `shared_headers_a`.
 */
const secret = (key: string) => ({ a: { key, visibility: 'secret' as const } });
const types = JSON.stringify({
  'plugin_api.find': {
    caption: 'Book',
    fields: { _p_title: { caption: 'title', ret_ktype: 'text' } },
  },
});
/**
 * The calls differ in what decides about offering them: `draft` lacks `initialized` and must stay
 * hidden, and the three actions have rank 5, none and 0. `types` is a text, so it has to be parsed
 * before the type can be found.
 */
const api: PluginApi = {
  human: 'Catalogue',
  auth: 'private_key_header',
  shared_headers: secret('App'),
  calls: {
    find: {
      name: 'Find',
      publish_as: 'data',
      initialized: true,
      types,
      headers: secret('X'),
    },
    late: { name: 'Late', publish_as: 'action', no_types: true, rank: 5, params: secret('Y') },
    plain: { name: 'Plain', publish_as: 'action', no_types: true },
    first: { name: 'First', publish_as: 'action', no_types: true, rank: 0 },
    draft: { name: 'Draft', publish_as: 'data' },
  },
};

// `plain` has no rank and is expected between rank 0 and rank 5. The secret parameter `Y` of
// `late` isn't among the expected keys, while the header `X` of `find` is.
test('a plugin offers the calls that its author has tried, their types, and the keys they need', () => {
  open_world({});
  const plugin = install({ plugin_api: api, shared_keys: { appsecret: { caption: 'Own' } } });
  expect(plugin.display()).toBe('Catalogue');
  expect([plugin.public_calls(), plugin.action_calls()]).toEqual([
    ['find'],
    ['first', 'plain', 'late'],
  ]);
  const [type] = plugin.get_public_ktypes();
  expect(type).toBe('plugin_api.find');
  expect(plugin.get_call('find')?.get_ktype_id()).toBe(`api.${plugin.name}.${type}`);
  expect(plugin.get_ktype('plugin_api.find')?.display()).toBe('Book (Catalogue)');
  expect(plugin.get_call('unknown')).toBeUndefined();
  expect(Object.entries(plugin.get_keys()).map(([name, { caption }]) => [name, caption])).toEqual([
    ['appsecret', 'Own'],
    ['shared_headers_a', 'App (shared headers)'],
    ['find_headers_a', 'Find - X (header)'],
  ]);
});

test('requests are signed with the keys of the settings, and never go out unsigned', () => {
  const app = open_world({ lib: { appname: () => 'test-app' } });
  // Drops what stands before the first underscore: a setting `x_shared_headers_a` gives "value of
  // shared_headers_a". Names that end in `_test` have no value.
  vi.spyOn(app, 'get_private_setting').mockImplementation((name) =>
    name.endsWith('_test') ? undefined : `value of ${name.split('_').slice(1).join('_')}`,
  );
  // Both steps work on one request, the shared headers first and then the authentication, so the
  // result shows whether the second keeps what the first has added.
  const sign = (given: Partial<PluginApi>) => {
    const request: AuthorValue = { url: 'https://books' };
    const authenticator = install({ plugin_api: { ...api, ...given } }).get_authenticator();
    authenticator.add_shared_params_and_headers?.(request);
    return authenticator.add_authentication(request);
  };
  expect(sign({})).toMatchObject({
    headers: { App: 'value of shared_headers_a', Authorization: 'value of appsecret' },
  });
  expect(sign({ auth: 'private_key_url' })).toMatchObject({
    url: 'https://books?private_key=value of appsecret',
  });
  // The cast lets a kind through that the type forbids. It has to throw instead of giving back a
  // request without a signature.
  expect(() => sign({ auth: 'handshake' as never })).toThrow('unknown authentication of a plugin');
});

test('a refusal is told to the owner with the plugin’s own words', () => {
  open_world({});
  const plugin = install({ plugin_api: api });
  const reply = { statusCode: 404, body: 'gone' };
  expect(() => plugin.response_to_data({}, reply, null, plugin.get_call('find'))).toThrow(
    expect.objectContaining({
      args: expect.objectContaining({
        display: expect.stringContaining('Please contact the plugin author directly'),
      }),
    }),
  );
});

// An empty definition gives nothing and logs nothing, a missing one is logged, and a text that
// can't be parsed throws. Asking twice must give the same object.
test('who asks for a plugin that the app lacks gets nothing, and the owner is told', () => {
  initialize(runmode_pluginservice_getter);
  globalThis.plugins = { empty: {}, text: '{"human":"Stars"}', broken: '{' };
  expect(get_plugin('text')?.display()).toBe('Stars');
  expect(get_plugin('text')).toBe(get_plugin('text'));
  expect(get_plugin('empty')).toBeUndefined();
  expect(told()).toEqual([]);
  expect(get_plugin('lost')).toBeUndefined();
  expect(told()).toEqual(['Plugin could not be loaded']);
  expect(() => get_plugin('broken')).toThrow('json_parse failure');
});

test('a plugin under test is found by the id that the app uses, and says what it is', () => {
  initialize(runmode_pluginservice_getter);
  // The table has only `stars`, so `stars_current` is found by the second lookup of the getter,
  // with the plain id. Version 99 is unknown and is treated as the newest.
  globalThis.plugins = { stars: { human: 'Stars', dependencies: { plugin_api_version: 99 } } };
  const plugin = get_plugin('stars_current');
  expect([plugin?.display(), plugin?.name, plugin?.pv.responsive_version]).toEqual([
    ...['Stars (testing)', 'stars_current', 1],
  ]);
  // The getter warns before it constructs the wrapper, hence this order. It tells of testing once
  // per loaded module, so an earlier test that builds a plugin under test would make the first
  // message vanish here.
  expect(told()).toEqual([
    expect.stringContaining('Using plugins in testing mode'),
    'unknown plugin API version',
  ]);
});

test('a plugin whose definition has an error is left out where all are asked', () => {
  const plugin = install({ plugin_api: api });
  // The spread keeps the entries that are already in the table; only `broken` is added.
  globalThis.plugins = { ...globalThis.plugins, broken: '{' };
  const plugins = { broken: '1.0.0', [plugin.name]: '1.0.0' };
  open_world({ app: { settings: { client_safe: { plugins } } } });
  expect(or_throw().app().list_plugins()).toHaveLength(2);
  expect(get_ktype_ids()).toEqual([`api.${plugin.name}.plugin_api.find`]);
  expect(told()).toEqual(['The definition of a plugin has an error']);
});

test('what a plugin writes among its packages is there for itself alone', () => {
  globalThis.plugins = { stars: { human: 'Stars' }, charts: { human: 'Charts' } };
  initialize(runmode_pluginservice_getter, () => ({ react: 'the library' }));
  const [stars, charts] = [get_plugin('stars', '1.0.0'), get_plugin('charts', '1.0.0')];
  stars.mobileLibraries.react = 'its own';
  expect(stars.mobileLibraries).toEqual({ react: 'its own' });
  expect(charts.mobileLibraries).toEqual({ react: 'the library' });
});
