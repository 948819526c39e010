/*
 * Runs app_issues on small app definitions and compares the lines it returns. shop builds an app
 * with one view in which nothing is wrong but the step or element it is given, so a line that
 * turns up can only come from that slip or from the parts passed beside it. The table goes through
 * the slips, one line expected for each. The other tests expect silence where a check could easily
 * say too much: the example apps, a list of groups, and a search in a step that waits for a
 * connection.
 */
import { expect, test, vi } from 'vitest';

// Static imports are evaluated before a module's own statements, so a plain assignment would come
// after the modules below have loaded. Hoisted, the globals are there first.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, kestro_bundle_name: 'edit' }));

import { element, reusable, view, web_page } from '../../../test/views.ts';
import { definition } from '../../app/definition.ts';
import { is_offline, is_online } from '../../app/parts/basics.ts';
import type { Definition } from '../../app/ship.ts';
import {
  type Action,
  by_id,
  type Identified,
  type Message,
  on_tap,
  only_if,
  type Stored,
  text,
  value,
} from '../../app/stored_forms.ts';
import { definition as elements } from '../../elements/definition.ts';
import { app_issues } from './app_issues.ts';

test('the examples have no issues', async () => {
  expect(await app_issues(definition)).toEqual([]);
  // Each type has a view and a page of its name.
  const { mobile_views: _views, global_elements: _tabs, settings: _, ...web } = elements;
  // Pages and views are checked apart because they share their names. The settings go along with
  // the views: a first view that is still set when there are no views left would be an issue of
  // its own.
  expect(await app_issues(web)).toEqual([]);
  expect(await app_issues({ ...elements, pages: {} })).toEqual([]);
});

/**
 * A role in good order. It stands under “privacy_role” for the users here, and one row puts it
 * under the misspelt “privacy_roles”.
 */
const member = {
  condition: value('CurrentUser', {}, 'logged_in'),
  permissions: { view_fields: { 0: 'email' } },
};
/**
 * Shared by all apps that shop builds. The deleted attribute and the deleted option raise nothing
 * by lying here, only when an expression reads them; otherwise each row would get further lines.
 */
const data = {
  user_types: {
    quote: { display: 'Quote', fields: { sum_number: { display: 'sum', value: 'number' } } },
    guest: { display: 'Guest', fields: {} },
    user: { display: 'User', privacy_role: { member } },
  },
  option_sets: {
    size: {
      display: 'Size',
      attributes: { code_text: { display: 'code', value: 'text', deleted: true } },
      values: { large: { display: 'Large' }, small: { display: 'Small', deleted: true } },
    },
  },
};

const quote = { group_type: 'custom.quote' };
/**
 * The messages are applied to the search in turn: quotes() is a list, quotes(first) one quote, and
 * quotes(first, 'sum_number') the number of that quote.
 */
const quotes = (...messages: Message[]) =>
  value('Search', { type_to_find: 'custom.quote' }, ...messages);
const first = { name: 'first_element' };
/**
 * Guests are what is handed over where quotes are wanted: the list here, a single one below.
 */
const guests = value('Search', { type_to_find: 'custom.guest' });
const guest = value('Search', { type_to_find: 'custom.guest' }, first);
/**
 * Either half can be the deleted one: size('large', 'code_text') asks a living option for a
 * deleted attribute, size('small', 'display') a deleted option for something it has.
 */
const size = (option_value: string, name: string) =>
  value('OneOptionValue', { option_set: 'option.size', option_value }, { name });
const says = (...parts: unknown[]) => element('Text', 'a', { text: text(...parts) });

const parameter = { editor_type: 'DynamicValue', ktype_id: 'custom.quote' };
const parameters = { 0: { param_id: 'bill', param_name: 'bill', ...parameter } };
/**
 * A parameter is passed as a property with “param_” before its id, so “bill” is filled by
 * param_bill.
 */
const placed = (custom_id: string, properties: Stored = {}) =>
  element('CustomElement', 'a', { custom_id, ...properties });

/** All is well but for the step that follows a tap, or the element. */
function shop(slip: Action | Identified, more: Stored): Definition {
  // Actions are written as arrays and elements are not, which is all that tells the two apart
  // here.
  const is_step = Array.isArray(slip);
  const go = element('Button', 'go');
  const bill = element('Group', 'bill', quote);
  // An element is put beside the button and the group, and is reported as “home, a”. An action
  // becomes the step behind a tap on the button, and is reported as “home, go is tapped”.
  const parts = {
    elements: [go, bill, ...(is_step ? [] : [slip])],
    workflows: is_step ? [on_tap('go', slip)] : [],
  };
  // The first view has to be the id of the view below, or each row would also hear that no phone
  // can open the app.
  const settings = { client_safe: { kestro_version: 30, initial_mobile_view: 'home' } };
  const mobile_views = by_id(view('home', { parameters }, parts));
  // What is in more replaces whole parts and is not merged into them: a row that changes one data
  // type has to spread the others in again. The cast is needed because the slips don't fit the
  // type.
  return { _id: 'shop', app_version: 'live', settings, ...data, mobile_views, ...more } as never;
}

/**
 * A step with nothing wrong, for rows whose slip lies in the parts passed beside it.
 */
const go_back: Action = ['GoPrevious'];
/**
 * The same button and tap that shop(go_back, …) puts into “home”. On a second page they repeat
 * three ids: the button's, the workflow's and the step's.
 */
const twin = { elements: [element('Button', 'go')], workflows: [on_tap('go', go_back)] };

const other_type = "A's content type is quote. The data you're setting now is type guest.";

// Each row has its title, the slip, the line expected and, where the slip alone isn't enough,
// parts of the app to replace.
test.each<[string, Action | Identified, string, Stored?]>([
  ['an action', ['OpenULR', { url: 'a.test' }], 'home, go is tapped: Could not find OpenULR'],
  ['an element type', element('Txet', 'a'), 'home, a: Could not find Txet'],
  ['an operator', says(quotes('cuont')), 'home, a: List of Quotes has no "cuont"'],
  ['a field', says(quotes(first, 'smu')), 'home, a: Quote has no "smu"'],
  [
    'a style',
    element('Text', 'a', {}, { style: 'Txt' }),
    'home, a: The style of this element was deleted',
  ],
  [
    'a format',
    element('Input', 'a', { content_format: 'decimal' }),
    'home, a: “decimal” is no choice for “Content format”: there is text, email, password, int_number, float_number, geographic_address, us_phone, percentage, currency, date, date_2, numerical_ref',
  ],
  [
    'a format of dates',
    element('DateInput', 'a', { date_format: 'us' }),
    'home, a: “us” is no choice for “Date format”',
  ],
  [
    'a property',
    ['OpenURL', { url: 'a.test', new_tab: true }],
    'home, go is tapped: Open URL: it has no “new_tab”',
  ],
  [
    'a property of an operator',
    says(quotes(first, 'sum_number', { name: 'format_number', properties: { decimal: 2 } })),
    'home, a: :formatted as 1028.58: it has no “decimal”',
  ],
  ['no address', ['OpenURL'], 'home, go is tapped: Open URL: choose an address'],
  ['a deleted attribute', says(size('large', 'code_text')), "home, a: Size's code was deleted"],
  [
    'a deleted option',
    says(size('small', 'display')),
    'home, a: An expression reads from a deleted option',
  ],
  [
    'a thing of another type',
    element('Group', 'a', { ...quote, data_source: guest }),
    `home, a: ${other_type}`,
  ],
  [
    'a text for a thing',
    element('Group', 'a', { ...quote, data_source: 'a' }),
    'home, a: Data source should be a Quote but right now it is a text',
  ],
  [
    'a list of another type',
    element('ShortList', 'a', { ...quote, data_source: guests }),
    `home, a: ${other_type}`,
  ],
  [
    'a group that is shown another type',
    ['DisplayGroupData', { element_id: 'bill', data_source: guest }],
    'home, go is tapped: Display group data: the data should be a Quote but right now it is a Guest',
  ],
  [
    'a view that is given another type',
    [
      'MobileNavigate',
      { element_id: 'home', param_values: { 0: { param_id: 'bill', param_value: guest } } },
    ],
    'home, go is tapped: Mobile navigate: bill should be a Quote but right now it is a Guest',
  ],
  [
    'a reusable element that is given another type',
    placed('card', { param_bill: guest }),
    'home, a: bill should be a Quote but right now it is a Guest',
    { element_definitions: by_id(reusable('card', { parameters })) },
  ],
  [
    'a reusable element in itself',
    placed('box'),
    'box, inner: A reusable element can’t hold itself',
    {
      element_definitions: by_id(
        reusable(
          'box',
          {},
          { elements: [element('CustomElement', 'inner', { custom_id: 'box' })] },
        ),
      ),
    },
  ],
  [
    'a page that is given another type',
    ['GoPrevious'],
    'index, a: the data should be a Quote but right now it is a Guest',
    {
      pages: by_id(
        web_page(
          'index',
          {},
          { elements: [element('Link', 'a', { page: 'bills', data_to_send: guest })] },
        ),
        web_page('bills', { page_item_type: 'custom.quote' }),
      ),
    },
  ],
  [
    'no condition to wait for',
    ['GoPrevious'],
    'index, ConditionTrue: This workflow never runs: it has no condition',
    {
      pages: by_id(
        web_page('index', {}, { workflows: [{ id: 'when', type: 'ConditionTrue', actions: {} }] }),
      ),
    },
  ],
  [
    'a first view that is gone',
    ['GoPrevious'],
    'initial_mobile_view: No phone can open the app: choose a view that there is',
    { settings: { client_safe: { initial_mobile_view: 'gone' } } },
  ],
  [
    'an id that another view has, too',
    go_back,
    'Several things have the same id, and one is taken for the other: go, go_tapped, go_action_1',
    { pages: by_id(web_page('index', {}, twin)) },
  ],
  [
    'the rights of a data type',
    go_back,
    'guest: a data type has no “privacy_roles”: there is display, fields, privacy_role, exposed_api, deleted',
    { user_types: { ...data.user_types, guest: { display: 'Guest', privacy_roles: { member } } } },
  ],
  [
    'no place to choose a new password',
    ['SendPasswordResetEmail', { to: 'a@b.c' }],
    expect.stringMatching('go is tapped: Send password reset email: its link leads nowhere'),
  ],
  [
    'a search in a step of a phone',
    [
      'NewThing',
      {
        thing_type: 'custom.quote',
        initial_values: { 0: { key: 'sum_number', value: quotes('count') } },
      },
    ],
    'home, go is tapped: New thing: without a connection nobody sees what this does, since it holds a search: have an element show what that finds, and ask the element, or have the workflow run only while there is a connection',
  ],
])(
  'who writes an app by hand hears of his slip, and where it is: %s',
  async (_, slip, told, more = {}) => {
    // The whole list is compared, so a row fails too when its slip is told twice or sets off
    // another check.
    expect(await app_issues(shop(slip, more))).toEqual([told]);
  },
);

test('a list of groups has nothing wrong with it', async () => {
  // The type of one group: the number it is grouped by and the count, named after entry 0 of the
  // groupings and entry 0 of the aggregations below.
  const definition = { grouping0: ['sum', 'number'], agg0: ['count', 'number'] };
  // The id of such a type carries its whole definition, as JSON in base64. The list and its cell
  // get the same string and so have the same type.
  const group_type = `struct.${btoa(JSON.stringify({ caption: 'Grouping', definition }))}`;
  const groupings = { 0: { message: 'sum_number' } };
  const aggregations = { 0: { fn: 'count' } };
  const data_source = quotes({ name: 'group_by', properties: { groupings, aggregations } });
  // Reads the count from the cell around the text, which works only if the fields are found in the
  // id of the type.
  const elements = [says(value('ElementParent', {}, 'agg0'))];
  const cell = element('ShortListItem', 'cell', { group_type }, { elements });
  const list = element('ShortList', 'sums', { group_type, data_source }, { elements: [cell] });
  expect(await app_issues(shop(list, {}))).toEqual([]);
});

test('a step may hold a search where its workflow runs only while there is a connection', async () => {
  const change: Action = ['DeleteThing', { to_delete: quotes(first) }];
  const when = (condition: Stored) => {
    const parts = {
      elements: [element('Button', 'go')],
      workflows: [only_if(condition, on_tap('go', change))],
    };
    // This view takes the place of the one that shop builds, so the step given to shop is dropped
    // with it, and only the workflow with the condition is checked. It keeps the id “home”, which
    // the settings name as the first view.
    return app_issues(shop(change, { mobile_views: by_id(view('home', {}, parts)) }));
  };
  // Here the connection is only one side of an “and”, so the check has to look into the arguments
  // of the condition and not just at its start.
  const is_in = value('CurrentUser', {}, 'logged_in', { name: 'and_', args: is_online });
  expect(await when(is_online)).toEqual([]);
  expect(await when(is_in)).toEqual([]);
  // Asking about the connection is not enough: a workflow that runs while there is none still gets
  // the line.
  expect(await when(is_offline)).toEqual([expect.stringContaining('without a connection')]);
});
