/*
 * Exercises the datasources against a small example app. Most tests store an expression, evaluate
 * it through read and compare the value together with the id of its type; others call a plugin or
 * a formula directly. The helpers at the top build contexts, events and a view whose expressions
 * the later tests look up by id. Each test opens a new world first, and db is that world's
 * in-memory database, which records what it was asked.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { definition } from '../../../example/app/definition';
import { type Stored, text, value } from '../../../example/app/stored_forms';
import type { MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';

// vi.hoisted runs this ahead of the imports, so that modules which touch window while loading find
// it.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { HYDRATE_STRING } from '@/constants/hydration';
import type { EvalContext } from '@/lang/contracts/context';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate } from '@/lang/evaluation/evaluator';
import type { Expression } from '@/lang/expressions/Expression';
import { shrink_object } from '@/lang/json/shrinks';
import { FrozenState } from '@/lang/workflow/FrozenState';
import { or_throw } from '@/lib';
import { base } from '@/runtime_versions/base';
import { UUID } from '@/u/shared/ids';
import core_datasources from '.';
import * as formulas from './formulas';

/** What the source gives: lists as their items, things as their ids; and the type's id. */
function read(source: string, properties: Stored = {}, context: EvalContext = {}): AuthorValue[] {
  // The tests write stored forms with their long names; evaluate takes them shrunk.
  const [given, ktype_id] = evaluate(shrink_object(value(source, properties)), context);
  // Calling all reads the list, which is also what makes a lazy search ask the database.
  return [typeof given?.all === 'function' ? given.all().map(plain) : plain(given), ktype_id];
}
/**
 * Only what has an _id method is replaced by its id; null, dates and texts pass unchanged.
 */
const plain = (item: AuthorValue) => (typeof item?._id === 'function' ? item._id() : item);

/**
 * Calls the plugin itself, so the properties reach it as given, without being evaluated.
 */
const frozen_key = (source: string, properties: AuthorValue = {}) =>
  core_datasources[source]?.get_unique_string(properties, undefined);

/** The members of the map that an evaluation's context has. */
const sources = (values: Record<string, AuthorValue>): EvalContext => ({
  datasources: Object.fromEntries(
    Object.entries(values).map(([name, supplied]) => [name, () => supplied]),
  ),
});

const event = (type: string, properties: Stored = {}, ...steps: string[]) => {
  // Every step reads the result of 'first', so the same expression can be judged from several
  // places in a workflow.
  const result = (id: string) => ({ text: value('PreviousStep', { action_id: id }) });
  const actions = steps.map((id) => ({ id, type: 'Ask', properties: result('first') }));
  // Spreading the array gives the actions the keys 0, 1, 2 in the order of the steps.
  return { id: `on_${type}`, type, properties, actions: { ...actions } };
};
/**
 * One single value and one list: is_list is what makes the second a 'list.text'.
 */
const parameters = {
  0: { param_id: 'pages', param_name: 'Pages', ktype_id: 'number' },
  1: { param_id: 'tags', param_name: 'Tags', ktype_id: 'text', is_list: true },
};
const workflows = [
  event('OnError', { parameters }),
  event('CustomEvent', { parameters }, 'before', 'first', 'second', 'third'),
  event('OldEvent', { custom_event_data_type: 'custom.book' }, 'elsewhere'),
];
/**
 * Holds two injected values: the one in the filter goes through books, the one in format_as_text
 * through the titles that are left.
 */
const long_titles = value(
  'Search',
  { type_to_find: 'custom.book' },
  {
    name: 'filtered',
    properties: { constraints: { 0: { value: value('InjectedValue', {}, { name: 'is_empty' }) } } },
  },
  { name: 'title_text' },
  { name: 'format_as_text', properties: { content_to_show: text(value('InjectedValue')) } },
);
const view = {
  id: 'view',
  name: 'view',
  type: 'Page',
  properties: { title: long_titles, content: value('InjectedValue') },
  workflows: Object.fromEntries(workflows.map((one) => [one.id, one])),
};

let db: MemoryDB;
beforeEach(() => {
  // The Ask action returns 'file', which no other source here has as its type, so it can be
  // recognised in the tests of steps.
  open_world({
    app: { ...definition, mobile_views: { view } },
    lib: { rv: () => base },
    definitions: { 'Action:Ask': { field_names: { text: {} }, return_ktype: () => 'file' } },
  });
  db = or_throw().db_instance() as unknown as MemoryDB;
});

// Each row names a source, its properties, the expected value and the id of its type. The name
// 'constructor' checks that lookups find only a table's own entries: a plain index would come upon
// the constructor that every object inherits.
test.each<[string, Stored, AuthorValue, string]>([
  ['ArbitraryText', {}, '', 'text'],
  ['DateTime', { parsed_date: 86_400_000 }, new Date(86_400_000), 'date'],
  ['PrimitiveLiteral', { ktype: 'number', value: '5' }, 5, 'number'],
  [
    'OneOptionValue',
    { option_set: 'option.genre', option_value: 'essay' },
    'essay',
    'option.genre',
  ],
  ['OneOptionValue', {}, null, 'null'],
  ['OptionValue', { option_set: 'option.genre', option_value: 'essay' }, 'essay', 'option.genre'],
  [
    'OptionValue',
    { option_set: 'option.lost', option_value: 'all values' },
    [],
    'list.option.lost',
  ],
  ['AllOptionValue', { option_set: 'option.lost' }, null, 'list.option.lost'],
  ['Breakpoint', { breakpoint_id: 'built-in-tablet' }, 992, 'number'],
  ['Breakpoint', { breakpoint_id: 'constructor' }, null, 'number'],
  ['AppText', { text_id: 'HELLO' }, 'hello', 'text'],
  ['AppText', {}, '', 'text'],
  ['AppSetting', { name: 'secret' }, null, 'null'],
  ['GetDataFromAPI', { provider: '' }, null, 'null'],
  ['GetMouseData', {}, null, 'null'],
  ['Formulas', { formula_type: 'constructor' }, null, 'number'],
])('%s with %j gives %j, a %s', (source, properties, given, ktype_id) => {
  expect(read(source, properties)).toEqual([given, ktype_id]);
});

test('the options of a set come in their order, without the deleted ones', () => {
  const all = [['reading', 'to_read', 'was_read'], 'list.option.state'];
  // Both sources that can give a whole set have to agree on this list and its type.
  const of_set = { option_set: 'option.state' };
  expect(read('AllOptionValue', of_set)).toEqual(all);
  expect(read('OptionValue', { ...of_set, option_value: 'all values' })).toEqual(all);
});

test('a typed text is kept as it is, and under no key of another value', () => {
  // A text in the very form of a stored reference: a prefix and an id. Read as 'text' it keeps the
  // prefix; read as 'custom.book' it is a reference, and only the id remains.
  const typed = `${HYDRATE_STRING}1700000000000x000000000000000001`;
  expect(read('Dehydrated', { val: typed, value_id: 'text' })).toEqual([typed, 'text']);
  expect(read('Dehydrated', { val: typed, value_id: 'custom.book' })).toEqual([
    typed.slice(HYDRATE_STRING.length),
    'custom.book',
  ]);
  // The text '5' has to give null, or it would share the key '5' with the number 5.
  const keys = ['CurrentUser', '5', 5, true].map((literal) =>
    frozen_key('PrimitiveLiteral', { value: literal }),
  );
  expect(keys).toEqual([null, null, '5', 'true']);
});

test('what the context supplies is handed on with its type', () => {
  // The type travels beside the value, under the same name with _ktype added.
  const context = sources({ current_page_item: 'a', current_page_item_ktype: 'text' });
  expect(read('CurrentPageItem', {}, context)).toEqual(['a', 'text']);
  expect(read('CurrentPageItem')).toEqual([null, 'null']);
  expect(read('InjectedValue')).toEqual([null, 'null']);
});

test('a value of the address has the type that its author chose', () => {
  // The source registers with pageparam and reads location, so both are put on the library here.
  Object.assign(or_throw(), {
    pageparam: { _dependency: { register: vi.fn() } },
    location: {
      get_pieces: () => ({ path: ['page', '12'] }),
      get_query: () => ({ sort: '7', book: 'b1', genre: 'Essay', sent: 'essay', old: 'ode' }),
    },
  });
  // Without a ktype_id the property value is left out entirely, so that its default 'text'
  // applies.
  const named = (parameter_name: string, ktype_id?: string) =>
    read('GetParamFromUrl', { parameter_name, ...(ktype_id && { value: ktype_id }) });
  expect(named('sort')).toEqual(['7', 'text']);
  expect(named('sort', 'number')).toEqual([7, 'number']);
  expect(named('book', 'custom.book')).toEqual(['b1', 'custom.book']);
  // A missing parameter has no value but keeps the chosen type.
  expect(named('none', 'custom.book')).toEqual([null, 'custom.book']);
  // 'Essay' is found by the name that people see and 'essay' by the option's own value; 'ode' is
  // neither, so it gives null.
  expect(['genre', 'sent', 'old'].map((name) => named(name, 'option.genre')[0])).toEqual([
    'essay',
    'essay',
    null,
  ]);
  expect(read('GetParamFromUrl', { type: 'path' })).toEqual(['12', 'text']);
  expect(read('GetParamFromUrl', { type: 'path_segment' })).toEqual([['page', '12'], 'list.text']);

  // The location still holds sort at this point, so the null comes from the check for the phone
  // alone.
  vi.stubGlobal('isNativeRuntime', true);
  expect(named('sort', 'number')).toEqual([null, 'number']);
  // Taken back so that the tests after this one read the address again.
  vi.unstubAllGlobals();
});

test('in markup, what a link says is text, and all else is what its author means', () => {
  Object.assign(or_throw(), {
    pageparam: { _dependency: { register: vi.fn() } },
    location: { get_query: () => ({ name: '<b>,&' }) },
  });
  // said is text from the link and own is text from the author; the cases below combine the two.
  const said = (...messages: Stored[]) =>
    value('GetParamFromUrl', { parameter_name: 'name' }, ...messages);
  const own = (words: unknown, ...messages: Stored[]) =>
    value('ArbitraryText', { arbitrary_text: words }, ...messages);
  const html = (stored: Stored, becomes_markup = true) =>
    evaluate(shrink_object(stored), { becomes_markup })[0];
  const is = (args: unknown) => ({ name: 'equals', args });
  // The link's '<', '>' and '&' come out escaped while the author's '<i>' and '<u>' stay. Escaping
  // has to follow the other operators: upper-casing gives '&lt;B&gt;', not '&LT;B&GT;', and
  // splitting at the comma must not cut into an escape.
  const cases: Array<[stored: Stored, shown: unknown]> = [
    [text('<i>', own('<u>'), said()), '<i><u>&lt;b&gt;,&amp;'],
    [said(), '&lt;b&gt;,&amp;'],
    [
      text(said({ name: 'to_uppercase' }, { name: 'append', args: said() })),
      '&lt;B&gt;,&amp;&lt;b&gt;,&amp;',
    ],
    [text(said({ name: 'split_by', properties: { separator: ',' } })), '&lt;b&gt;, &amp;'],
    [text(own('', { name: 'defaulting_to', args: said() })), '&lt;b&gt;,&amp;'],
    [text(own(text('<u>', said()))), '<u>&lt;b&gt;,&amp;'],
    // What is only compared has to be the same as elsewhere.
    [own('<b>,&', is(said())), true],
    [own('<b>,&', is(text(said()))), true],
  ];
  expect(cases.map(([stored]) => html(stored))).toEqual(cases.map(([, shown]) => shown));
  // Outside markup the same text is shown as the link has it.
  expect(html(text(said()), false)).toBe('<b>,&');
});

// Each row gives an event, a param_id and the expected type. OnError gives 'sys.error' although it
// declares pages as a number, and OldEvent is asked without a param_id, so the default one
// applies.
test.each([
  ['on_OnError', 'pages', 'sys.error'],
  ['on_CustomEvent', 'pages', 'number'],
  ['on_CustomEvent', 'tags', 'list.text'],
  ['on_CustomEvent', 'lost', 'null'],
  ['on_OldEvent', undefined, 'custom.book'],
  [undefined, 'pages', 'null'],
])('in the workflow %s, what is handed over as %s is a %s', (event_id, param_id, ktype_id) => {
  const properties = param_id ? { param_id } : {};
  expect(read('CurrentWorkflowItem', properties, { event_id })[1]).toBe(ktype_id);
});

test('a workflow reads what it was handed', () => {
  // Receives the source's properties and knows only pages; for other ids it would give undefined.
  const get_wf_param = ({ param_id }: AuthorValue) => ({ pages: 12 })[param_id as 'pages'];
  const context = { event_id: 'on_CustomEvent', datasources: { get_wf_param } };
  expect(read('CurrentWorkflowItem', { param_id: 'pages' }, context as EvalContext)[0]).toBe(12);
});

test('the item that an operator goes through has the type of the items', () => {
  const injected = ['title', 'content'].flatMap(
    (name) =>
      or_throw().app().element('view')?.property(name).find_expressions('InjectedValue') ?? [],
  );
  // content is itself an injected value. The three results show that the search above doesn't
  // return it, so it is added by hand; with no operator around it, its type is 'null'.
  const own = or_throw().app().element('view')?.property('content') as Expression;
  expect([...injected, own].map((node) => node.get_ktype?.().id())).toEqual([
    'custom.book',
    'text',
    'null',
  ]);
});

test("only the steps after an action know its result's type", () => {
  const type_in = (id: string) => {
    const expression = or_throw().app().action(id)?.property('text') as Expression;
    return expression.get_ktype?.().id();
  };
  const steps = ['before', 'first', 'second', 'third', 'elsewhere'];
  // All of them read 'first'. 'before' runs ahead of it and 'first' can't know its own result;
  // 'second' and 'third' come after it and see 'file'; 'elsewhere' belongs to another workflow.
  expect(steps.map(type_in)).toEqual(['null', 'null', 'file', 'file', 'null']);
});

test("a step reads an earlier one's result, or follows it while it streams in", () => {
  const frozen_state = new FrozenState({} as never);
  // These are the two keys that the source reads: one for the value, one for its type.
  frozen_state.set('PreviousStep_first', 'done');
  frozen_state.set('PreviousStep_first_ktype', 'text');
  const of_step = (action_id: string) => read('PreviousStep', { action_id }, { frozen_state });
  // Nothing was stored for 'second', so its value is null.
  expect([of_step('first'), of_step('second')[0]]).toEqual([['done', 'text'], null]);

  const stream_client = {
    stateIsStream: () => true,
    getChild: (id: string) => ({ getRes: () => `${id} so far` }),
  };
  // The plugin's uses_stream is all that this branch looks at. Since 'done' is still frozen under
  // the same action, the result proves that the stream goes first.
  const ktype = { plugin: { uses_stream: true } } as unknown as KtypeObject;
  const { evaluate } = core_datasources.PreviousStep as DatasourcePlugin;
  const context = { frozen_state, stream_client };
  expect(evaluate({ action_id: 'first' }, context, ktype, {})).toBe('first so far');
});

test.each(Object.entries(formulas.all))(
  'the formula %s holds for its sample',
  (_, { evaluate, testing }) => {
    // A formula whose sample is marked with ignore passes without being evaluated.
    if ('ignore' in testing) return;
    expect(evaluate(testing.properties, {})).toEqual(testing.result);
  },
);

test('a loan without interest is paid in equal parts, and one without periods never', () => {
  const pay = (loan: object) => read('Formulas', { formula_type: 'PMT', ...loan })[0];
  // 1000 over 10 periods is 100 each, given as a negative amount.
  expect(pay({ rate: 0, nper: 10, pv: 1000 })).toBe(-100);
  // Zero periods and, below, a missing pv give null rather than Infinity or NaN.
  expect(pay({ rate: 0.1, nper: 0, pv: 1000 })).toBe(null);
  expect(pay({ rate: 0.1, nper: 10 })).toBe(null);
});

test('the total of prices and quantities is what people work out', () => {
  const { SumProduct } = formulas.all;
  // In floating point 4.35 * 100 is 434.99999999999994 and 1.1 * 3 is 3.3000000000000003, yet the
  // total has to be exactly 438.3.
  expect(SumProduct?.evaluate({ list_1: [4.35, 1.1], list_2: [100, 3] }, {})).toBe(438.3);
});

// A negative length counts by its size, so -3 gives three characters, and 2.5 gives three as well.
// Without a kind of character, or without a length, the text is empty.
test.each([
  [{ length: 300, numbers: true }, /^\d{300}$/],
  [{ length: -3, letters: true }, /^[A-Z]{3}$/],
  [{ length: 2.5, non_cap: true }, /^[a-z]{3}$/],
  [{ length: 6 }, /^$/],
  [{ letters: true }, /^$/],
])('a random text of %j', (properties, form) => {
  const stored = { formula_type: 'RandomString', ...properties };
  expect(read('Formulas', stored)[0]).toMatch(form);
});

test('a random text without end is empty, and every character of others equally likely', () => {
  // Digits and special characters make 26 different ones together, so 52,000 draws give 2,000 of
  // each on average.
  const random = (length: number) =>
    formulas.RandomString.evaluate({ length, numbers: true, special_chars: true }, {}) as string;
  expect(random(Number.POSITIVE_INFINITY)).toBe('');
  const counts = new Map<string, number>();
  for (const character of random(52_000)) counts.set(character, (counts.get(character) ?? 0) + 1);
  // 2,000 each: ten standard deviations to both sides. Bytes taken as they come would miss by 200.
  expect(counts.size).toBe(26);
  for (const count of counts.values()) expect(Math.abs(count - 2000)).toBeLessThan(450);
});

const id = UUID();
/**
 * Asks for the thing's own id unless another key is named, which makes it an ordinary field
 * constraint.
 */
const by_id = (wanted: string, key = '_id') => ({ key, constraint_type: 'equals', value: wanted });
const over_300 = { key: 'pages_number', constraint_type: 'greater than', value: 300 };

// Each row gives the properties, the expected ids and the commands that the database may see. A
// demanded id is fetched with 'get' and not searched for; where the outcome is certain beforehand,
// nothing is asked. An empty list means a search without hits, null that there was no valid search
// or thing.
test.each<[string, Stored, string[] | null, string[]]>([
  ['by a field', { constraints: { 0: over_300 } }, ['long'], ['search']],
  [
    'by a field that is no more',
    { constraints: { 0: by_id('x', 'lost') } },
    [id, 'long'],
    ['search'],
  ],
  ['without a value', { constraints: { 0: { ...over_300, value: null } } }, [], []],
  ['by an id', { constraints: { 0: by_id(id), 1: by_id(id) } }, [id], ['get']],
  ['by an id and a field', { constraints: { 0: by_id(id), 1: over_300 } }, [], ['get']],
  [
    'by an id and a list that is empty',
    {
      constraints: {
        0: by_id(id),
        1: { key: 'pages_number', constraint_type: 'in', value: [] },
      },
    },
    [],
    ['get'],
  ],
  ['by two ids', { constraints: { 0: by_id(id), 1: by_id('long') } }, null, []],
  ['by the id of another thing', { constraints: { 0: by_id('ann') } }, null, ['get']],
  ['of options', { type_to_find: 'option.genre' }, null, []],
  ['of nothing', { type_to_find: null }, null, []],
])('a search %s', (_, properties, ids, asked) => {
  // Only 'long' has more than 300 pages, and sorting by pages puts the other book first. 'ann'
  // exists, but as a user, so her id is found under the wrong type.
  db.add('custom.book', { [id]: { pages_number: 100 }, long: { pages_number: 900 } });
  db.add('user', { ann: {} });
  // The row's own properties come last, so that they can replace type_to_find.
  const stored = { type_to_find: 'custom.book', sort_field: 'pages_number', ...properties };
  expect(read('Search', stored)[0]).toEqual(ids);
  // Checked after the result was read, because a list sends its search only then.
  expect(db.asked.map(([command]) => command)).toEqual(asked);
});

test('searches that find the same have one key', () => {
  const key = (constraints: object, sort_field?: string) =>
    frozen_key('Search', { type_to_find: 'custom.book', constraints, sort_field });
  const title = by_id('Emma', 'title_text');
  // The places 0 and 1 under which constraints are stored don't count.
  expect(key({ 0: title, 1: over_300 })).toBe(key({ 0: over_300, 1: title }));
  // The sort order does count, even if the same things are found.
  expect(key({ 0: title })).not.toBe(key({ 0: title }, 'title_text'));
  // The title again, plus a constraint that has no value.
  const with_empty = {
    type_to_find: 'custom.book',
    constraints: { 0: title, 1: { ...over_300, value: null } },
  };
  // An empty constraint that isn't ignored changes what is found, so the key has to differ.
  expect(frozen_key('Search', with_empty)).not.toBe(key({ 0: title }));
  const ignoring = { ...with_empty, ignore_empty_constraints: true };
  // Once ignored, the empty constraint drops out and the key is that of the title alone.
  expect(frozen_key('Search', ignoring)).toBe(key({ 0: title }));
});
