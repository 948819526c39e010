/*
 * Runs the dropdown sets against a small app and checks what each of them offers, hides and sets
 * off. Before each test a new editor host is made, the plugin table is handed to the plugin
 * getter, and a world is opened with data types, option sets and a page with two elements. The
 * lists are then read from the sections of the contents. Where an entry opens a dialog or leads
 * elsewhere, host.told() gives the calls that reached the host.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { editor_host } from '../../test/editor_host';
import { open_world } from '../../test/world';

// vi.hoisted runs ahead of the static imports, so window is there when the imported modules are
// evaluated.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import type { DropdownContents } from '@/editor/dropdown_contents';
import type { AuthorValue } from '@/lang/contracts/values';
import { initialize } from '@/services/shared/plugin_getter';
import * as sets from './dropdown_sets';

const plugins: Record<string, AuthorValue> = {
  waves: {
    get_public_ktypes: () => ['swell', 'raw'],
    get_ktypes: () => ({
      swell: { full_name: 'api.waves.swell' },
      raw: { full_name: 'api.waves.raw' },
    }),
    // Only swell is storable, and that tells the two large type dropdowns apart: a field can hold
    // swell alone, a list can hold raw as well.
    get_ktype: (name: string) => ({ display: () => `Waves ${name}`, storable: name === 'swell' }),
    // Three shapes of provider: a plain text, which is shown under the display of the plugin, an
    // object with both id and display, and one without a display, which must not be listed.
    get_oauth_providers: () => ['waves', { id: 'waves-x', display: 'Another' }, { id: 'nameless' }],
    get_public_calls: () => ['forecast'],
    get_call: () => ({ display: () => 'Forecast' }),
  },
  interactions: {
    // api_list leaves this call out by name, so the forecast is the only one expected there.
    get_public_calls: () => ['get_mouse_data'],
    get_call: () => ({ display: () => 'Mouse' }),
    is_storage_provider: () => true,
  },
};

const nothing = () => [];
// Gives each plugin defaults for the methods that it doesn't define. The plugin is spread last so
// that its own methods win, as is_storage_provider does for interactions.
for (const [name, plugin] of Object.entries(plugins)) {
  plugins[name] = {
    name,
    display: () => name,
    is_storage_provider: () => false,
    get_oauth_providers: nothing,
    get_public_ktypes: nothing,
    ...plugin,
  };
}

let host: ReturnType<typeof editor_host>;

beforeEach(() => {
  host = editor_host();
  // An id without an entry, such as gone in the settings below, gives undefined, and the sets have
  // to cope with such a plugin.
  initialize((_, id) => plugins[id ?? '']);
  // Some entries are here because they must not appear: the deleted field old_text, the deleted
  // option mad and the option set without a display. Others are stored out of order, such as sad
  // before glad, so that sorting shows.
  open_world({
    lib: { ...host.lib, load_custom: () => ({}) },
    app: {
      settings: { client_safe: { plugins: { waves: '1', interactions: true, gone: '2' } } },
      user_types: {
        user: { display: 'User', fields: { name_text: { display: 'name', value: 'text' } } },
        poem: { display: 'Poem', fields: {} },
        book: {
          display: 'Book',
          fields: {
            title_text: { display: 'title', value: 'text' },
            old_text: { display: 'old', value: 'text', deleted: true },
          },
        },
      },
      option_sets: {
        mood: {
          display: 'Mood',
          values: {
            sad: { display: 'Sad', sort_factor: 2, db_value: 'blue' },
            glad: { display: 'Glad', sort_factor: 1 },
            mad: { display: 'Mad', deleted: true },
          },
        },
        unnamed: {},
      },
      pages: {
        home: {
          id: 'home',
          name: 'home',
          type: 'Page',
          elements: {
            lamp: {
              id: 'lamp',
              type: 'Group',
              custom_states: {
                lit_: { display: 'lit', value: 'boolean' },
                hue_: { display: 'hue', value: 'text' },
              },
            },
            card: { id: 'card', type: 'CustomElement', properties: { custom_id: 'reused' } },
          },
        },
      } as AuthorValue,
      element_definitions: { reused: { id: 'reused', name: 'Card' } },
    },
  });
});

/**
 * Gives the displays under the name of their section. toEqual ignores the order of keys, so this
 * tests the order within a section but not that of the sections.
 */
const displays = (contents: DropdownContents) =>
  Object.fromEntries(
    Object.entries(contents.sections()).map(([name, items]) => [
      name,
      items.map((item) => item.display),
    ]),
  );

test('types are offered by kind, those of things in the order of their names', () => {
  const fields = displays(sets.allowableKtypes());
  expect(fields).toEqual({
    'Option Sets': ['Mood'],
    'Data Types': ['User', 'Book', 'Poem'],
    'Basic Types': expect.arrayContaining(['text', 'number', 'yes / no']),
    'Plugin Types': ['Waves swell'],
  });
  // User already heads the data types and must not be listed a second time.
  expect(fields['Basic Types']).not.toContain('User');
  expect(displays(sets.displayableInListKtypes())['Plugin Types']).toEqual([
    'Waves raw',
    'Waves swell',
  ]);
  // A list type is not among the choices, so this text comes from get_display_for_literal.
  expect(sets.customTypes().get_display('list.custom.book')).toBe('List of Books');
});

test('a filter keeps its group out, and nothing else', () => {
  const ids = [
    ...['api.waves.raw', 'text', 'custom.book', 'api.waves.swell', 'option.mood'],
    ...['date_range', 'custom.static.device'],
  ];
  // Collects the ids that each filter rejects. Groups overlap: swell is rejected by no_plugins and
  // no_api, but raw by no_plugins alone, because it can't be stored. In the same way date_range is
  // both a primitive and a range.
  const left_out = Object.entries(sets.filters()).map(([name, keeps]) => [
    name,
    ids.filter((value) => !keeps({ display: '', value })),
  ]);
  expect(Object.fromEntries(left_out)).toEqual({
    no_plugins: ['api.waves.raw', 'api.waves.swell'],
    no_primitives: ['text', 'date_range'],
    no_data_types: ['custom.book', 'custom.static.device'],
    no_api: ['api.waves.swell'],
    no_option_sets: ['option.mood'],
    no_ranges: ['date_range'],
    no_readonly: ['custom.static.device'],
  });
});

/**
 * Turns on each switch that adds an entry. The user type then gets them all, while a book goes
 * without the three in of_users.
 */
const everything = {
  add_email_field_for_user_type: true,
  add_stripe_customer_id: true,
  add_unique_id: true,
  include_all_fields: true,
  add_email_confirmed_field_for_user: true,
  add_pw: true,
  show_random_sort_option: true,
  show_dynamic_sort_option: true,
};
const built_in = ['Created Date', 'Modified Date', 'Created By', 'Slug'];
const of_users = ['Stripe Customer ID', 'email confirmed', 'password'];
const of_all = ['Any field', 'unique id', 'Change which field...', 'Random sorting', 'Unsorted'];

// The deleted field appears in no row. Built-in fields can be read but not written, so they are
// missing where the kind is writeable. text has no fields at all and still gets the special entry
// that was asked for.
test.each<[Parameters<typeof sets.custom_fields>[0], string[]]>([
  [{ ktype_name: 'custom.book' }, ['title', ...built_in]],
  [{ ktype_name: 'custom.book', field_kind: 'writeable' }, ['title']],
  [{ ktype_name: 'custom.static.device', field_kind: 'writeable' }, []],
  [{ ktype_name: 'text', include_all_fields: true }, ['Any field']],
  [{ ktype_name: 'user' }, ['name', ...built_in]],
  [
    { ktype_name: 'user', field_kind: 'writeable', ...everything },
    ['email', 'name', ...of_users, ...of_all],
  ],
  [
    { ktype_name: 'custom.book', field_kind: 'writeable', ...everything },
    ['email', 'title', ...of_all],
  ],
])('the fields of %j', (options, expected) => {
  expect(displays(sets.custom_fields(options))['']).toEqual(expected);
});

test('only where fields are written can a new one be made', () => {
  const accelerator = (ktype_name: string, field_kind: 'writeable' | 'readable') =>
    sets.custom_fields({ ktype_name, field_kind }).options.new_option_accelerator;
  expect(accelerator('custom.book', 'readable')).toBeUndefined();
  // Asking for writeable fields is not enough, since the static type itself can't be written.
  expect(accelerator('custom.static.device', 'writeable')).toBeUndefined();
  const made = vi.fn();
  accelerator('custom.book', 'writeable')?.onClick(made);
  expect(host.told()).toEqual([
    [
      'show_new_field_dialog',
      { elements: [], type: 'custom.book', is_message: false, source: 'custom_fields' },
    ],
  ]);
  // The dialog of the test host answers with new_text, and the dropdown has to hear of it as
  // something made.
  expect(made).toHaveBeenCalledWith(true, 'new_text');
});

test('states are chosen, deleted and made; those of a reusable element where it is defined', () => {
  const states = sets.custom_states('lamp');
  const items = states.sections()[''] ?? [];
  // The page stores lit before hue, so this order comes from sorting by display.
  expect(items).toMatchObject([
    { display: 'hue', value: 'custom.hue_' },
    { display: 'lit', value: 'custom.lit_' },
  ]);
  // Boolean only fills the place of a missing is_legal. Both names are texts that aren't empty, so
  // it would give true twice and the test would fail.
  expect(['custom.lit_', 'custom.lost_'].map(states.options.is_legal ?? Boolean)).toEqual([
    true,
    false,
  ]);
  // The host records the calls in this order: delete, new state, reusable element. card is a
  // CustomElement, so its entry opens no dialog but leads to the definition that custom_id names,
  // which is called Card.
  items[0]?.delete_fn?.();
  states.options.new_option_accelerator?.onClick(() => {});
  sets.custom_states('card').options.new_option_accelerator?.onClick(() => {});
  expect(host.told()).toEqual([
    ['show_delete_state_dialog', 'custom.hue_'],
    ['show_new_state_dialog', { elements: [], element: 'lamp', is_message: false }],
    ['switch_to_reusable', 'Card'],
  ]);
  // An id without an element gives an empty list and no error.
  expect(displays(sets.custom_states('nobody'))).toEqual({ '': [] });
});

test.each([
  [false, false, ['glad', 'blue']],
  [true, false, ['all values', 'glad', 'blue']],
  [true, true, [null, 'all values', 'glad', 'blue']],
])('options with all %s and none %s', (all, none, expected) => {
  // Joins the sections in their own order, so null comes before all values, and both before the
  // options. glad has the sort factor 1 and sad the factor 2. The value of sad is its db_value,
  // blue.
  const items = Object.values(sets.option_values('option.mood', all, none).sections()).flat();
  expect(items.map((item) => item.value)).toEqual(expected);
});

test('plugins offer logins, calls and storage, and more of them can be added', () => {
  const items = (contents: DropdownContents) =>
    (contents.sections()[''] ?? []).map(({ display, value }) => [display, value]);
  // The plugin names Another second, and sorting by display puts it first.
  expect(items(sets.oauth_providers())).toEqual([
    ['Another', 'waves-x'],
    ['waves', 'waves'],
  ]);
  expect(items(sets.api_list())).toEqual([['Forecast', 'waves.forecast']]);
  expect(items(sets.file_storage_providers())).toEqual([
    ['Kestro Storage', 'kestro'],
    ['interactions', 'interactions'],
  ]);
  const add = vi.fn();
  // The first press comes before a callback is registered and must do nothing, so two presses
  // leave one recorded call. This needs a module in which no earlier test has registered one.
  const press = () => sets.api_list().options.new_option_accelerator?.onClick(() => {});
  press();
  sets.registerAddPlugin(add);
  press();
  expect(add.mock.calls).toEqual([[{ types: ['api'] }]]);
});
