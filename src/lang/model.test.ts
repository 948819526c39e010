import { beforeEach, expect, test, vi } from 'vitest';
import { lib_of } from '../../test/lib';
import { open_world } from '../../test/world';
import type { PrivateSetting, PublicSetting } from './contracts/settings';

vi.hoisted(() => vi.stubGlobal('window', {}));

import client_config from '@/client_config';
import { NOT_STATIC_PROP } from '@/constants/elements';
import { register_style_property } from '@/core/style_properties';
import { set_global_lib } from '@/lib';
import type { ApplicationVersion } from './app/ApplicationVersion';
import { consolidate } from './app/consolidate';
import { appquery } from './appquery';
import type { ElementDefinition } from './contracts/element_definition';
import type { AuthorValue } from './contracts/values';
import * as nodes from './nodes';
import { sort_types_fn } from './types/sort_types';
import { get_special_fields, SPECIAL_TYPES } from './types/special_types';

const moving = { type: 'PageData', properties: { name: 'Current Page Name' } };
const state = (properties: AuthorValue) => ({ id: 's', condition: true, properties });

const definitions: Record<string, ElementDefinition> = {
  'Element:Text': {
    display: 'Text',
    field_names: {
      text: { default: '...edit me...' },
      font_size: { default: 14, in_style: true },
      bgcolor: { default: '#FFF', in_style: true },
      padding_top: { default: 0, in_style: true, allow_overrides: true },
      icon: {},
    },
    styleable_properties: { icon: false },
    get_states: () => ['is_hovered'],
  },
  'Element:Page': { field_names: { responsive_version: {}, tz_type: {} }, can_have_children: true },
};
for (const name of ['font_size', 'bgcolor', 'padding_top', 'font_family', 'icon']) {
  register_style_property(name);
}

const definition = {
  _id: 'shop',
  settings: {
    client_safe: { initial_mobile_view: 'home', kestro_version: 22, style_version: 0 },
    secure: { key: 'secret' },
  },
  mobile_views: {
    home: {
      id: 'home',
      type: 'MobileView',
      name: 'home',
      is_mobile_view: true,
      properties: { responsive_version: 1 },
      elements: {
        first: {
          id: 'first',
          type: 'Text',
          default_name: 'Text A',
          style: 'heading',
          properties: { text: 'Hello', font_size: 20, padding_top: 8, icon: 'own' },
          states: { 0: state({ text: 'Bye' }) },
        },
        group: {
          id: 'group',
          type: 'Group',
          elements: { inner: { id: 'inner', type: 'Text', properties: { text: moving } } },
        },
      },
      workflows: {
        w1: { id: 'w1', type: 'ButtonClicked', properties: { element_id: 'first' } },
        w2: { id: 'w2', type: 'ButtonClicked', properties: { element_id: 'inner' } },
      },
    },
  },
  element_definitions: {
    card: {
      id: 'card',
      name: 'card',
      type: 'CustomDefinition',
      properties: {
        parameters: { 0: { param_id: 'a_b', default_value: 7 }, 1: { param_id: 'a' } },
      },
    },
  },
  styles: {
    heading: {
      type: 'Text',
      properties: { font_size: 30, bgcolor: '#000', padding_top: 2, icon: 'styled' },
      states: { 0: state({ bgcolor: '#F00' }) },
    },
  },
  user_types: {
    user: { display: 'User' },
    pear: { display: 'Pear', deleted: true },
    apple: {
      display: 'apple',
      fields: {
        weight: { display: 'Weight', value: 'number', default_val: '3' },
        tags: { display: 'Tags', value: 'list.text', default_val: 'x' },
        color: { display: 'Colour', value: 'option.color', default_val: 'red' },
      },
      privacy_role: { everyone: { display: 'All users' } },
    },
  },
  option_sets: {
    color: {
      values: {
        opt1: {
          display: 'Red',
          db_value: 'red',
          shades: { 0: 'a', 2: 'c', length: 3 },
          mixed: { 0: 1, x: 2 },
        },
        opt2: { display: 'Blue', db_value: '' },
        length: 2,
      },
    },
    keyed: {
      attributes: { db_value: { value: 'text' } },
      values: { opt1: { db_value: 'red' } },
    },
  },
};

let app: ApplicationVersion;

/** Runs the shop; `change` may alter its definition before. */
function run(change: (shop: AuthorValue) => void = () => {}, lib: AuthorValue = {}) {
  const shop: AuthorValue = structuredClone(definition);
  change(shop);
  const current_timezone = () => 'Europe/Rome';
  app = open_world({ app: shop, definitions, lib: { current_timezone, ...lib } });
}
beforeEach(() => run());

const first = () => app.element('first') as AuthorValue;
const version = (shop: AuthorValue, value: number) => {
  shop.mobile_views.home.elements.first.element_version = value;
};

test('an element value gives way to its style, from version 4 on the other way round', () => {
  const read = (name: string) => first().get_styleable_static_property(name);
  expect(['font_size', 'bgcolor', 'padding_top', 'icon'].map(read)).toEqual([30, '#000', 8, 'own']);
  run((shop) => version(shop, 4));
  expect(['font_size', 'bgcolor'].map(read)).toEqual([20, '#000']);
  run((shop) => {
    version(shop, 4);
    shop.mobile_views.home.elements.first.properties.font_size = null;
  });
  expect(read('font_size')).toBe(30);
});

test('an element tells which of its properties a style may give', () => {
  expect(first().get_styleable_properties()).toMatchObject({ font_size: true, icon: false });
});

test('what an expression or a state can change is not static, the rest is known at once', () => {
  const precomputed = first().get_precomputed();
  expect(precomputed).toMatchObject({
    text: NOT_STATIC_PROP,
    bgcolor: NOT_STATIC_PROP,
    font_size: 30,
  });
  expect(app.element('inner')?.get_precomputed()).toEqual({ text: NOT_STATIC_PROP });
  expect(app.style('heading').get_precomputed()).toMatchObject({
    font_size: 30,
    bgcolor: NOT_STATIC_PROP,
  });
});

test('a state of an older version counts for what its properties have become', () => {
  run((shop) => {
    const element = shop.mobile_views.home.elements.first;
    element.states[0].properties = { font_face: 'Lato:::bold' };
    shop.settings.client_safe.style_version = 1;
  });
  expect([first().element_version(false), first().element_version(true)]).toEqual([0, 1]);
  expect(first().get_precomputed()).toMatchObject({
    font_family: NOT_STATIC_PROP,
    font_weight: NOT_STATIC_PROP,
  });
});

test('an element knows its place: view, parents, children, workflows', () => {
  const inner = app.element('inner') as AuthorValue;
  expect(inner.root().name()).toBe('home');
  expect(inner.root_is_mobile()).toBe(true);
  expect(inner.is_responsive_v1()).toBe(true);
  expect(inner.parents().id()).toEqual(['group', 'home']);
  expect(inner.root().find_elements_custom('Text').id()).toEqual(['first', 'inner']);
  expect(inner.get_related_workflows('ButtonClicked').id()).toEqual(['w2']);
  expect([first().is_top_level(), inner.is_top_level()]).toEqual([true, false]);
  expect(app.element('inner')).toBe(inner);
  expect([app.element('gone')?.exists(), app.by_id('gone'), app.element('')]).toEqual([
    false,
    null,
    null,
  ]);
  expect(first().get_name(true)).toBe('Text A');
});

test('a search for expressions goes through the whole app', () => {
  run((shop) => {
    shop.api = {
      sync: {
        id: 'sync',
        properties: { wf_name: 'sync' },
        actions: { 0: { id: 'a', properties: { text: moving } } },
      },
    };
    shop.user_types.apple.privacy_role.owner = { condition: moving };
  });
  expect(app.find_expressions('PageData').map((expression) => expression.path())).toEqual([
    'mobile_views.home.elements.group.elements.inner.properties.text',
    'api.sync.actions.0.properties.text',
    'user_types.apple.privacy_role.owner.condition',
  ]);
  expect(app.api().events().id()).toEqual(['sync']);
});

test('the definition of a reusable element answers for the element that shows it', () => {
  const load_custom = (id: string) => ({
    field_names: {},
    custom_definition: () => app.custom_definition(id),
    get_static_property_transformer: (_: unknown, own: AuthorValue) => (name: string) =>
      name === 'top' ? own(name) : `${id}'s ${name}`,
  });
  const placed = { type: 'CustomElement', properties: { custom_id: 'card', top: 5 } };
  run((shop) => Object.assign(shop.mobile_views.home.elements.group, placed), { load_custom });
  const card = app.element('group') as AuthorValue;
  expect([card.get_static_property('top'), card.get_static_property('title')]).toEqual([
    5,
    "card's title",
  ]);
  expect(card.definition_or_self.id()).toBe('card');
  expect(app.custom_definition('card')?.get_default_value('param_a_b')).toBe(7);
});

test.each([
  [{ tz_type: 'static', tz_static: 'Asia/Tokyo' }, false, 'Asia/Tokyo'],
  [{ tz_type: 'browser', tz_static: 'Asia/Tokyo' }, false, 'Europe/Rome'],
  [{ tz_type: 'static', tz_static: 'Asia/Tokyo' }, true, 'Europe/Rome'],
  [{ tz_type_overridden: 'static', tz_static_overridden: 'Asia/Dubai' }, true, 'Asia/Dubai'],
])('a view with %o, overridden: %s, is in %s', (properties, adv_timezone_overridden, timezone) => {
  run((shop) => {
    shop.mobile_views.home.properties = properties;
    shop.settings.client_safe.adv_timezone_overridden = adv_timezone_overridden;
  });
  expect(app.page('home')?.get_page_timezone()).toBe(timezone);
});

test('options are found by what stored data calls them', () => {
  const colors = app.option_set('color');
  const ids = ['red', 'opt1', 'opt2', 'length', 'constructor'];
  expect(ids.filter((id) => colors?.value(id).exists())).toEqual(['red', 'opt2']);
  expect(colors?.values().map((value) => value.id())).toEqual(['red', 'opt2']);
  expect(app.option_set('keyed')?.value('opt1').name()).toBe('opt1');
  const red = colors?.value('red');
  // biome-ignore lint/suspicious/noSparseArray: the missing position stays missing.
  expect(red?.attr('shades')).toEqual(['a', , 'c']);
  expect(red?.attr('mixed')).toEqual({ 0: 1, x: 2 });
});

test('a data type tells its fields, and new things what they start with', () => {
  const apple = app.custom_type('apple');
  expect(apple?.get_default_fields()).toEqual([
    { name: 'color', value: 'option.color', display: 'Colour', deleted: false, default_val: 'red' },
    { name: 'tags', value: 'list.text', display: 'Tags', deleted: false },
    { name: 'weight', value: 'number', display: 'Weight', deleted: false, default_val: 3 },
  ]);
  expect([apple?.to_ktype(), app.custom_type('user')?.to_ktype()]).toEqual([
    'custom.apple',
    'user',
  ]);
  expect(apple?.privacy_role('everyone').display()).toBe('everyone');
  expect(apple?.field('nothing').exists()).toBe(false);

  const device = app.custom_type('static.device');
  expect(device?.to_ktype()).toBe('custom.static.device');
  expect(device?.field('current_user').ktype()).toBe('user');

  expect(app.custom_types(null, false, true).map((type) => type.name())).toEqual([
    'apple',
    'user',
    'device',
  ]);
  expect(
    [...app.custom_types()].sort(sort_types_fn as AuthorValue).map((type) => type.id?.()),
  ).toEqual(['apple', 'static.device', 'pear', 'user']);
  expect(() => app.custom_type('custom.apple')).toThrow('This is a value id, not a custom type');
});

test('a stored text of another kind counts as absent', () => {
  run((shop) => {
    Object.assign(shop.mobile_views.home.elements.first, { name: 5, default_name: true });
    Object.assign(shop.mobile_views.home.elements.group, { type: 7, name: { a: 1 } });
    shop.user_types.apple.fields.tags = { display: 1, value: 2, default_val: 'x' };
  });
  expect([first().get_name(true), app.element('group')?.get_name(true)]).toEqual(['Text', '']);
  const apple = app.custom_type('apple');
  expect(apple?.get_default_fields().map(({ default_val }) => default_val)).toEqual([
    'red',
    undefined,
    3,
  ]);
  expect([apple?.field('tags').exists(), apple?.field('tags').display()]).toEqual([false, null]);
});

test('a plugin type reads its fields from the plugin, and says so when that is missing', () => {
  const type = app.custom_type('securable_boxsecurable_box_file');
  expect(type?.display()).toBe('[missing: box box_file]');
  expect([type?.fields(), type?.field('size').display()]).toEqual([[], 'Missing: size']);
});

test('built-in types and fields', () => {
  const [order] = SPECIAL_TYPES;
  expect([order?.fields().length, order?.field('run_id').ktype()]).toEqual([12, 'sys.uid']);
  const names = get_special_fields({ name: () => 'user' }).map((field) => field.name());
  expect(names).toHaveLength(9);
  expect(names.slice(-2)).toEqual(['email', 'user_signed_up']);
});

test('a setting comes from an override, the definition or its default, in this order', () => {
  run((shop) =>
    Object.assign(shop.settings.client_safe, { a: { b: false }, on: true, app_language: '' }),
  );
  client_config.public_app_settings_override = { shop: { on: false, 'a.b': null } };
  expect(
    ['on', 'a.b', 'admin_email', 'app_language', 'constructor'].map((name) =>
      app.get_public_setting(name as PublicSetting),
    ),
  ).toEqual([false, false, 'admin', '', null]);
  client_config.public_app_settings_override = undefined;
  expect(
    ['key', 'admin_email'].map((name) => app.get_private_setting(name as PrivateSetting)),
  ).toEqual(['secret', null]);
  expect(app.get_sendgrid_key()).toBe(null);
  expect(() => app.get_public_setting('' as PublicSetting)).toThrow('missing name');
});

test.each([
  ['parens', 21, { 'feature_flags.parens': true, 'advanced_features.parens': false }, true],
  ['parens', 22, { 'feature_flags.parens': true, 'advanced_features.parens': false }, false],
  ['parens', 22, { 'feature_flags.parens': true }, true],
  ['parens', 22, { 'feature_flags.parens': 'true' }, false],
  ['timezone_controls', 22, {}, true],
  ['timezone_controls_page', 22, { 'advanced_features.timezone_controls_page': true }, true],
  [
    'timezone_controls_page',
    22,
    {
      'advanced_features.timezone_controls_page': true,
      'advanced_features.timezone_controls': false,
    },
    false,
  ],
  ['unheard_of', 22, {}, false],
])(
  'the advanced feature %s at runtime version %i with %o',
  (name, kestro_version, settings, on) => {
    run((shop) => {
      const stored = shop.settings.client_safe;
      stored.kestro_version = kestro_version;
      for (const [path, value] of Object.entries(settings)) {
        const [table = '', key = ''] = path.split('.');
        stored[table] = { ...stored[table], [key]: value };
      }
    });
    expect(app.has_advanced_feature_enabled(name)).toBe(on);
  },
);

test('an experiment that has become standard reads as off', () => {
  const with_version = (version: number) =>
    run((shop) => {
      Object.assign(shop.settings.client_safe, {
        kestro_version: version,
        feature_flags: { react_upgrade: true },
      });
    });
  with_version(20);
  expect(app.has_feature_enabled('react_upgrade')).toBe(true);
  with_version(21);
  expect(app.has_feature_enabled('react_upgrade')).toBe(false);
});

test('the facade answers for the app that runs now', () => {
  expect(appquery.appname()).toBe('shop');
  expect(appquery.app()).toBe(app);
  expect(appquery.get_mobile_view_by_name('home')?.is_mobile()).toBe(true);
  expect(
    appquery
      .get_mobile_view_by_name('HOME', { sanitize_name_fn: (name) => name.toLowerCase() })
      ?.id(),
  ).toBe('home');
  run((shop) => {
    shop._id = 'bakery';
  });
  expect(appquery.appname()).toBe('bakery');
  set_global_lib(lib_of({ app: () => ({}) }));
  expect(() => appquery.appname()).toThrow('Current Lib().app() is missing function');
});

test.each([
  [['pages.a.elements.x', 'pages.a.elements.y'], ['pages.a.elements']],
  [['pages.a.elements.x'], ['pages.a.elements.x']],
  [['a.b.1', 'a.b.2', 'a.b.3', 'a.b.4', 'a.b.5'], ['a.b']],
  [['api.w.x', 'api.w.y'], ['api.w']],
])('paths %o are covered by %o', (paths, prefixes) => {
  expect(consolidate(paths)).toEqual(prefixes);
});

test('each class of nodes carries the name under which it is found', () => {
  const names = nodes.list();
  expect(names.map((name) => nodes.get(name).lang_constructor)).toEqual(names);
});
