/*
 * Checks how workflow steps behave when they depend on an outside service: what later steps read,
 * who waits for whom, what is repeated and what is refused. One catalogue service serves all the
 * tests, while each opens a server world of its own whose workflows call it. Several let steps
 * create notes and compare the texts in the store, where a step that ran twice, too early or not
 * at all shows.
 */
import { afterAll, expect, test } from 'vitest';
import { HYDRATE_STRING } from '@/constants/hydration';
import { ADVANCED_SEARCH_CONSTRAINT } from '@/constants/special_keys';
import { shrink_object } from '@/lang/json/shrinks';
import '../../../test/catalogue_service.ts';
import { call, open_server_world } from '../../../test/server_world.ts';
import { actions, new_thing, result, workflow } from '../../../test/workflows.ts';
import { type Message, value } from '../../app/stored_forms.ts';
import { reference } from '../references.ts';
import { start_catalogue } from '../services/catalogue.ts';

const catalogue = await start_catalogue();
afterAll(() => catalogue.close());

const user_types = { note: { fields: { text_text: { display: 'text', value: 'text' } } } };
const note = (text_text: unknown) => new_thing('note', { text_text });
/**
 * Each workflow becomes a button's, except one with the id inner, which becomes a custom event
 * that others can trigger. What is given as more goes to all of them alike.
 */
const open = (workflows: Record<string, ReturnType<typeof actions>>, more = {}) =>
  open_server_world({
    user_types,
    settings: { catalogue_address: `http://127.0.0.1:${catalogue.port}` },
    workflows: Object.fromEntries(
      Object.entries(workflows).map(([id, steps]) => [
        id,
        { id, ...workflow(id === 'inner' ? 'CustomEvent' : 'ButtonClicked', more, steps) },
      ]),
    ),
  });
type World = ReturnType<typeof open>;
const texts_of = ({ store }: World) =>
  store.things('live', 'custom.note').map(({ data }) => data?.text_text);
const emma = { number: '978-08' };

test('steps read what a service has answered to those before them, and data of services', async () => {
  const record = value('GetDataFromAPI', { provider: 'catalogue.record', ...emma }, 'title');
  const server = open({
    read: actions(
      ['catalogue-find', emma, 'found'],
      ['catalogue-summarize', emma, 'sum'],
      note(result('found', 'title')),
      note(result('sum', 'full_text')),
      note(record),
    ),
  });
  const { outcomes } = await server.start([call('read')]);
  expect(outcomes).toMatchObject([{ outcome: 'success' }]);
  // Sorted, so that the order in the store doesn't matter. The summary comes last because its
  // curly quotation mark sorts after the letter E.
  expect(texts_of(server).sort()).toEqual(['Emma', 'Emma', expect.stringMatching(/^“Emma” is by/)]);
});

test('a run that calls out holds up no other; who asks for it again joins it', async () => {
  const server = open({
    slow: actions(['catalogue-summarize', emma, 'sum'], note(result('sum', 'full_text'))),
    quick: actions(note('quick')),
  });
  const slow = call('slow');
  // The same call object is sent twice, so both carry one server_call_id and the second start
  // joins the run of the first.
  const both = [server.start([slow]), server.start([slow])];
  await server.start([call('quick', { uid_generator: { timestamp: 1, seed: 1 } })]);
  expect(texts_of(server)).toEqual(['quick']);
  const [first, second] = await Promise.all(both);
  expect(first?.answers).toEqual(second?.answers);
  // One quick note and one summary. Had the second start made a run of its own, there would be
  // three.
  expect(texts_of(server)).toHaveLength(2);
});

test('who waits for one step of a run has to wait for no other', async () => {
  const server = open({
    slow: actions(note('first'), ['catalogue-summarize', emma, 'sum'], note('last')),
    next: actions(note('next')),
  });
  const earlier = call('slow');
  const slow = server.start([earlier]);
  // Steps are numbered from 0, so step0 is the note before the service is called. The next run may
  // go on once that is written, though the summary and the last note are still to come.
  const wait_for = [{ server_call_id: earlier.server_call_id, action_id: 'step0' }];
  const other_ids = { uid_generator: { timestamp: 1, seed: 1 } };
  await server.start([call('next', other_ids)], { wait_for });
  expect(texts_of(server).sort()).toEqual(['first', 'next']);
  // Lets the slow run end within its own test, before the catalogue can be closed under it.
  await slow;
});

test('three who buy at once, and wait for a service meanwhile, take two pieces of two', async () => {
  const pieces = (...messages: Message[]) =>
    value('CurrentPageItem', {}, 'pieces_number', ...messages);
  const condition = pieces({ name: 'greater_than', args: 0 });
  const one_less = { 0: { key: 'pieces_number', value: pieces({ name: 'minus', args: 1 }) } };
  const take = { to_change: value('CurrentPageItem'), condition, changes: one_less };
  // The condition stands at the workflow and again at the change. All three runs may see 2 pieces
  // at their start, but after the service has answered, the changes go 2 to 1 and 1 to 0, and the
  // third finds 0 and takes nothing. With the first check alone it could end at -1.
  const steps = actions(['catalogue-summarize', emma], ['ChangeThing', take]);
  const server = open_server_world({
    user_types: { tea: { fields: { pieces_number: { display: 'pieces', value: 'number' } } } },
    settings: { catalogue_address: `http://127.0.0.1:${catalogue.port}` },
    properties: { page_item_type: 'custom.tea' },
    workflows: { buy: workflow('ButtonClicked', { condition }, steps) },
  });
  server.store.write([{ id: 'tea', type: 'custom.tea', changes: { pieces_number: 2 } }]);
  const values = { CurrentPageItem: reference('tea') };
  const client_state = { values, element_state: {}, other_data: {} };
  const buy = () => server.start([call('buy', { client_state })]);
  await Promise.all([buy(), buy(), buy()]);
  expect(server.store.thing('live', 'tea')?.data).toMatchObject({ pieces_number: 0 });
});

test('a call that the server did not survive is not made a second time', async () => {
  const server = open({
    tell: actions(note('before'), ['catalogue-summarize', emma], note('after')),
  });
  const interrupted = call('tell');
  server.die('at a call');
  await expect(server.start([interrupted])).rejects.toThrow('died');
  // The same call again, after the death. It ends in an error that asks for a check, since the
  // server can't know whether the service had done its part. The note before isn't written twice,
  // and the one after not at all.
  const { outcomes } = await server.start([interrupted]);
  const display = expect.stringContaining('check whether that has done its part');
  expect(outcomes).toMatchObject([{ outcome: 'error', error: { args: { display } } }]);
  expect(texts_of(server)).toEqual(['before']);
});

test('a phone hears of each step at once, and of all again when it asks again', async () => {
  const inner = { custom_event: 'inner' };
  const server = open({
    inner: actions(note('inner')),
    tell: actions(
      note('first'),
      ['TriggerCustomEvent', inner, 'go'],
      ['catalogue-summarize', emma, 'sum'],
    ),
  });
  const asked = call('tell');
  const listen = async () => {
    const reply = await server.send([asked], { accept: 'text/event-stream', should_stream: true });
    expect(reply.headers.get('content-type')).toBe('text/event-stream');
    const events = (await reply.text()).trim().split('\n\n');
    // Drops the field names of the event stream, so that an event becomes a list: its name first,
    // then its lines of data.
    return events.map((event) => event.split('\n').map((line) => line.replace(/^\w+: /, '')));
  };
  const [first, second] = await Promise.all([listen(), listen()]);
  expect(second).toEqual(first);
  const names = first.map(([name]) => name);
  // Pieces of the summary are left out here, as their number isn't what is tested. A step inside
  // the custom event is told of before the step that triggered it, and the nameless metadata at
  // the end belongs to the whole call.
  expect(names.filter((name) => name !== 'proxy sum')).toEqual([
    'metadata step0',
    ...['metadata go.step0', 'metadata go'],
    ...['metadata sum', 'metadata sum', 'metadata sum'],
    'metadata',
  ]);
  // A line break within a piece splits its data over several lines of the event, so these are
  // joined by one again before the pieces are put together.
  const pieces = first
    .filter(([name]) => name === 'proxy sum')
    .map(([, ...lines]) => lines.join('\n'));
  expect(pieces.join('')).toMatch(/^“Emma” is by Jane Austen,\nhas 474 pages — and/);
  const end = JSON.parse(first.at(-1)?.[1] ?? '');
  expect(end.data[asked.server_call_id]).toMatchObject({ outcome: 'success' });
});

test('a phone can not have services asked by lists that it makes up', async () => {
  const parameters = { 0: { param_id: 'given', ktype_id: 'list.api.catalogue.book' } };
  const titles = value('CurrentWorkflowItem', { param_id: 'given' }, 'first_element', 'title');
  const server = open({ show: actions(note(titles)) }, { parameters });
  const told = (query: object) => `${HYDRATE_STRING}<ListWrapper>${JSON.stringify(query)}`;
  const ktype_id = 'api.catalogue.book';
  // Carries its data with it and asks no service. That it succeeds below shows that the others
  // fail by what they add, not by the form in which lists are told.
  const books = { t: 'Static', ktype_id, data: [{ title: 'Emma', author: 'Jane Austen' }] };
  const filtered = (expression: object) => ({
    t: 'Filter',
    prev: books,
    constraints: [{ key: ADVANCED_SEARCH_CONSTRAINT, value: shrink_object(expression) }],
  });
  const by_author = value('InjectedValue', {}, 'same_author', 'count', {
    name: 'greater_than',
    args: 0,
  });
  const of_service = value('GetDataFromAPI', { provider: 'catalogue.record', ...emma }, 'title', {
    name: 'equals',
    args: 'Emma',
  });
  // Hides the reading of a service one level deeper: the filter's expression holds a list as text,
  // and only the filter inside that text asks the service.
  const by_inner = filtered(
    value('Dehydrated', { val: told(filtered(of_service)), value_id: `list.${ktype_id}` }),
  );
  const by_operator = { t: 'Transform', prev: books, ktype_id, message: 'same_author' };
  const queries = {
    books,
    by_inner,
    by_operator,
    by_author: filtered(by_author),
    of_service: filtered(of_service),
  };
  const outcomes: Record<string, unknown> = {};
  for (const [name, query] of Object.entries(queries)) {
    const asked = call('show', { current_wf_params: { given: told(query) } });
    const [first] = (await server.start([asked])).outcomes;
    outcomes[name] = first.outcome;
  }
  expect(outcomes).toEqual({
    books: 'success',
    by_author: 'error',
    of_service: 'error',
    by_inner: 'error',
    by_operator: 'error',
  });
});
