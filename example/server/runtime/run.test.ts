/*
 * Runs workflows on a server as a phone would ask for them, and checks what they leave behind. A
 * test describes a small app, opens a world with it, makes a call and passes it to start; then it
 * reads the stored notes, the outcomes of the steps, the answers or the mails. Passing the same
 * call object again means that the phone asks again, while a fresh one from call is new work. Many
 * workflows end by writing a note, since its text shows what an earlier step or expression has
 * given. Each world has its own store.
 */
import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { HYDRATE_STRING } from '@/constants/hydration';
import { random_string } from '@/core/core_datasources/utilities/random_string';
import { Message } from '@/lang/evaluation/state_keys';
import { get_uuid_seed, Random } from '@/u/shared/ids';
import { call, open_server_world } from '../../../test/server_world.ts';
import {
  actions,
  new_thing,
  result,
  type Step,
  tapped,
  with_ids,
  workflow,
} from '../../../test/workflows.ts';
import { followed_by, type Stored, text, value } from '../../app/stored_forms.ts';

/**
 * A step at which the run leaves the app. The first method ends the answer there; the second
 * serves the call that comes back, and the granted that it brings becomes the result of the step.
 */
const leave = {
  field_names: {},
  server_method: 'request_location_permissions',
  server_method_resume: 'request_location_permissions_resume',
  return_ktype: () => 'boolean',
};
const user_types = {
  note: {
    fields: {
      text_text: { display: 'text', value: 'text' },
      yes_boolean: { display: 'yes', value: 'boolean' },
    },
  },
};
/**
 * Makes a step that creates a note with this one field. The id is what later steps use to name its
 * result.
 */
const note = (field: string, content: unknown, id: string) =>
  new_thing('note', { [field]: content }, id);

test('a run that has left the app goes on where it stopped, and behind what had triggered it', async () => {
  const { start, store } = open_server_world({
    user_types,
    actions: { Leave: leave },
    workflows: {
      ask: tapped(
        note('text_text', 'before', 'first'),
        ['TriggerCustomEvent', { custom_event: 'inner' }, 'trigger'],
        note('text_text', result('trigger', 'said'), 'last'),
      ),
      inner: workflow(
        'CustomEvent',
        { return_types: { 0: { return_id: 'said', display: 'said', ktype_id: 'text' } } },
        actions(['Leave', {}, 'leave'], note('yes_boolean', result('leave'), 'answer'), [
          'TerminateWorkflow',
          { return_values: { 0: { return_id: 'said', return_value: 'thanks' } } },
          'end',
        ]),
      ),
    },
  });
  // A note here has either a text or a yes/no value, and this gives whichever it has.
  const texts = () =>
    store.things('live', 'custom.note').map(({ data }) => data?.text_text ?? data?.yes_boolean);

  const begun = call('ask');
  const {
    outcomes: [first],
  } = await start([begun]);
  // The run has stopped within the inner workflow, so the outer step last is not there yet.
  expect(Object.keys(first.step_results)).toEqual(['first', 'trigger']);
  // The unfinished trigger holds the results of the inner steps so far.
  expect(Object.keys(first.step_results.trigger.return_value)).toEqual(['leave']);
  expect(texts()).toEqual(['before']);

  // The run_id ties the new call to the run that stopped. The call names the step leave, not a
  // workflow.
  const back = {
    run_id: begun.run_id,
    uid_generator: { timestamp: 1, seed: 7 },
    additional_parameters: { granted: true },
  };
  const {
    outcomes: [second],
  } = await start([call('leave', back)]);
  // First the rest of the inner workflow runs, then the outer one goes on behind its trigger and
  // can read the value that was returned.
  expect(Object.keys(second.step_results)).toEqual(['leave', 'answer', 'end', 'last']);
  expect(new Set(texts())).toEqual(new Set(['before', true, 'thanks']));

  // This is a new call for the same run, not the old one asked again. A run that has gone on can
  // not be taken up a second time: it gives an error and adds no fourth note.
  const {
    outcomes: [again],
  } = await start([call('leave', back)]);
  expect(again).toMatchObject({ outcome: 'error' });
  expect(texts()).toHaveLength(3);
});

test('a custom workflow that returns nothing this time does not return what it gave before', async () => {
  const said = value('CurrentWorkflowItem', { param_id: 'said' });
  const taking = { parameters: { 0: { param_id: 'said', ktype_id: 'text' } } };
  // Makes a step that starts a custom workflow and hands it one value under the name said.
  const tell = (custom_event: string, arg_value: unknown, id: string): [string, Stored, string] => [
    'TriggerCustomEvent',
    { custom_event, arguments: { 0: { param_id: 'said', arg_value } } },
    id,
  ];
  const return_types = { 0: { return_id: 'said', display: 'said', ktype_id: 'text' } };
  // The step that returns something runs only if it was given something. Called with null, echo
  // ends without returning.
  const echo: Stored = {
    condition: value('CurrentWorkflowItem', { param_id: 'said' }, 'is_not_empty'),
    return_values: { 0: { return_id: 'said', return_value: said } },
  };
  // The workflow both calls ask twice, and ask calls echo each time, so the step given runs twice
  // within one call. Its second run must not find the result of the first.
  const { start, store } = open_server_world({
    user_types,
    workflows: {
      both: tapped(tell('ask', 'yes', 'a'), tell('ask', null, 'b')),
      ask: workflow(
        'CustomEvent',
        taking,
        actions(tell('echo', said, 'given'), note('text_text', result('given', 'said'), 'noted')),
      ),
      echo: workflow(
        'CustomEvent',
        { ...taking, return_types },
        actions(['TerminateWorkflow', echo, 'end']),
      ),
    },
  });
  await start([call('both')]);
  const texts = store.things('live', 'custom.note').map(({ data }) => data?.text_text);
  // With a leftover result both notes would say yes, and the set would have one member instead of
  // two.
  expect(new Set(texts)).toEqual(new Set(['yes', '']));
});

/**
 * An app whose only workflow is named note, which is why these tests start it with call('note').
 */
const noting = (steps: object, more: Stored = {}) => ({
  note: workflow('ButtonClicked', more, steps),
});
const texts_of = ({ store }: ReturnType<typeof open_server_world>) =>
  store.things('live', 'custom.note').map(({ data }) => data?.text_text);

test('a call that the server did not survive goes on behind its last step', async () => {
  const server = open_server_world({
    user_types,
    workflows: noting(
      actions(
        note('text_text', 'once', 'made'),
        note('text_text', result('made', 'text_text'), 'copy'),
      ),
    ),
  });
  const interrupted = call('note');
  // Makes the next start fail on its way. The same call is then sent again, as a phone does that
  // got no answer.
  server.die();
  await expect(server.start([interrupted])).rejects.toThrow('died');
  const { outcomes } = await server.start([interrupted]);
  expect(outcomes).toMatchObject([{ outcome: 'success' }]);
  expect(Object.keys(outcomes[0].step_results)).toEqual(['made', 'copy']);
  // Both texts are the same, so the number counts: beginning again from the start after the first
  // note was made would leave three.
  expect(texts_of(server)).toEqual(['once', 'once']);
});

test('a later step may run only because an earlier one had no result', async () => {
  // The step is taken apart to add a condition to its properties. With false as its condition, the
  // booking never runs.
  const [type, properties, id] = note('text_text', 'booked', 'book');
  const is_empty = result('book', 'is_empty');
  const [, refusal] = note('text_text', 'taken', 'tell');
  const server = open_server_world({
    user_types,
    workflows: noting(
      actions(
        [type, { ...properties, condition: false }, id],
        ['NewThing', { ...refusal, condition: is_empty }, 'tell'],
      ),
    ),
  });
  await server.start([call('note')]);
  // A step that was skipped must count as empty for those behind it. Were it an error or an
  // unknown value, the refusal would not be written.
  expect(texts_of(server)).toEqual(['taken']);
});

test('behind a long list with a deleted thing the next new one gets the id that the phone gives it', async () => {
  const shelf = { notes_list_custom_note: { display: 'notes', value: 'list.custom.note' } };
  const entries = value(
    'Search',
    { type_to_find: 'custom.shelf' },
    'first_element',
    'notes_list_custom_note',
  );
  const copy = { type_to_copy: 'custom.note', to_copy: entries };
  const server = open_server_world({
    user_types: { ...user_types, shelf: { fields: shelf } },
    workflows: noting(actions(['CopyListOfThings', copy], note('text_text', 'next', 'made'))),
  });
  // The shelf names note0 to note100, but note0 is never stored: 101 entries, of which 100 exist.
  const ids = Array.from({ length: 101 }, (_, at) => `note${at}`);
  const changes = { notes_list_custom_note: ids.map((id) => HYDRATE_STRING + id) };
  server.store.write([
    ...ids.slice(1).map((id) => ({ id, type: 'custom.note', changes: { text_text: id } })),
    { id: 'shelf', type: 'custom.shelf', changes },
  ]);
  const started = call('note');
  await server.start([started]);
  const seed = get_uuid_seed(started.uid_generator);
  // One id is drawn for each entry, the missing one included. That makes 101, and the note that
  // follows the copies must have the 102nd. If the server skipped the deleted thing, phone and
  // server would know the new note by different ids.
  for (const _ of ids) seed.UUID();
  expect(server.store.thing('live', seed.UUID())?.data?.text_text).toBe('next');
});

test('a call waits for an earlier one that is still on its way', async () => {
  const found = value('Search', { type_to_find: 'custom.note' }, 'first_element');
  const change = { to_change: found, changes: { 0: { key: 'text_text', value: 'changed' } } };
  const server = open_server_world({
    user_types,
    workflows: {
      ...noting(actions(note('text_text', 'new', 'made'))),
      change: tapped(['ChangeThing', change]),
    },
  });
  const earlier = call('note');
  // Names the call and also the step in it whose effect must be there first.
  const wait_for = [{ server_call_id: earlier.server_call_id, action_id: 'made' }];
  // Not awaited here, because the call that it waits for is started only on the next line.
  // Awaiting it now would hold up the test.
  const later = server.start([call('change')], { wait_for });
  await server.start([earlier]);
  await later;
  // Without the wait, the search would have found no note to change, and the text would still be
  // new.
  expect(texts_of(server)).toEqual(['changed']);
});

test('a secret result serves later steps and stays here; a login that is asked again signs in again', async () => {
  // The token is marked as not for the phone, yet the step behind it writes it into a note. So the
  // test can learn it from the store and then look for it in the answers.
  const server = open_server_world({
    user_types,
    actions: {
      Join: { field_names: { email: {}, password: {} }, server_method: 'sign_up' },
      Token: {
        field_names: { to: {}, just_make_token: {} },
        server_method: 'send_password_reset_email',
        do_not_send_result_to_client: true,
        return_ktype: () => 'text',
      },
    },
    workflows: noting(
      actions(
        ['Join', { email: 'ann@example.com', password: 'correct horse' }],
        ['Token', { to: 'ann@example.com', just_make_token: true }, 'token'],
        note('text_text', result('token'), 'made'),
      ),
    ),
  });
  const joining = call('note');
  const first = await server.start([joining]);
  const [token] = texts_of(server) as string[];
  expect(token).toHaveLength(32);
  expect(JSON.stringify(first.answers)).not.toContain(token);

  const second = await server.start([joining]);
  expect(second.answers).toEqual(first.answers);
  const { sessions } = server.hosts;
  // Asks the session store who a cookie belongs to, by way of a request that carries it.
  const user_of = (cookie = '') =>
    sessions.user(new Request('http://shop', { headers: { cookie } }));
  // Asking again gives a cookie as well, and the first one must stay good: either answer may be
  // the one that reaches the phone.
  const user = first.answers.kestro_session_uid;
  // A proxy may have sent it again, while the phone has the first answer.
  expect([first, second].map(({ cookie }) => user_of(cookie))).toEqual([user, user]);
  // The second time the steps have not run again, or there would be two notes.
  expect(texts_of(server)).toHaveLength(1);
  // The phone has its cookie, and has lost the rest of the answer. It may lose this one, too.
  await server.start([joining], { cookie: first.cookie });
  expect(user_of(first.cookie)).toBe(user);

  // As after a change of the password.
  sessions.close_all(user);
  // Once all sessions of the user are closed, an old sign-up that is sent again must open no new
  // one. Otherwise whoever kept that call could come back in.
  const third = await server.start([joining]);
  expect([third.cookie, third.answers.kestro_session_uid]).toEqual([undefined, undefined]);
});

const account = { email: 'ann@example.com', password: 'correct horse' };
/**
 * The same account with another password, so this step fails even where Join has just made the
 * account.
 */
const guess: Step = ['Enter', { ...account, password: 'secret' }];

// In the second row the run fails as a whole, but Join has already signed somebody in, and the
// phone must hear of that.
test.each<[string, Step[], boolean]>([
  ['a wrong password', [guess], false],
  ['a sign-up before a step that fails', [['Join', account], guess], true],
])('the answer tells whether somebody has signed in: %s', async (_, steps, has_signed) => {
  const field_names = { email: {}, password: {} };
  const server = open_server_world({
    user_types,
    actions: {
      Join: { field_names, server_method: 'sign_up' },
      Enter: { field_names, server_method: 'log_in' },
    },
    workflows: noting(actions(...steps)),
  });
  const known = call('note');
  // The second round sends the same call, so the answer that was kept has to say the same as the
  // first.
  for (const _ of ['at first', 'when it is asked again']) {
    const { answers } = await server.start([known]);
    expect(answers.has_signed).toBe(has_signed);
  }
});

test('who asks again is answered at once, whatever his call has waited for', async () => {
  const server = open_server_world({
    user_types,
    workflows: noting(actions(note('text_text', 'new', 'made'))),
  });
  const known = call('note');
  const { answers } = await server.start([known]);
  // No call with this id ever comes, so waiting for it would not end.
  const wait_for = [{ server_call_id: 'missing', action_id: 'made' }];
  // The timer hands the word late to resolve. If the server did wait, the race would end with that
  // word and the comparison would fail, instead of the test hanging.
  const late = new Promise((resolve) => setTimeout(resolve, 10_000, 'late'));
  const again = server.start([known], { wait_for }).then((reply) => reply.answers);
  expect(await Promise.race([again, late])).toEqual(answers);
});

// The phone knows the seed of its call and can repeat every number drawn from it. That is wanted
// for what it shows itself, but a code sent by mail would then prove nothing.
test('nobody can work out a code that the server mails, and his phone goes on with the numbers of the run', async () => {
  const properties = { length: 6, letters: true };
  const code = value('Formulas', { formula_type: 'RandomString', ...properties });
  const server = open_server_world({
    user_types,
    workflows: noting(
      actions(
        note('text_text', code, 'first'),
        ['SendEmail', { to: 'ann@example.com', subject: code }],
        ['SendEmail', { to: 'bob@example.com', subject: code }],
        note('text_text', code, 'last'),
      ),
    ),
  });
  // Works out a code from the seed alone, beginning after so many numbers have been drawn.
  const of_seed = (drawn: number) =>
    random_string(properties, { random_generator: new Random(0.5, drawn) });
  await server.start([call('note')]);
  // The notes do follow the seed, the last one included, so the mails between them have not put
  // phone and server out of step. Sorted, because the order of the stored notes does not matter
  // here.
  expect(texts_of(server).sort()).toEqual([of_seed(0), of_seed(12)].sort());
  const codes = server.mails.map(({ subject }) => subject);
  expect(codes).toEqual([expect.stringMatching(/^[A-Z]{6}$/), expect.stringMatching(/^[A-Z]{6}$/)]);
  // Nor does whoever gets one of them know the other.
  expect(new Set([...codes, of_seed(6)]).size).toBe(3);
});

test('the random password of a new account is not one that the phone can work out', async () => {
  const properties = { length: 12, letters: true, numbers: true };
  const password = value('Formulas', { formula_type: 'RandomString', ...properties });
  const server = open_server_world({
    user_types,
    workflows: noting(
      actions(
        ['CreateUserAccount', { email: 'ann@example.com', password }],
        ['SignUp', { email: 'bob@example.com', password }],
      ),
    ),
  });
  // The spy lets the real function run and keeps its arguments. The first of them is the password
  // in plain text, which is how the test gets to see it.
  const keep = vi.spyOn(server.hosts.accounts, 'hash_password');
  const { outcomes } = await server.start([call('note')]);
  expect(outcomes).toMatchObject([{ outcome: 'success' }]);
  const passwords = keep.mock.calls.map(([password]) => password);
  expect(passwords).toEqual([expect.stringMatching(/^\w{12}$/), expect.stringMatching(/^\w{12}$/)]);
  // Tries the seeded password from the first number on, and the one that begins after twelve
  // draws, which is the length of one password.
  for (const drawn of [0, 12]) {
    const of_seed = random_string(properties, { random_generator: new Random(0.5, drawn) });
    expect(passwords).not.toContain(of_seed);
  }
});

test('what a user may not see is neither read nor lost when an action changes the thing', async () => {
  // Adds to a list that the privacy rule does not let the user see: it shows name_text alone.
  const tags = { key: 'tags_list_text', action: 'add', value: 'new' };
  const found = value('Search', { type_to_find: 'custom.list' }, 'first_element');
  const server = open_server_world({
    user_types: {
      list: {
        fields: {
          name_text: { display: 'name', value: 'text' },
          tags_list_text: { display: 'tags', value: 'list.text' },
        },
        privacy_role: {
          everyone: { permissions: { search_for: true, view_fields: { 0: 'name_text' } } },
        },
      },
    },
    workflows: noting(
      actions(
        ['ChangeThing', { to_change: found, changes: { 0: tags } }, 'changed'],
        [
          'ChangeThing',
          {
            to_change: found,
            changes: {
              0: { key: 'name_text', value: result('changed', 'tags_list_text', 'count') },
            },
          },
        ],
      ),
    ),
  });
  const type = 'custom.list';
  server.store.write([{ id: 'a', type, changes: { name_text: 'a', tags_list_text: ['old'] } }]);
  await server.start([call('note')]);
  // For the second step the hidden list counts as empty, so the name becomes 0. In the store, the
  // old tag has survived the change and the new one stands behind it.
  expect(server.store.thing('live', 'a')?.data).toMatchObject({
    name_text: '0',
    tags_list_text: ['old', 'new'],
  });
});

test('of the elements with one id the run reads that in the cell where it began', async () => {
  const draft = value('GetElement', { element_id: 'title' }, 'custom.draft_');
  // Builds the full path of an element as it lies in cell 3 of a repeating group. The app itself
  // knows the element by its short id alone.
  const shown = (id: string) =>
    `${HYDRATE_STRING}<ElementInstance>list_group_item_custom.note_3:${id}`;
  const server = open_server_world({
    user_types,
    elements: {
      save: { id: 'save', type: 'Group' },
      title: {
        id: 'title',
        type: 'Group',
        custom_states: { draft_: { display: 'draft', value: 'text' } },
      },
    },
    workflows: noting(actions(note('text_text', draft, 'made'))),
  });
  // The key under which the phone keeps this state. It holds the path with the cell, so a lookup
  // by the bare id title would find nothing.
  const key = Message({
    prev: shown('title'),
    message: 'custom.draft_',
    prior_ktype_id: 'element.title',
  });
  const element_state = { [shown('title')]: {}, [shown('save')]: {} };
  const client_state = { values: { [key]: 'typed' }, element_state, other_data: {} };
  // The run begins at save in cell 3. From there it must find the title of the same cell.
  await server.start([call('note', { element_id: 'save', client_state })]);
  expect(texts_of(server)).toEqual(['typed']);
});

test('a workflow that the view starts for one placement reads what lies in that placement', async () => {
  const draft = value('GetElement', { element_id: 'title' }, 'custom.draft_');
  const shown = (path: string) => `${HYDRATE_STRING}<ElementInstance>${path}`;
  // The reusable card is placed twice. Its workflow speaks of title without saying in which
  // placement, and only the step that triggers it names second.
  const server = open_server_world({
    user_types,
    elements: Object.fromEntries(
      ['first', 'second'].map((id) => [
        id,
        { id, type: 'CustomElement', properties: { custom_id: 'card' } },
      ]),
    ),
    element_definitions: {
      card: {
        id: 'card',
        name: 'card',
        type: 'CustomDefinition',
        elements: {
          title: {
            id: 'title',
            type: 'Group',
            custom_states: { draft_: { display: 'draft', value: 'text' } },
          },
        },
        workflows: with_ids({
          keep: workflow('CustomEvent', {}, actions(note('text_text', draft, 'made'))),
        }),
      },
    },
    workflows: noting(
      actions([
        'TriggerCustomEventFromReusable',
        { element_id: 'second', custom_event: 'keep' },
        'trigger',
      ]),
    ),
  });
  const typed = (path: string) =>
    Message({ prev: shown(path), message: 'custom.draft_', prior_ktype_id: 'element.title' });
  // Both placements hold a text, so reading the wrong one shows up as "not this" and does not pass
  // for an empty value.
  const client_state = {
    values: { [typed('first:title')]: 'not this', [typed('second:title')]: 'typed' },
    element_state: { [shown('first:title')]: {}, [shown('second:title')]: {} },
    other_data: {},
  };
  await server.start([call('note', { client_state })]);
  expect(texts_of(server)).toEqual(['typed']);
});

test('lists are changed, copied and deleted whole, also those that the phone leaves to the server', async () => {
  const all = value('Search', { type_to_find: 'custom.note' });
  const first = value('Search', { type_to_find: 'custom.note' }, 'first_element');
  // The injected value is the thing being changed, so each note gets a mark behind its own text:
  // 100 becomes 100!.
  const renamed = value('InjectedValue', {}, 'text_text', { name: 'append', args: '!' });
  // Opens a new world with 101 notes for each set of steps, so that no change, copy or deletion is
  // seen by the next.
  const run = async (steps: Record<string, unknown>) => {
    const server = open_server_world({ user_types, workflows: noting(steps) });
    const things = Array.from({ length: 101 }, (_, at) => ({
      id: `note${at}`,
      type: 'custom.note',
      changes: { text_text: `${at}` },
    }));
    server.store.write(things);
    const { outcomes } = await server.start([call('note')]);
    expect(outcomes).toMatchObject([{ outcome: 'success' }]);
    return server;
  };
  // Holds the type under the key of each of the three actions, so that all of them can spread the
  // same object.
  const of_notes = {
    type_to_change: 'custom.note',
    type_to_copy: 'custom.note',
    type_to_delete: 'custom.note',
  };

  const change = {
    ...of_notes,
    to_change: all,
    changes: { 0: { key: 'text_text', value: renamed } },
  };
  // The note with the text 100 is the last of the 101, so finding its mark shows that the change
  // went on past the first hundred.
  expect(texts_of(await run(actions(['ChangeListOfThings', change])))).toContain('100!');
  const copied = texts_of(await run(actions(['CopyListOfThings', { ...of_notes, to_copy: all }])));
  // The 101 notes and their 101 copies make 202, while the texts stay 101. That tells a full copy
  // from one that repeats some notes and misses others.
  expect([copied.length, new Set(copied).size]).toEqual([202, 101]);
  expect(
    texts_of(await run(actions(['DeleteListOfThings', { ...of_notes, to_delete: all }]))),
  ).toEqual([]);

  const slug = { to_change: first, slug: 'the-first' };
  // The slug is set twice on the same thing. The second time it is already taken, but by the thing
  // itself, and that must not fail.
  const { store } = await run(actions(['SetSlug', slug], ['SetSlug', slug]));
  expect(store.thing('live', 'note0')?.data?.Slug).toBe('the-first');
});

test('a step looks up the address, the town and the time zone of a place, as phones do', async () => {
  const place = value('Search', { type_to_find: 'custom.shop' }, 'first_element');
  // Reads the place of the shop and then sends it any further messages; without one it gives the
  // address as text.
  const read = (...messages: Array<string | Stored>) =>
    followed_by(place, 'at_geographic_address', ...messages);
  const town = { component_to_extract: 'city' };
  const told = text(
    ...[read(), '; ', read({ name: 'extract_from_address', properties: town })],
    ...['; ', read('timezone')],
  );
  const { start, store } = open_server_world({
    user_types: {
      ...user_types,
      shop: { fields: { at_geographic_address: { display: 'at', value: 'geographic_address' } } },
    },
    workflows: {
      tell: tapped(note('text_text', told, 'first')),
    },
  });
  // Only the coordinates are stored. The street, the town and the time zone all have to be looked
  // up from them.
  const at_geographic_address = { lat: 52.5163, lng: 13.3777 };
  store.write([{ id: '1', type: 'custom.shop', changes: { at_geographic_address } }]);
  const { outcomes } = await start([call('tell')]);
  expect(outcomes).toMatchObject([{ outcome: 'success' }]);
  expect(store.things('live', 'custom.note')[0]?.data?.text_text).toBe(
    '1 Pariser Platz, Berlin 10117, Germany; Berlin; Europe/Berlin',
  );
});

test('a server that never ends forgets what nobody can ask for any more', async () => {
  // Only the date is faked. Real timers keep running, so whatever the server waits for still
  // comes.
  vi.useFakeTimers({ toFake: ['Date'] });
  const server = open_server_world({
    user_types,
    workflows: noting(actions(note('text_text', 'once', 'made'))),
  });
  const answers = () => server.store.kept('call').under('').length;
  await server.start([call('note')]);
  // The clock moves on by 31 days, and the next call is the one at which the old answer goes.
  vi.setSystemTime(Date.now() + 31 * 24 * 60 * 60_000);
  await server.start([call('note')]);
  // Two calls were answered and one is kept: the newer.
  expect(answers()).toBe(1);
  // Gives the real clock back to the tests that follow.
  vi.useRealTimers();
});

test('a photo is mailed as everybody finds it, however its sender has reached the server', async () => {
  const custom_states = { photo_: { display: 'photo', value: 'text' } };
  const photo = value('GetElement', { element_id: 'form' }, 'custom.photo_');
  const server = open_server_world({
    elements: { form: { id: 'form', type: 'Group', custom_states } },
    workflows: noting(actions(['SendEmail', { to: 'ann@x.example', body: text(photo) }])),
  });
  const id = randomUUID();
  // Makes the id known as that of a kept file, so that the path below names a file of this app.
  server.store.kept('file').put(id, {});
  const path = `/storage/${id}/a.png`;
  const prev = `${HYDRATE_STRING}<ElementInstance>form`;
  const key = Message({ prev, message: 'custom.photo_', prior_ktype_id: 'element.form' });
  // The link carries the host and port by which the sender reached the server, which need not work
  // for whoever reads the mail.
  const values = { [key]: `http://10.0.0.5:8400${path}` };
  const client_state = { values, element_state: { [prev]: {} }, other_data: {} };
  await server.start([call('note', { client_state })]);
  // The path has stayed and the host was replaced by the server's own.
  expect(server.mails).toMatchObject([{ body: `http://localhost${path}` }]);
});
