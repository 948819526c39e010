/*
 * Plays a phone that tells the server more than it may: things written out, ids of others, false
 * types, dates and addresses, and lists that would take endless work. Each test opens a world with
 * its own types and workflows, fills the store, starts calls with such claims and then looks at
 * what the store holds or how the calls ended. Most of the claims travel in the client state or in
 * the parameters of a workflow. Where a test has a proper claim beside the forged ones, it shows
 * that the workflow does work, and that a refusal is not just a broken setup.
 */
import { expect, test, vi } from 'vitest';
import { HYDRATE_STRING } from '@/constants/hydration';
import { ADVANCED_SEARCH_CONSTRAINT, RANDOM_SORTING } from '@/constants/special_keys';
import { Message } from '@/lang/evaluation/state_keys';
import { shrink_object } from '@/lang/json/shrinks';
import { call, open_server_world } from '../../../test/server_world.ts';
import { actions, new_thing, result, type Step, workflow } from '../../../test/workflows.ts';
import { type Stored, value } from '../../app/stored_forms.ts';
import { reference } from '../references.ts';

const field = (display: string, type: string) => ({ display, value: type });
const note = {
  fields: {
    text_text: field('text', 'text'),
    parent_custom_note: field('parent', 'custom.note'),
  },
};
/**
 * Gives a record with one entry, so that several can be spread into the same `workflows`. What is
 * in `more`, such as a condition or parameters, belongs to the workflow and not to its steps.
 */
const on_tap = (id: string, more: Stored, ...steps: Step[]) => ({
  [id]: workflow('ButtonClicked', more, actions(...steps)),
});
/**
 * The optional id is that of the step, not of the note: later steps name the new note by it
 * through `result`.
 */
const write_note = (text_text: unknown, id?: string) => new_thing('note', { text_text }, id);
/**
 * The part of a call in which a phone says what its page shows. Tests put their claims into
 * `values`, under the key of the expression that would read them.
 */
const told = (values: Stored, element_state = {}) => ({
  client_state: { values, element_state, other_data: {} },
});
type World = ReturnType<typeof open_server_world>;
/**
 * The texts come in the store's order, which need not be the order of writing. Tests that can not
 * know it sort them first.
 */
const texts_of = ({ store }: World) =>
  store.things('live', 'custom.note').map(({ data }) => data?.text_text);

test('what a phone writes out instead of naming it is nothing', async () => {
  const shown = value('GetElement', { element_id: 'title' }, 'custom.shown_');
  const sources: Record<string, Stored> = {
    page: value('CurrentPageItem'),
    state: shown,
    parameter: value('CurrentWorkflowItem', { param_id: 'given' }),
  };
  // Builds the same source with another chain of messages behind it. The chain given here replaces
  // the source's own, so callers have to pass on the message that it already had, as the custom
  // state does.
  const with_next = (source: Stored, ...names: Stored[]) =>
    value(source.type as string, source.properties as Stored, ...names);
  const workflows = Object.entries(sources).map(([id, source]) => {
    const messages = (source.next ? [source.next as Stored] : []) as Stored[];
    // Guards the deletion: the workflow runs only if the thing from the phone was made by the
    // current user. What it then deletes is not that thing but its parent, so a false record could
    // lead to a note of somebody else.
    const is_own = with_next(
      source,
      ...messages,
      { name: 'Created By' },
      { name: 'equals', args: value('CurrentUser') },
    );
    const to_delete = with_next(source, ...messages, { name: 'parent_custom_note' });
    const parameters = { parameters: { 0: { param_id: 'given', ktype_id: 'custom.note' } } };
    return on_tap(id, { condition: is_own, ...parameters }, ['DeleteThing', { to_delete }]);
  });
  const server = open_server_world({
    user_types: { note },
    properties: { page_item_type: 'custom.note' },
    elements: {
      title: {
        id: 'title',
        type: 'Group',
        custom_states: { shown_: { display: 'shown', value: 'custom.note' } },
      },
    },
    workflows: Object.assign({}, ...workflows),
  });
  const { store } = server;
  const cookie = server.hosts.sessions.open('ann');
  // Writes both notes anew before each run, since the proper claim deletes one of them. Ann's note
  // has bob's as its parent.
  const write = () => {
    const owned = (id: string, user: string, more = {}) => {
      const changes = { text_text: id, 'Created By': reference(user), ...more };
      return { id, type: 'custom.note', changes };
    };
    store.write([
      owned('of bob', 'bob'),
      owned('of ann', 'ann', { parent_custom_note: reference('of bob') }),
    ]);
  };

  // Believed as it stands, this record would meet the condition, as it names ann as its maker, and
  // would lead the deletion to bob's note. No such note is stored.
  const record = { 'Created By': reference('ann'), parent_custom_note: reference('of bob') };
  const payload = JSON.stringify({ data: record, ktype_id: 'custom.note' });
  const literals = ['StaticObject', 'StaticNode'].map(
    (name) => `${HYDRATE_STRING}<${name}>${payload}`,
  );
  const title = `${HYDRATE_STRING}<ElementInstance>title`;
  // The key under which the phone tells the value of the element's custom state. The element
  // itself is listed with an empty state further down, so the claim comes by this key alone.
  const state_key = Message({
    prev: title,
    message: 'custom.shown_',
    prior_ktype_id: 'element.title',
  });
  // The three written-out claims must leave both notes, whichever of the three ways they come. The
  // reference must delete the parent, which shows that condition and step work when the thing is
  // real.
  for (const [claim, left] of [
    ...[record, ...literals].map((one) => [one, ['of ann', 'of bob']]),
    // His own note he may name, and all that follows from it.
    [reference('of ann'), ['of ann']],
  ]) {
    const forged = {
      page: told({ CurrentPageItem: claim }),
      state: told({ [state_key]: claim }, { [title]: {} }),
      parameter: { current_wf_params: { given: claim } },
    };
    for (const [id, more] of Object.entries(forged)) {
      write();
      await server.start([call(id, more)], { cookie });
      // The id and the claim are compared with themselves only so that a failure names the case.
      expect([id, claim, texts_of(server)]).toEqual([id, claim, left]);
    }
  }
});

test('what the user can not see is neither deleted nor changed, whatever his phone shows', async () => {
  const page = value('CurrentPageItem');
  const change = { to_change: page, changes: { 0: { key: 'text_text', value: 'changed' } } };
  const is_creator = value('InjectedValue', {}, 'Created By', {
    name: 'equals',
    args: value('CurrentUser'),
  });
  // This is the type's only role and it asks for the maker, so ann sees her own note and not
  // bob's. The user type has no role of its own here.
  const owner = { condition: is_creator, permissions: { view_all: true, search_for: true } };
  const server = open_server_world({
    user_types: { user: { fields: {} }, note: { ...note, privacy_role: { owner } } },
    properties: { page_item_type: 'custom.note' },
    workflows: {
      ...on_tap('delete', {}, ['DeleteThing', { to_delete: page }]),
      ...on_tap(
        'change',
        {},
        ['ChangeThing', change, 'changed'],
        ['ChangeThing', { ...change, to_change: result('changed') }],
      ),
      // Nobody sees what a visitor has made. The run goes on with it all the same.
      ...on_tap('make', {}, write_note('made', 'made'), [
        'ChangeThing',
        { ...change, to_change: result('made') },
      ]),
    },
  });
  const { store, hosts } = server;
  const type = 'custom.note';
  store.write([
    { id: 'bob', type: 'user', changes: {} },
    { id: 'of bob', type, changes: { text_text: 'secret', 'Created By': reference('bob') } },
    { id: 'of ann', type, changes: { text_text: 'own', 'Created By': reference('ann') } },
  ]);
  const cookie = hosts.sessions.open('ann');
  // Ann's note comes last, so one look at the texts then covers the runs before it: had bob's note
  // been changed or deleted, 'secret' would be gone. The thing 'bob' is a user named where the
  // page expects a note.
  for (const id of ['bob', 'of bob', 'of ann']) {
    const claim = told({ CurrentPageItem: reference(id) });
    await server.start([call('change', claim)], { cookie });
    if (id === 'of ann') expect(texts_of(server)).toEqual(['changed', 'secret']);
    await server.start([call('delete', claim)], { cookie });
  }
  expect(texts_of(server)).toEqual(['secret']);
  expect(store.things('live', 'user').map(({ id }) => id)).toEqual(['bob']);
  // Without a cookie the call is a visitor's. The second step has to find the note that the first
  // one made, or the text would still be 'made'.
  await server.start([call('make')]);
  expect(texts_of(server).sort()).toEqual(['changed', 'secret']);
});

// The user type borrows the note's fields, so a change by field name alone would succeed on a
// user. Only the type of the stored thing can tell them apart.
test('a thing of another type stays as it is, also where its fields have the same names', async () => {
  const page = value('CurrentPageItem');
  const things = value('CurrentWorkflowItem', { param_id: 'given' });
  const parameters = { 0: { param_id: 'given', ktype_id: 'list.custom.note' } };
  const changes = { 0: { key: 'text_text', value: 'changed' } };
  const list = { type_to_change: 'custom.note', to_change: things, changes };
  const server = open_server_world({
    user_types: { note, user: { fields: note.fields } },
    properties: { page_item_type: 'custom.note' },
    workflows: {
      ...on_tap('one', {}, ['ChangeThing', { to_change: page, changes }]),
      ...on_tap('all', { parameters }, ['ChangeListOfThings', list]),
      ...on_tap('read', {}, write_note({ ...page, next: { type: 'Message', name: 'text_text' } })),
    },
  });
  const { store } = server;
  const text_of = (id: string) => store.thing('live', id)?.data?.text_text;
  for (const [id, type] of [
    ['bob', 'user'],
    ['a note', 'custom.note'],
  ] as const) {
    // The list says that it holds notes, whatever the id in it belongs to. The same id is also
    // told as the page's thing, so both ways of changing are tried.
    const query = JSON.stringify({ t: 'Static', ktype_id: 'custom.note', data: [id] });
    const given = `${HYDRATE_STRING}<ListWrapper>${query}`;
    const claim = told({ CurrentPageItem: reference(id) });
    const left: unknown[] = [];
    for (const one of [call('one', claim), call('all', { current_wf_params: { given } })]) {
      // The text is set back before each of the two changes, so that each shows its own effect. It
      // is not set back before the reading, which therefore finds 'changed' in the note.
      store.write([{ id, type, changes: { text_text: 'own' } }]);
      await server.start([one]);
      left.push(text_of(id));
    }
    const { outcomes } = await server.start([call('read', claim)]);
    // The step returns a reference to the note it made, and the id is what follows the mark. From
    // that note the test learns what the workflow could read: the text of a real note, and nothing
    // of a user.
    const [, made = ''] = outcomes[0].step_results.step0.return_value.split('LOOKUP__');
    const is_note = type === 'custom.note';
    expect([id, ...left, text_of(made)]).toEqual(
      is_note ? [id, 'changed', 'changed', 'changed'] : [id, 'own', 'own', ''],
    );
  }
});

test('a price is that of the things that are sold, whatever else a phone has among them', async () => {
  const type = { fields: { price_number: { display: 'price', value: 'number' } } };
  // Within this test the name stands for a field's key and hides the helper above. The bid lists
  // itself in that field, so a query through it leads back to the price of -99.
  const field = 'bids_list_custom_bid';
  const bid = {
    fields: { ...type.fields, [field]: { display: 'bids', value: 'list.custom.bid' } },
  };
  const total = value('CurrentWorkflowItem', { param_id: 'given' }, 'price_number', 'sum');
  const parameters = { 0: { param_id: 'given', ktype_id: 'list.custom.product' } };
  const server = open_server_world({
    user_types: { product: type, bid, order: type },
    workflows: on_tap('buy', { parameters }, new_thing('order', { price_number: total })),
  });
  const { store } = server;
  store.write([
    { id: 'book', type: 'custom.product', changes: { price_number: 100 } },
    { id: 'bid', type: 'custom.bid', changes: { price_number: -99, [field]: [reference('bid')] } },
  ]);
  const book = { t: 'Static', ktype_id: 'custom.product', data: ['book'] };
  const bids = { t: 'All', type: 'custom.bid' };
  // The book costs 100. With the bid counted in, the first two lists would sum to 1; it has to
  // drop out. The last two hold nothing but bids under the name of products, so the order gets no
  // price at all.
  for (const [price, query] of [
    [100, { ...book, data: ['book', 'bid'] }],
    [100, { t: 'Concat', prevs: [book, bids] }],
    [undefined, { t: 'Columns', columns: ['_id'], type: 'custom.product', prev: bids }],
    [undefined, { t: 'NodeList', id: 'bid', field, type: 'custom.product' }],
  ] as const) {
    const given = `${HYDRATE_STRING}<ListWrapper>${JSON.stringify(query)}`;
    await server.start([call('buy', { current_wf_params: { given } })]);
    const order = store.things('live', 'custom.order').at(-1);
    expect(order?.data?.price_number).toBe(price);
    // Null changes delete the order, so that the last one found in the next round is that round's
    // own.
    store.write([{ id: order?.id ?? '', type: 'custom.order', changes: null }]);
  }
});

test('a text that somebody has typed stays one, whatever it names', async () => {
  const parameters = { 0: { param_id: 'given', ktype_id: 'text' } };
  const server = open_server_world({
    user_types: { note },
    workflows: on_tap(
      'tap',
      { parameters },
      write_note(value('CurrentWorkflowItem', { param_id: 'given' })),
    ),
  });
  // The same string names a thing where a parameter has the type of a thing. Here the type is
  // text, so it must arrive unchanged and not be looked up.
  const given = reference('a note');
  await server.start([call('tap', { current_wf_params: { given } })]);
  expect(texts_of(server)).toEqual([given]);
});

test('a phone starts custom workflows that run later, and no others', async () => {
  const custom = (id: string) => ({
    [id]: workflow('CustomEvent', {}, actions(write_note(id))),
  });
  const server = open_server_world({
    user_types: { note },
    workflows: {
      ...on_tap(
        'tap',
        { condition: value('CurrentUser', {}, 'logged_in') },
        ['TriggerCustomEvent', { custom_event: 'now' }],
        ['ScheduleCustom', { custom_event: 'later' }],
      ),
      ...custom('now'),
      ...custom('later'),
    },
  });
  // The visitor is not logged in, so the tap fails its condition and neither of its steps runs.
  // The one note written must come from the direct call of 'later'.
  const { outcomes } = await server.start([call('now'), call('later'), call('tap')]);
  expect(outcomes.map(({ outcome }) => outcome)).toEqual(['error', 'success', 'event_failed']);
  expect(texts_of(server)).toEqual(['later']);
});

test('what happens when a user is signed in does not happen for a visitor', async () => {
  const welcome = { id: 'in', ...workflow('LoggedIn', {}, actions(write_note('a gift'))) };
  const server = open_server_world({
    user_types: { note, user: { fields: {} } },
    workflows: { in: welcome },
  });
  server.store.write([{ id: 'ann', type: 'user', changes: { user_signed_up: true } }]);
  const outcomes = [];
  // The empty cookie is a visitor's and the other belongs to ann; the call is the same both times.
  for (const cookie of ['', server.hosts.sessions.open('ann')]) {
    outcomes.push((await server.start([call('in')], { cookie })).outcomes[0].outcome);
  }
  expect(outcomes).toEqual(['event_failed', 'success']);
});

test('nobody has tomorrow’s bonus today', async () => {
  const tomorrow = Date.now() + 24 * 60 * 60_000;
  const now = value('PageData', { name: 'Current Date/Time' });
  const server = open_server_world({
    user_types: { note },
    workflows: on_tap('tap', {}, write_note({ type: 'TextExpression', entries: { 0: now } })),
  });
  await server.start([call('tap', { current_date_time: tomorrow })]);
  const [written] = texts_of(server);
  // This also fails if no date was written: an unreadable text gives NaN, which is not less than
  // or equal to any number.
  expect(new Date(String(written)).getTime()).toBeLessThanOrEqual(Date.now());
});

test('absurd numbers end in an error, and not in a wait', async () => {
  const server = open_server_world({
    user_types: { note },
    workflows: on_tap('tap', {}, write_note('made')),
  });
  // Whoever followed this count draw by draw would go through three billion rounds before the
  // first step.
  const draws = { timestamp: 1, seed: 1, iterations: 3e9 };
  const { outcomes } = await server.start([call('tap', { uid_generator: draws })]);
  expect(outcomes).toMatchObject([{ outcome: 'error' }]);
});

test('no list that a phone tells holds the server up', async () => {
  const first = value('CurrentPageItem', {}, 'first_element');
  const server = open_server_world({
    user_types: { note },
    properties: { page_item_type: 'list.text' },
    workflows: on_tap('tap', {}, write_note(first)),
  });
  // Gives the message of the error if there is one, and otherwise the text that was written. One
  // expectation can thus tell a refusal from a result.
  const tap = async (query: Stored) => {
    const claim = `${HYDRATE_STRING}<ListWrapper>${JSON.stringify(query)}`;
    const { outcomes } = await server.start([call('tap', told({ CurrentPageItem: claim }))]);
    return outcomes[0]?.error?.message ?? texts_of(server).at(-1);
  };
  const texts = (...data: string[]) => ({ t: 'Static', ktype_id: 'text', data });
  // Forty letters and an exclamation mark are the usual input: a pattern that must reach the end
  // fails on the mark, and is then tried in all other ways.
  const replaced = (find: string, replace = 'b', prev: Stored = texts(`${'a'.repeat(40)}!`)) => ({
    t: 'Transform',
    ktype_id: 'text',
    message: 'find_replace',
    properties: { find, use_regex: true, replace },
    prev,
  });
  expect(await tap(replaced('a{40}'))).toBe('b!');
  // The ordinary pattern above must still work. Each of these two can match the letters in about 2
  // to the power of 39 ways, and has to try them all before it fails.
  for (const slow of ['(a+)+$', `${'(a|a)'.repeat(39)}$`]) {
    expect(await tap(replaced(slow))).toBe('Slow regex');
  }
  const longer = (list: Stored) => replaced('a', 'a'.repeat(1000), list);
  // Each round makes a thousand letters of one, so a text would grow to a million and the 500
  // together to five hundred million. The random order around them keeps the first element from
  // being answered by the first text alone.
  const long_texts = longer(longer(texts(...Array(500).fill('a'))));
  const shuffled = { t: 'Sort', sorts_list: [{ sort_field: RANDOM_SORTING }], prev: long_texts };
  expect(await tap(shuffled)).toBe('Long texts');

  // Puts an expression into a filter, where it is worked out for the items of a list. The costs
  // then lie in the condition and not in the texts, which are short.
  const passing = (condition: Stored) => ({
    t: 'Filter',
    constraints: [{ key: ADVANCED_SEARCH_CONSTRAINT, value: shrink_object(condition) }],
    prev: texts(...Array.from({ length: 50 }, String)),
  });
  const properties = { formula_type: 'RandomString', length: 1e10, letters: true };
  const never = value('InjectedValue', {}, 'is_empty');
  expect(await tap(passing(value('Formulas', properties)))).toBe('Too long a random text');
  const letter = { arbitrary_text: 'a' };
  const each = { find: 'a', replace: 'a'.repeat(400) };
  // One letter would become 400, then 160,000, then 64,000,000, before it is split and counted.
  const steps = [...Array(3).fill({ name: 'find_replace', properties: each }), 'split_by', 'count'];
  expect(await tap(passing(value('ArbitraryText', letter, ...steps)))).toBe('Too long a text');
  let now = 0;
  // Each look at the clock is a second later than the last, so the limit is reached without a real
  // wait. No text in the list is empty, so the filter never finds a first element and goes on.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));
  expect(await tap(passing(never))).toBe('Slow list');
  clock.mockRestore();
});

test('steps save the words that the phone shows', async () => {
  const app_text = (text_id: string) => value('AppText', { text_id });
  // Only the first id has a text in the app's language. The second shows what is saved where there
  // is none.
  const ids = ['own', 'none'];
  const server = open_server_world({
    user_types: { note },
    settings: { app_language: 'fr', text: { fr: { USER_TEXTS: { own: 'Salut' } } } },
    workflows: on_tap('tap', {}, ...ids.map((id) => write_note(app_text(id)))),
  });
  await server.start([call('tap')]);
  expect(texts_of(server).sort()).toEqual(['(no translation)', 'Salut']);
});

test('mails lead to the app, wherever a phone says that it is, and nobody makes it a test', async () => {
  const fact = (name: string) => value('PageData', { name });
  const names = ['Website Home', 'This Url', 'AppIsTest'];
  const server = open_server_world({
    user_types: { note },
    workflows: on_tap(
      'tap',
      {},
      write_note({
        type: 'TextExpression',
        entries: Object.fromEntries(names.map(fact).entries()),
      }),
    ),
  });
  // The phone claims true for the test flag and a foreign address for the two others.
  const values = Object.fromEntries(
    names.map((name) => [`PageData_${name}`, name === 'AppIsTest' || 'https://evil.example/']),
  );
  const home = 'https://shop.example/';
  // Each pair has the address that the page sends and what may remain of it behind the app's own
  // home. Path and query are kept, but never the host.
  const pages = [
    ['', ''],
    ['https://evil.example//evil.example/?q=a', '/evil.example/?q=a'],
    // Browsers read a path here, others another host.
    ['https://shop.example\\.evil.example/', '.evil.example/'],
  ];
  for (const [page_url] of pages) await server.start([call('tap', told(values))], { page_url });
  // The text is the home, then the page's address, then the flag, which reads 'no' although the
  // phone said otherwise.
  expect(texts_of(server)).toEqual(pages.map(([, path]) => `${home}${home}${path}no`));
});

test('no phone hears of a link that was made for somebody else, whatever the next steps do with it', async () => {
  const made = result('made');
  const link = { email: 'bob@example.com', just_make_link: true };
  // Mixes the link into a longer text, so that it can not be recognised as the bare result of the
  // step.
  const text = { type: 'TextExpression', entries: { 0: 'Come in: ', 1: made } };
  const changes = { 0: { key: 'text_text', value: text } };
  const server = open_server_world({
    user_types: { note, user: { fields: {} } },
    workflows: on_tap('tap', {}, ['SendMagicLink', link, 'made'], write_note('', 'mail'), [
      'ChangeThing',
      { to_change: result('mail'), changes },
    ]),
  });
  const authentication = { email: { email: link.email } };
  server.store.write([{ id: 'bob', type: 'user', changes: { authentication } }]);
  const { answers } = await server.start([call('tap')]);
  const [, token = ''] = /^Come in: .*token=(.+)$/.exec(String(texts_of(server)[0])) ?? [];
  // The stored note must hold the whole link. Otherwise the next line would prove nothing, as
  // there would be no token that the answers could contain.
  expect(token).toHaveLength(32);
  expect(JSON.stringify(answers)).not.toContain(token);
});

test('parameters are read from the address of the page that asks; a phone has none', async () => {
  const server = open_server_world({
    user_types: { note },
    workflows: on_tap('tap', {}, write_note(value('GetParamFromUrl', { parameter_name: 'q' }))),
  });
  // The percent sign is encoded once more here, so %20 travels as %2520. Both layers have to come
  // off to give 'a b'; the second call has no parameter and gives an empty text.
  await server.start([call('tap')], { page_url: encodeURI('https://shop.example/index?q=a%20b') });
  await server.start([call('tap')], { page_url: 'https://shop.example' });
  expect(texts_of(server)).toEqual(['a b', '']);
});
