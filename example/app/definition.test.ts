/*
 * Checks what `ship` makes of a written app. One half is completeness: each node can be found by
 * its id, and the app reads back as it was written. The other half is what must stay on the
 * server: keys of services, private addresses, code of plugins and the steps of backend workflows.
 * Most tests write a tiny app, ship it and compare the result with the parts that phones may know.
 */
import { expect, test } from 'vitest';
import { RuntimeJSON } from '@/lang/json';
import { expand_object } from '@/lang/json/shrinks';
import { definition as elements } from '../elements/definition.ts';
import { generate } from '../generate.ts';
import { definition } from './definition.ts';
import { ship } from './ship.ts';
import { by_id, on_tap } from './stored_forms.ts';
import { numbered } from './version_number.ts';

// The id in the second column belongs to a node of that app, and so shows that the index isn't
// empty.
test.each([
  ['the example', 'book_title', definition],
  ['a large app', 'book_title', generate(0.5)],
  ['the app of the element types', 'button_pressed', elements],
])(
  '%s ships with all its nodes in the index and reads back as it was written',
  (_, id, written) => {
    const { appjson } = ship(written);
    const root = new RuntimeJSON(appjson, null, null, null, appjson._id, appjson.app_version);
    const ids = Object.keys(root.raw_index('id_to_path'));
    expect(ids).toContain(id);
    // Follows each id through its path and back to the node's own id. Comparing the list of
    // mismatches with an empty one makes a failure name the ids at fault.
    expect(ids.filter((id) => root.by_id(id).id() !== id)).toEqual([]);
    // Shipping adds the index, which the written app doesn't have.
    const { _index, ...read } = root.raw();
    // `ship` returns plugins beside the app, so they are left out here. The trip through JSON
    // drops entries that are `undefined`.
    const { plugins: _plugins, ...app } = JSON.parse(JSON.stringify(numbered(written)));
    // Of backend workflows phones get the heads.
    expect({ ...read, api: app.api }).toEqual(app);
  },
);

test('no workflow is lost where two of a view have one id', () => {
  // The ids come from the name of the element that is tapped, so both are "go_tapped". As keys of
  // one object the second would silently replace the first.
  const both = () => by_id(on_tap('go', ['GoPrevious']), on_tap('go', ['LogOut']));
  expect(both).toThrow('Two things have the id "go_tapped"');
});

test('phones get the app without the keys of its services', () => {
  // Of `secure` only `mobile` may pass.
  const secure = { catalogue_secret: 'a key', mobile: { app_scheme: 'shop' } };
  const { appjson } = ship({ _id: 'shop', app_version: 'live', settings: { secure } });
  expect(appjson).toHaveProperty('settings', { secure: { mobile: secure.mobile } });
});

test('phones get no key of an API that its author has written beside what they may know', () => {
  // Holds both kinds of value: that of the URL's parameter may be known, that of the private
  // header may not.
  const call = {
    name: 'Rates',
    url: 'https://rates.test/[day]',
    url_params: { 0: { key: 'day', value: 'today' } },
    headers: { 0: { key: 'x-key', value: 'a key', private: true } },
  };
  // "a key" stands in the private key, in the headers and in the address of `hidden`, so one
  // search through the whole text covers all three places.
  const bank = {
    human: 'Bank',
    auth: 'private_key_header' as const,
    private_key: 'a key',
    calls: { rates: call, hidden: { ...call, url: 'https://bank.test/a key', url_private: true } },
  };
  const client_safe = { kestro_version: 30, apiconnector2_apis: { bank } };
  const { appjson } = ship({ _id: 'shop', app_version: 'live', settings: { client_safe } });
  expect(JSON.stringify(appjson)).not.toContain('a key');
  const { private_key: _, ...known } = bank;
  const headers = { 0: { key: 'x-key', private: true } };
  // `rates` keeps its URL, while `hidden` loses it because of `url_private`. The header stays in
  // both, without its value.
  const { url: __, ...hidden } = { ...call, headers, url_private: true };
  expect(expand_object(appjson)).toHaveProperty('settings.client_safe', {
    kestro_version: 30,
    apiconnector2_apis: { bank: { ...known, calls: { rates: { ...call, headers }, hidden } } },
  });
});

test('the code that plugins run on the server stays there, and so do their keys', () => {
  const client = { fn: 'function(properties) {}' };
  const server = { fn: 'function() { return "a secret"; }' };
  // The action itself stays known to phones with its type, but its `code` arrives empty.
  const plan = { type: 'server_side' as const, code: { server, package: server } };
  const header = { key: 'x-key', visibility: 'secret' };
  const api = (shared: object) => ({ shared_headers: { 0: shared } }) as object;
  const plugin_actions = { show: { code: { client } }, plan };
  const plugins = {
    mail: { plugin_api: api({ ...header, value: 'a key' }), plugin_actions },
  };
  const written = { _id: 'shop', app_version: 'live', plugins };
  const sent = JSON.parse(JSON.stringify(ship(written).plugins));
  expect(sent).toEqual({
    mail: {
      plugin_api: api(header),
      plugin_actions: { show: { code: { client } }, plan: { type: 'server_side', code: {} } },
    },
  });
  // With `true` the plugins come back whole, including keys and server code.
  expect(ship(written, true).plugins).toEqual(plugins);
  // Plugins may also be given as JSON texts. A text that can't be parsed gives an empty plugin
  // instead of an error.
  const texts = { mail: JSON.stringify(plugins.mail), broken: '{' } as object;
  expect(ship({ ...written, plugins: texts as typeof plugins }).plugins).toEqual({
    ...ship(written).plugins,
    broken: {},
  });
});

test('what backend workflows do stays on the server', () => {
  const steps = { 0: { id: 'mail', type: 'SendEmail', properties: { to: 'boss@shop.example' } } };
  const told = { wf_name: 'restock', parameters: { 0: { key: 'product', value: 'text' } } };
  const restock = { id: 'restock', type: 'APIEvent', properties: told };
  // Only `told`, the name and the parameters, reaches phones. The condition and the flag about
  // privacy go the way of the steps.
  const properties = { ...told, condition: 'margin', ignore_privacy_rules: true };
  const written = {
    _id: 'shop',
    app_version: 'live',
    api: { a: { ...restock, properties, actions: steps } },
  };
  const { appjson } = ship(written);
  expect(expand_object(appjson.api)).toEqual({ a: restock });
  // The step "mail" isn't in the index either, so not even its id gets out.
  expect(Object.keys(appjson._index.id_to_path)).toEqual(['restock']);
});
