/*
 * Follows a made-up service, `shop`, from its registration through its keys, actions, events and
 * calls. Its classes declare just enough to reach each branch, and the settings, secrets and app
 * version come from a test world that is opened anew before each test. The plugin itself is
 * registered once, so definitions made in one test may still be there in the next.
 */
import { beforeEach, expect, test, vi } from 'vitest';

// Hoisted above the imports, since modules may look for `window` as soon as they are loaded.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import client_config from '@/client_config';
import type { AuthorValue } from '@/lang/contracts/values';
import type { Action } from '@/lang/workflow/Action';
import { get_plugin, initialize } from '@/services/shared/plugin_getter';
import { load_plugin } from '@/services/shared/plugin_loader';
import { initialize as initialize_loader } from '@/services/shared/plugin_loader_init';
import { register_plugin } from '@/services/shared/plugin_registry';
import { editor_host } from '../../test/editor_host.ts';
import { open_world } from '../../test/world.ts';
import { Call, NoAuth, Service } from '.';

class Order extends Call {
  static can_be_used_as_action = true;
  override human = 'Order a book';
  override ktype_id = 'text';
  override _must_proxy = true;
  parameters = { params_isbn: { display: '(param.) isbn', editor: 'ShortText' } };
}
/**
 * Differs from `Order` only in the static flag, so a missing action for `browse` can come from
 * nothing else.
 */
class Browse extends Order {
  static override can_be_used_as_action = false;
}
class Shop extends Service {
  override authenticator = new NoAuth();
  override keys = { appid: { type: 'client_safe' }, appsecret: { type: 'secure' } };
  /**
   * `wave` is both a call and a declared action, which shows that the declaration wins.
   */
  override calls = { order: Order, browse: Browse, wave: Order };
  override actions = { wave: { field_names: {}, display: () => 'Wave' } };
  override events = { arrived: { display: () => 'A book arrived' } };
  override public_values = ['book'];
}
register_plugin('shop', { cls: Shop });
const shop = () => get_plugin('shop') as Shop;

let app_version: string;
beforeEach(() => {
  app_version = 'test';
  initialize_loader();
  const settings = { client_safe: { shop_appid: 'live', shop_appid_test: 'trial' } };
  const app = open_world({ app: { settings }, lib: { appname: () => 'test-app' } });
  // Only the app's server has these.
  const secrets: Record<string, string> = { shop_appsecret: 'quiet' };
  vi.spyOn(app, 'get_private_setting').mockImplementation((name) => secrets[name]);
  // Reads the variable at each call, so a test can change the version midway.
  vi.spyOn(app, 'app_version').mockImplementation(() => app_version);
});

test('a built-in service is found in any version, others are asked of the app', () => {
  initialize((_, id, version) => ({ id, version }));
  expect(get_plugin('shop', '2.0.0')).toBe(shop());
  expect(get_plugin('other', '2.0.0')).toEqual({ id: 'other', version: '2.0.0' });
});

test('keys stand in the settings; an app in development may have its own', () => {
  const keys = () => ['appid', 'appsecret'].map((name) => shop().get_key(name));
  // 'test' is not a live version, so `shop_appid_test` is read first. The secret has no `_test`
  // value and falls back to 'quiet'.
  expect(keys()).toEqual(['trial', 'quiet']);
  app_version = 'live';
  expect(keys()).toEqual(['live', 'quiet']);
  const { env } = client_config;
  client_config.env = 'dev';
  // The version is still 'live' here; the environment alone is enough to bring back the test key.
  expect(keys()).toEqual(['trial', 'quiet']);
  client_config.env = env;
  expect(shop().get_key('server_redirect')).toBe(null);
  expect(() => shop().get_key('pin')).toThrow('missing key for service');
});

test('the loader finds what the service declares, and makes actions of its calls', () => {
  const action = (name: string) => load_plugin(`Action:shop-${name}`, true) as AuthorValue;
  expect(action('wave')).toMatchObject({ is_plugin: true, service: 'shop', category: 'plugins' });
  expect(action('order')).toMatchObject({ server_method: 'external_call_server_action' });
  // `browse` is a call that may not be an action, and `unknown` is no call at all. Both give null
  // instead of an error.
  expect([action('browse'), action('unknown')]).toEqual([null, null]);
  const event = () => load_plugin('Event:shop-arrived');
  expect(event()).toMatchObject({ is_plugin: true, service: 'shop' });
  // The same object, not an equal one: the definition is made once and kept.
  expect(event()).toBe(event());
  expect(load_plugin('Event:shop-left', true)).toBe(null);
});

test('authors fill in what a call takes, and find the way to its keys', () => {
  const host = editor_host();
  open_world({ lib: host.lib });
  const rows = (name: string) =>
    shop()
      .get_action(`shop-${name}`)
      ?.fields?.({} as Action) ?? [];
  expect(rows('order')).toMatchObject([
    { name: 'params_isbn', caption: '(param.) isbn', editor: 'ShortText' },
    { name: 'key_info' },
  ]);
  // The declared action has no fields of its own, and those of the call with the same name are not
  // mixed in. Only the row for the keys is left.
  expect(rows('wave').map((row) => row.name)).toEqual(['key_info']);
  // The row for the keys comes last, after the parameters of the call.
  rows('order').at(-1)?.click_cb?.();
  expect(host.told()).toEqual([['show_plugin_keys', 'shop']]);
});

test('what the service lacks is told by name', () => {
  expect(() => shop().get_call('unknown')).toThrow('The call unknown on Shop is not defined');
  expect(() => shop().get_public_ktypes()).toThrow('Could not find value book in shop');
});
