/*
 * Describes small apps as stored data, opens each, and compares the messages that an author would
 * get with the expected ones. `shop` gives a base app with one workflow and one element to vary,
 * `open` makes it the current world together with the core definitions, and `messages` runs
 * `check_issues` on one node and keeps the texts. `open` has to come before a lookup through
 * `appquery`, which finds nodes of the opened app. The lists are compared whole, so an extra
 * message or another order fails a test too.
 */
import { expect, test, vi } from 'vitest';

// Vitest runs a hoisted callback before the imports, so these globals are there while the imported
// modules are evaluated. As a plain statement it would run after them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, kestro_bundle_name: 'edit' }));

import '@/core/core_actions';
import core_actions from '@/core/core_actions';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import { load_custom } from '@/core/core_elements/load_custom';
import core_events from '@/core/core_events';
import '@/editor/editing';
import { appquery } from '@/lang/appquery';
import type { AppNode } from '@/lang/nodes';
import { editor_host } from '../../../test/editor_host.ts';
import { open_world } from '../../../test/world.ts';
import type { Definition } from '../../app/ship.ts';
import { type Message, type Stored, text, value } from '../../app/stored_forms.ts';
import { check_issues, names_given_twice } from './check_issues.ts';

function open(app: Partial<Definition>) {
  const tables = { Element: registered_elements, Action: core_actions, Event: core_events };
  // Flattens the three tables into one, with the kind in front of each type: `ButtonClicked` from
  // the table `Event` gets the key `Event:ButtonClicked`. The prefixes have to agree with
  // `plugin_prefixes` below.
  const definitions = Object.entries(tables).flatMap(([kind, table]) =>
    Object.keys(table).map((type) => [`${kind}:${type}`, (table as Record<string, unknown>)[type]]),
  );
  const plugin_prefixes = {
    datasource: 'Datasource:',
    element: 'Element:',
    action: 'Action:',
    event: 'Event:',
  } as const;
  // The host's `lib` is spread first, so the entries named after it win over its own of the same
  // name.
  const lib = { ...editor_host().lib, appname: () => 'shop', load_custom, plugin_prefixes };
  open_world({ app, definitions: Object.fromEntries(definitions), lib });
}

/**
 * A node that was not found gives null instead of a list, so a mistyped id fails the comparison
 * and can't pass for a node without issues.
 */
const messages = (node: AppNode | null) => node && check_issues(node).map(({ message }) => message);

/**
 * A search for quotes followed by a chain of messages, in the order given. Without messages it is
 * the list itself, which the cases use where a single thing is wanted.
 */
const quotes = (...messages: Message[]) =>
  value('Search', { type_to_find: 'custom.quote' }, ...messages);
/**
 * Gives a number, so `count({ name: 'plus', args: 1 })` is a valid sum and `count('plus')` an
 * operator that lacks its argument.
 */
const count = (...more: Message[]) => quotes('count', ...more);
const display = { name: 'display' };
/**
 * Gives a single quote. A field name passed as the next message reads that field from it.
 */
const first = (...more: Message[]) => quotes('first_element', ...more);

/**
 * Both arguments are spread over the defaults, so a key given there replaces the default as a
 * whole: passing `properties` does not merge with the old ones. The deleted field `old_text` and
 * the second page, with its own element and custom workflow, are there for the cases about things
 * that are gone or out of reach.
 */
const shop = (workflow: Stored, element: Stored = {}) => ({
  user_types: {
    quote: {
      display: 'Quote',
      fields: {
        number_number: { display: 'number', value: 'number' },
        sent_boolean: { display: 'sent', value: 'boolean' },
        old_text: { display: 'old', value: 'text', deleted: true },
      },
    },
  },
  option_sets: { size: { display: 'Size', values: { large: { display: 'Large' } } } },
  styles: {},
  pages: {
    page: {
      id: 'page',
      name: 'index',
      type: 'Page',
      properties: { responsive_version: 1 },
      elements: { title: { id: 'title', type: 'Text', name: 'Title', properties: {}, ...element } },
      custom_states: { tab_: { display: 'tab', value: 'text' } },
      workflows: { tap: { id: 'tap', type: 'ButtonClicked', ...workflow } },
    },
    other: {
      id: 'other',
      name: 'other',
      type: 'Page',
      elements: { far: { id: 'far', type: 'Text', default_name: 'Far away', properties: {} } },
      workflows: { greet: { id: 'greet', type: 'CustomEvent', properties: {} } },
    },
  },
});

// Each row has a title, the properties of the element `title`, and the messages expected. Rows
// with an empty list guard against false alarms, and some others mix good and bad values for the
// same reason. Of the three constraints in the search by what a field never holds, only the text
// `a` for a number field is told; a count is a number, and the current user fits `Created By`.
// Likewise the option `large` exists, so only `tiny` and the text `hello` are reported.
test.each<[string, Stored, string[]]>([
  ['a number behind a number', { text: text(count({ name: 'plus', args: 1 })) }, []],
  [
    'a search without a data type',
    { text: text(value('Search', {}, 'count')) },
    ['A search finds nothing: choose a data type'],
  ],
  ['a field that there is', { text: text(first('number_number')) }, []],
  ['nothing behind an operator', { text: text(count('plus')) }, ['"+" needs something behind it']],
  ['a deleted field', { text: text(first('old_text')) }, ["Quote's old was deleted"]],
  [
    'a deleted element',
    { text: text(value('GetElement', { element_id: 'gone' }, 'get_data')) },
    ['An expression reads from a deleted element'],
  ],
  [
    'an option and a text that there are not',
    {
      text: text(
        value('OneOptionValue', { option_set: 'option.size', option_value: 'tiny' }, display),
        value('OneOptionValue', { option_set: 'option.size', option_value: 'large' }, display),
        value('AppText', { text_id: 'hello' }),
      ),
    },
    ['An expression reads from a deleted option', 'An expression reads from a deleted text'],
  ],
  [
    'an element of another page',
    { text: text(value('GetElement', { element_id: 'far' }, 'get_is_visible')) },
    ["Far away can't be reached from here"],
  ],
  [
    'a search by a deleted field',
    {
      text: text(
        value(
          'Search',
          {
            type_to_find: 'custom.quote',
            constraints: { 0: { key: 'old_text', constraint_type: 'equals', value: 'a' } },
            sort_field: 'gone_text',
          },
          'count',
        ),
      ),
    },
    ["A search: Quote's old was deleted", 'A search: Quote has no "gone_text"'],
  ],
  [
    'a list that is filtered and sorted by fields that are gone',
    {
      text: text(
        quotes(
          {
            name: 'filtered',
            properties: { constraints: { 0: { key: 'old_text', constraint_type: 'is_empty' } } },
          },
          { name: 'sorted', properties: { sort_field: 'gone_text' } },
          'count',
        ),
      ),
    },
    [":filtered: Quote's old was deleted", ':sorted by gone_text: Quote has no "gone_text"'],
  ],
  [
    'a search by what the field never holds, and one by what it may',
    {
      text: text(
        value(
          'Search',
          {
            type_to_find: 'custom.quote',
            constraints: {
              0: { key: 'number_number', constraint_type: 'equals', value: 'a' },
              1: { key: 'number_number', constraint_type: 'greater than', value: count() },
              2: { key: 'Created By', constraint_type: 'equals', value: value('CurrentUser') },
            },
          },
          'count',
        ),
      ),
    },
    ['A search: number should be a number but right now it is a text'],
  ],
  [
    'an API call that there is not',
    { text: text(value('GetDataFromAPI', { provider: 'apiconnector2.rates.gone' })) },
    ['An expression reads from a deleted API call'],
  ],
  [
    'a thing, and what is worked out of one, in a text',
    { text: text(first(), first('Created Date'), first('Created By')) },
    [
      'A text shows nothing of the type Quote: choose one of its fields',
      'A text shows nothing of the type User: choose one of its fields',
    ],
  ],
])('an author hears what is wrong with an expression: %s', (_, properties, told) => {
  // The workflow stays at its default, as only the element is checked here.
  open(shop({}, { properties }));
  expect(messages(appquery.element('title'))).toEqual(told);
});

test('an author hears of pages and reusable elements that have the same name', () => {
  const { pages, ...app } = shop({});
  // The pages are called `index` and `other`, so no name repeats yet. The reusable element added
  // below is called `other` as well, which shows that pages and reusable elements are compared in
  // one pool and that a name is listed once.
  open({ ...app, pages });
  expect(names_given_twice()).toEqual([]);
  const twin = { id: 'twin', name: 'other', type: 'CustomDefinition' };
  open({ ...app, pages, element_definitions: { twin } });
  expect(names_given_twice()).toEqual(['other']);
});

test('an author hears of steps that never run', () => {
  const step = (id: string) => ({ id, type: 'ResetInputs', properties: {} });
  // Position 1 is left out on purpose. Two steps are stored but the workflow reads only the one
  // before the gap, and that difference in number is what gets reported. The element is set to an
  // existing one, so that no second message joins in.
  const actions = { 0: step('first'), 2: step('third') };
  open(shop({ properties: { element_id: 'title' }, actions }));
  expect(messages(appquery.event('tap'))).toEqual([
    'The last steps of this workflow never run: the one before them is missing',
  ]);
});

test('an author hears of a style and of a condition that lead nowhere', () => {
  // A count as the condition gives a number where a yes or no is needed.
  const states = { 0: { name: 'full', condition: count(), properties: { text: 'a' } } };
  open(shop({}, { style: 'gone', states }));
  // The style comes first because an element's own checks finish before its states are visited.
  expect(messages(appquery.element('title'))).toEqual([
    'The style of this element was deleted',
    'This condition should be a yes or no but right now it is of type number',
  ]);
});

// Each row has a title, the type of the input, its properties and the messages expected. A
// checkbox fits a yes or no field, while the text of an `Input` does not fit a number field.
test.each<[string, string, Stored, string[]]>([
  ['the field of a thing', 'Checkbox', { bind_field: 'sent_boolean' }, []],
  [
    'a deleted field',
    'Input',
    { bind_field: 'old_text' },
    ["In: what is filled in is saved nowhere: Quote's old was deleted"],
  ],
  [
    'a field of another type',
    'Input',
    { bind_field: 'number_number' },
    ['In: what is filled in is saved nowhere: number is a number and takes no text'],
  ],
])('an author hears of an input that saves nothing: %s', (_, type, properties, told) => {
  const given = { auto_binding: true, ...properties };
  const input = { id: 'input', name: 'In', type, properties: given };
  // The input sits in a group of the type Quote because the field that it is bound to belongs to
  // that group's thing.
  open(
    shop({}, { type: 'Group', properties: { group_type: 'custom.quote' }, elements: { input } }),
  );
  expect(messages(appquery.element('input'))).toEqual(told);
});

test('an author hears of an element whose plugin is gone, and of a list that is given a single thing', () => {
  // Only one message is expected: a missing element type ends the check, so nothing follows about
  // its properties.
  open(shop({}, { type: '1700000000000x1-stars' }));
  expect(messages(appquery.element('title'))).toEqual(['Could not find 1700000000000x1-stars']);
  // `first()` is one quote, while a repeating group of that type takes a list of them.
  const properties = { group_type: 'custom.quote', data_source: first() };
  open(shop({}, { type: 'RepeatingGroup', properties }));
  expect(messages(appquery.element('title'))).toEqual([
    'Data source should be a List of Quotes but right now it is a Quote',
  ]);
});

test('an author hears of custom workflows that call themselves, and of parameters that they lack', () => {
  // Gives the `actions` of a workflow with a single step. Without `arg_value` the argument is
  // there but empty, which is how the step `a` comes to lack its parameter.
  const trigger = (id: string, custom_event: string, arg_value?: unknown) => ({
    0: {
      id,
      type: 'TriggerCustomEvent',
      properties: { custom_event, arguments: { 0: { param_id: 'quote', arg_value } } },
    },
  });
  // The parameter is not marked as optional, so leaving it empty has to be reported.
  const parameters = { 0: { param_id: 'quote', param_name: 'quote', ktype_id: 'custom.quote' } };
  const custom = (id: string, actions: Stored) => ({
    [id]: { id, type: 'CustomEvent', properties: { event_name: id, parameters }, actions },
  });
  const given = (param_id: string) => value('CurrentWorkflowItem', { param_id });
  const change = { custom_event: 'sent', workflow_thing: first(), field: 'number_number' };
  // Names a custom workflow too but passes no arguments. The expected list for `tap` has nothing
  // about this step, so the parameter check must leave such a step alone.
  const wait = { id: 'wait', type: 'TriggerCustomOnChange', properties: change };
  const actions = { ...trigger('a', 'sent'), 1: wait };
  const app = shop({ properties: { element_id: 'title' }, actions });
  // Closes the circle: `sent` starts `told` and `told` starts `sent`, while `tap` only leads into
  // it from outside.
  Object.assign(app.pages.page.workflows, {
    ...custom('sent', trigger('b', 'told', given('quote'))),
    ...custom('told', trigger('c', 'sent', given('lost'))),
  });
  open(app);
  const circle = 'Custom workflows cannot call themselves (either directly or indirectly)';
  // The step `a` is not part of the circle and hears only of its empty parameter. `b` and `c` each
  // come back to themselves through the other workflow. `told` declares the parameter `quote` but
  // reads `lost`, which adds the second message; `sent` reads `quote`, which it does declare.
  expect(['tap', 'sent', 'told'].map((id) => messages(appquery.event(id)))).toEqual([
    ['Trigger custom event: the parameter quote should not be empty'],
    [`Trigger custom event: ${circle}`],
    [
      `Trigger custom event: ${circle}`,
      'An expression reads a parameter that this workflow does not have',
    ],
  ]);
});

test('an author hears of a workflow that nobody starts, and of two that are called by one name', () => {
  // A button click needs an element, and the empty `properties` replace any choice of one.
  open(shop({ properties: {}, actions: {} }));
  expect(messages(appquery.event('tap'))).toEqual(['This workflow never runs: choose an element']);
  const backend = (id: string, wf_name: string) => ({
    [id]: { id, type: 'APIEvent', properties: { wf_name }, actions: {} },
  });
  // The names differ in case alone and still have to clash. The check compares them strictly, so
  // this rests on `wf_name()` giving both in the same form. The cast is there because `api` is not
  // part of what `shop` returns.
  open({ ...shop({}), api: { ...backend('one', 'bill'), ...backend('other', 'Bill') } } as never);
  expect(messages(appquery.event('one'))).toEqual([
    'Another backend workflow has the same name: only one of them can be called by it',
  ]);
});

// Each row has the type of the only step, the element that starts the workflow, the step's
// properties and the messages expected. The second column matters by itself: `gone` there is an
// issue of the workflow, not of the step. `stringContaining` pins just a part of a message. In the
// row with two custom states both entries fail for different reasons, a quote in a text state and
// a state that does not exist.
test.each<[string, string, Stored, string[]]>([
  [
    'NewThing',
    'title',
    {
      thing_type: 'custom.quote',
      initial_values: {
        0: { key: 'number_number', value: 1 },
        1: { key: 'sent_boolean', value: false },
      },
    },
    [],
  ],
  [
    'NewThing',
    'gone',
    { thing_type: 'custom.quote' },
    ['The element of this workflow was deleted'],
  ],
  ['NewThing', 'title', {}, ['New thing: choose a data type']],
  ['ChangePage', 'title', {}, [expect.stringContaining('choose a page')]],
  ['ChangePage', 'title', { dynamic_page_name: 'other' }, []],
  [
    'MobileNavigate',
    'title',
    {},
    [expect.stringContaining("web pages can't do this"), expect.stringContaining('choose a view')],
  ],
  [
    'NewThing',
    'title',
    { thing_type: 'custom.quote', initial_values: { 0: { value: 1 } } },
    ['New thing: choose the field for each value'],
  ],
  ['NewThing', 'title', { thing_type: 'custom.gone' }, ['New thing: the data type was deleted']],
  [
    'NewThing',
    'title',
    {
      thing_type: 'custom.quote',
      initial_values: {
        0: { key: 'old_text', value: 'a' },
        1: { key: 'number_number', value: 'a' },
      },
    },
    [
      "New thing: Quote's old was deleted",
      'New thing: number should be a number but right now it is a text',
    ],
  ],
  [
    'TriggerCustomEvent',
    'title',
    { custom_event: 'gone' },
    ['Trigger custom event: the workflow was deleted'],
  ],
  [
    'TriggerCustomEvent',
    'title',
    { custom_event: 'greet' },
    ['Trigger custom event: Its workflow is one of another page'],
  ],
  [
    'HideElement',
    'title',
    { element_id: 'far' },
    ["Hide element: Far away can't be reached from here"],
  ],
  [
    'DeleteThing',
    'title',
    { to_delete: quotes() },
    ['Delete thing: it takes one thing, and not a List of Quotes'],
  ],
  [
    'DeleteListOfThings',
    'title',
    { type_to_delete: 'custom.quote', to_delete: first() },
    ['Delete list of things: the data should be a List of Quotes but right now it is a Quote'],
  ],
  [
    'SendEmail',
    'title',
    { to: value('CurrentUser') },
    ['Send email: “to” should be a text but right now it is a User'],
  ],
  [
    'SetCustomState',
    'title',
    {
      element_id: 'page',
      custom_states_values: {
        0: { custom_state: 'custom.tab_', value: first() },
        1: { custom_state: 'custom.gone_', value: 1 },
      },
    },
    [
      'Set custom state: tab should be a text but right now it is a Quote',
      'Set custom state: the state was deleted',
    ],
  ],
  ['ChangePage', 'title', { element_id: 'other' }, []],
  ['LogIn', 'title', { email: 'a' }, ['Log in: choose a password']],
  [
    'DeleteThing',
    'title',
    { to_delete: value('PreviousStep', { action_id: 'step' }) },
    ['An expression reads the result of a step that gives none here'],
  ],
  ['GoneWithPlugin', 'title', {}, ['Could not find GoneWithPlugin']],
])(
  'an author hears what is wrong with a workflow: %s by "%s" with %j',
  (type, element_id, properties, told) => {
    // The step's id is `step`, and the row with `PreviousStep` relies on that: its expression asks
    // for the result of the very step it belongs to, which has none to give.
    open(shop({ properties: { element_id }, actions: { 0: { id: 'step', type, properties } } }));
    // The workflow is checked as a whole, so its own messages stand without a prefix and most of a
    // step's start with the step's name.
    expect(messages(appquery.event('tap'))).toEqual(told);
  },
);

/**
 * Within a role this is the thing that the role is about, so a message behind it reads a field of
 * the quote.
 */
const this_quote = (...messages: Message[]) => value('InjectedValue', {}, ...messages);

// Each row has a title, the stored role and the messages expected. The first is a role that works:
// comparing the maker with the current user gives a yes or no, and the field it names exists. In
// the last one the condition is fine and only the permission names a field that is not there.
test.each<[string, Stored, string[]]>([
  [
    'of its maker',
    {
      condition: this_quote('Created By', { name: 'equals', args: value('CurrentUser') }),
      permissions: { view_fields: { 0: 'number_number' } },
    },
    [],
  ],
  ['of nobody', {}, ['This role has no condition: nobody has it']],
  [
    'by a deleted field',
    { condition: this_quote('old_text', { name: 'equals', args: 'a' }) },
    ["Quote's old was deleted"],
  ],
  [
    'by a number',
    { condition: this_quote('number_number') },
    ['This condition should be a yes or no but right now it is of type number'],
  ],
  [
    'by what a page shows',
    { condition: value('GetElement', { element_id: 'title' }, 'is_visible') },
    ['A role can read the thing and the current user, and nothing of a page or a workflow'],
  ],
  [
    'for a field that there is not',
    {
      condition: value('CurrentUser', {}, 'logged_in'),
      permissions: { view_fields: { 0: 'gone' } },
    },
    ['This role names a field that there isn\'t: "gone"'],
  ],
])('an author hears of a privacy role that can not work: %s', (_, role, told) => {
  const { user_types, ...app } = shop({});
  // The role `everyone` has no condition either, yet the expected lists hold nothing about it.
  const quote = { ...user_types.quote, privacy_role: { everyone: {}, role } };
  open({ ...app, user_types: { quote } } as never);
  const type = appquery.app().custom_type('quote');
  // Joins the messages of all roles that the type gives into one list. If the type were not found,
  // the result would be undefined and match none of the rows.
  expect(type?.privacy_roles().flatMap((one) => messages(one) ?? [])).toEqual(told);
});
