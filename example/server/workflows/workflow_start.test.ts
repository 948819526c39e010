/*
 * Drives app workflows through the phone's own engine against a server that runs in this process,
 * and compares what the phone shows with what the server has kept. `open` builds a phone and hands
 * its definition to the server through `serve`; `watch` collects each start request with its reply
 * in `sent`, from where tests read outcomes or send a request again, altered or not, through
 * `post`. Server and store are shared by the tests, so books made in one are still there in the
 * next: counts and sums are compared with an earlier reading or narrowed to a title of their own.
 * Many checks poll, since the phone can be done before the server is.
 */
import '@/mobile/prelude';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import client_config from '@/client_config';
import { HYDRATE_STRING } from '@/constants/hydration';
import { current_user, instance } from '@/db/client_db';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowStartReply, WorkflowStartRequest } from '@/lang/contracts/workflow_start';
import { Message } from '@/lang/evaluation/state_keys';
import { LocationService } from '@/mobile/services/LocationService';
import { get_rv } from '@/runtime_versions';
import {
  actions,
  new_thing,
  open_workflows,
  result,
  type Step,
  set_state,
  state,
  tapped,
  workflow,
} from '../../../test/workflows.ts';
import { NodeXMLHttpRequest } from '../../../test/xml_http_request.ts';
import { database_cipher } from '../../app/cipher.ts';
import type { Definition } from '../../app/ship.ts';
import { type Stored, value } from '../../app/stored_forms.ts';
import { startServer } from '../server.ts';

// Node has no XMLHttpRequest of its own, so code that looks for the browser's finds this one. It
// has to stand before the first phone opens.
vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
client_config.database_cipher = database_cipher;

/**
 * Each run of the tests gets a folder of its own, so no earlier run leaves books in it. The store
 * is a file and not in memory because one test closes the server and starts another on the same
 * data.
 */
const folder = mkdtempSync(join(tmpdir(), 'server-'));
const store = join(folder, 'things.sqlite');
/** What the phone has sent, each with its reply. */
let sent: Array<{ request: WorkflowStartRequest; reply: WorkflowStartReply }> = [];
/**
 * A body can be read only once: the clone is read here and the response itself stays unread for
 * the phone. It is taken before the first await, while nobody can have begun to read.
 */
const watch = async (request: Request, response: Response) => {
  if (!request.url.endsWith('/workflow/start')) return;
  const reply = response.clone();
  // An entry appears only when both bodies have been read, which is why several tests poll `sent`.
  // The array is looked up before the awaits: a request still being read when a test puts a new
  // array in place ends up in the old one, and doesn't disturb the new count.
  sent.push({ request: await request.json(), reply: await reply.json() });
};
/**
 * Not a constant, as the restart test puts another server here. Helpers read the variable when
 * they are called, and so reach the one that is running.
 */
let server = await startServer({ store, watch });
// The server is closed first, as it has the store open in the folder that is then removed.
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true });
});
beforeEach(() => {
  sent = [];
});

const field = (display: string, type: string, more: Stored = {}) => ({
  display,
  value: type,
  ...more,
});
/**
 * `pages_number` has a default of 100, which the first test expects on the server though no step
 * of its workflow names the field.
 */
const user_types = {
  user: {
    fields: { name_text: field('name', 'text'), is_editor_boolean: field('editor', 'boolean') },
  },
  book: {
    fields: {
      title_text: field('title', 'text'),
      pages_number: field('pages', 'number', { default_val: 100 }),
      tags_list_text: field('tags', 'list.text'),
    },
  },
};

/**
 * The last definition handed over by a phone that was opened. A restarted server is given it
 * again, and the test of versions takes the newer one from here before it opens the older.
 */
let served: Definition | undefined;
function serve(definition: Definition): void {
  served = definition;
  server.serve(definition);
}

/** A phone that runs these workflows, and the server of its app. */
const open = (workflows: Record<string, AuthorValue>, states?: Record<string, string>) =>
  open_workflows(workflows, {
    states,
    app: { user_types },
    serve,
    lib: {
      appname: () => 'test-app',
      app_version: () => 'live',
      db_instance: instance,
      rv: () => get_rv(30) as never,
      current_user,
      location: new LocationService(server.url),
    },
  });

const success = { outcome: 'success' };
const new_book = (values: Stored, id?: string) => new_thing('book', values, id);

const books: Stored = { type_to_find: 'custom.book' };
/** Asks the server, whatever the phone has changed. */
const stored = (id: string): Promise<AuthorValue> =>
  new Promise((resolve) => {
    // The callback's first argument is dropped, and without a reply this resolves to undefined. A
    // polled check then just fails for that round and asks again, until the thing has been
    // written.
    instance().elasticsearch('get', { id }, (_, reply) => resolve(reply?._source));
  });
/**
 * Goes past the phone's engine, so a test can send what no phone would. The HTTP status isn't
 * looked at: a refusal comes back as its parsed body, like any other reply.
 */
const post = async (request: object): Promise<WorkflowStartReply> => {
  const body = JSON.stringify(request);
  return (await fetch(`${server.url}/workflow/start`, { method: 'POST', body })).json();
};
/**
 * A reply has the outcomes of its calls under their ids. Only the first call of the request is
 * looked up, so this fits requests that carry one call.
 */
const outcome = ({ reply, request }: (typeof sent)[number]): AuthorValue =>
  reply[request.calls[0]?.server_call_id ?? ''];

test('a thing is made on the phone and on the server, under one id and from the same values', async () => {
  const steps = actions(
    set_state('title', 'Emma'),
    new_book({ title_text: state('title') }, 'made'),
    set_state('made', result('made')),
  );
  const phone = open(
    { add: workflow('ButtonClicked', {}, steps) },
    { title: 'text', made: 'custom.book' },
  );
  await phone.run('add');
  // The id is the one the phone has given. That the server knows a book under it shows that both
  // have made the same id, each for itself.
  const id = phone.read('made')._id();
  expect(phone.read('made').child('title_text').get()).toBe('Emma');
  await expect
    .poll(() => stored(id))
    .toMatchObject({
      title_text: 'Emma',
      pages_number: 100,
    });
});

// The code is drawn three times: for a book, for the subject of the mail and for the second book.
// The second book is the one compared: had the phone not counted the draw for the mail, its third
// code would be the server's second.
test('phone and server draw the same code, also behind one that the server alone has drawn for a mail', async () => {
  const code = value('Formulas', { formula_type: 'RandomString', length: 6, letters: true });
  const steps = actions(
    new_book({ title_text: code }),
    ['SendEmail', { to: 'ann@example.com', subject: code }],
    new_book({ title_text: code }, 'made'),
    set_state('made', result('made')),
  );
  const phone = open({ add: workflow('ButtonClicked', {}, steps) }, { made: 'custom.book' });
  await phone.run('add');
  const made = phone.read('made');
  const title_text = made.child('title_text').get();
  expect(title_text).toMatch(/^[A-Z]{6}$/);
  await expect.poll(() => stored(made._id())).toMatchObject({ title_text });
});

test('what the phone can not work out alone it learns from the server, also from custom workflows', async () => {
  // Written straight into the server's data, so the phone has never seen the jacket and can't tell
  // what the search finds.
  server.write([{ id: 'jacket', type: 'custom.book', changes: { title_text: 'White Jacket' } }]);
  // The search runs anew wherever it is used, and finds the jacket only until its title changes.
  // The custom workflow therefore has to add its tag before the outer step renames the book.
  const found = value(
    'Search',
    {
      ...books,
      constraints: { 0: { key: 'title_text', constraint_type: 'equals', value: 'White Jacket' } },
    },
    'first_element',
  );
  // "A Voyage" goes in as `to`, is added to the tags, comes back as `given` and becomes the title.
  // The DeleteThing behind TerminateWorkflow must not run: the jacket is still there at the end.
  const parameter = (param_id: string) => value('CurrentWorkflowItem', { param_id });
  const phone = open(
    {
      read: tapped(
        [
          'TriggerCustomEvent',
          {
            custom_event: 'rename',
            arguments: { 0: { param_id: 'to', arg_value: 'A Voyage' } },
          },
          'trigger',
        ],
        [
          'ChangeThing',
          {
            to_change: found,
            changes: {
              0: {
                key: 'title_text',
                value: result('trigger', 'given'),
              },
            },
          },
          'changed',
        ],
        set_state('title', result('changed', 'title_text')),
      ),
      rename: workflow(
        'CustomEvent',
        {
          parameters: { 0: { param_id: 'to', param_name: 'To', ktype_id: 'text' } },
          return_types: { 0: { return_id: 'given', display: 'given', ktype_id: 'text' } },
        },
        actions(
          [
            'ChangeThing',
            {
              to_change: found,
              changes: { 0: { key: 'tags_list_text', action: 'add', value: parameter('to') } },
            },
          ],
          [
            'TerminateWorkflow',
            { return_values: { 0: { return_id: 'given', return_value: parameter('to') } } },
          ],
          ['DeleteThing', { to_delete: found }],
        ),
      ),
    },
    { title: 'text' },
  );
  await phone.run('read');
  // Matching an array also checks its length: the custom workflow and the steps around it have
  // gone to the server in a single request.
  expect(sent.map(outcome)).toMatchObject([{ outcome: 'success' }]);
  expect(await stored('jacket')).toMatchObject({
    title_text: 'A Voyage',
    tags_list_text: ['A Voyage'],
  });
  await expect.poll(() => phone.read('title')).toBe('A Voyage');
});

test('of two phones that claim one job the second hears that it came too late', async () => {
  server.write([{ id: 'job', type: 'custom.book', changes: { title_text: 'free' } }]);
  const constraints = { 0: { key: 'title_text', constraint_type: 'equals', value: 'free' } };
  const job = value('Search', { ...books, constraints }, 'first_element');
  // Both sides judge this condition, each by its own data. The phone still holds "free" and goes
  // ahead, while the server finds "taken" and skips the change.
  const is_free = state('job', 'title_text', { name: 'equals', args: 'free' });
  const claim = {
    to_change: state('job'),
    condition: is_free,
    changes: { 0: { key: 'title_text', value: 'mine' } },
  };
  // `before` is read right behind the claim, from the phone's own guess. Creating the account
  // needs the server, so `after` is read when its answer is there, and the guess has been taken
  // back.
  const phone = open(
    {
      look: tapped(set_state('job', job)),
      pay: tapped(
        ['ChangeThing', claim, 'claim'],
        set_state('before', result('claim')),
        ['CreateUserAccount', { email: 'late@example.com', password: 'correct horse' }],
        set_state('after', result('claim')),
      ),
    },
    { job: 'custom.book', before: 'custom.book', after: 'custom.book' },
  );
  const title = () => phone.read('job').child('title_text').get();
  await phone.run('look');
  await expect.poll(title).toBe('free');
  // Stands for the other phone: the title changes after this one has loaded the job and before it
  // claims it.
  server.write([{ id: 'job', type: 'custom.book', changes: { title_text: 'taken' } }]);
  await phone.run('pay');
  expect(phone.read('before')._id()).toBe('job');
  expect(phone.read('after')).toBe(null);
  await expect.poll(title).toBe('taken');
});

/**
 * Spreading the array into an object gives the constraints the keys 0, 1 and so on, as stored
 * definitions have them. Without arguments there are no constraints, and every book counts.
 */
const count_of = (...constraints: Stored[]) =>
  value('Search', { ...books, constraints: { ...constraints } }, 'count');

test('a number that is read behind a new thing counts it, however slow the server is', async () => {
  const title = result('made', 'title_text');
  const has_title = { key: 'title_text', constraint_type: 'equals', value: title };
  const steps = actions(
    new_book({ title_text: 'Slow' }, 'made'),
    set_state('count', count_of(has_title)),
  );
  const phone = open({ add: workflow('ButtonClicked', {}, steps) });
  // The start request is held up, so a count that came from the server too early would lack the
  // new book. No other test uses the title "Slow", hence exactly 1.
  server.misbehave({ path: '/workflow/start', delay: 500 });
  await phone.run('add');
  expect(phone.read('count')).toBe(1);
});

test('what the server alone has made counts in the next step', async () => {
  // The title comes from a search, which leaves the making of the book to the server. The phone
  // has read the count once before and must not go on using that number.
  const title = value('Search', books, 'first_element', 'title_text');
  const count = set_state('count', count_of());
  const phone = open({
    read: tapped(count),
    make: tapped(new_book({ title_text: title }), count),
  });
  await phone.run('read');
  const before = phone.read('count');
  await phone.run('make');
  expect(phone.read('count')).toBe(before + 1);
});

test('what the server alone has changed counts in the sum that the next step reads', async () => {
  // The same first book gets 10 pages and later 1010, so the sum has to grow by exactly 1000,
  // whatever the other books hold. This rests on the search finding the same book both times.
  const sum = set_state('count', value('Search', books, 'pages_number', 'sum'));
  const to_change = value('Search', books, 'first_element');
  const change = (pages: unknown): Step => [
    'ChangeThing',
    { to_change, changes: { 0: { key: 'pages_number', value: pages } } },
  ];
  const phone = open({
    read: tapped(change(10), sum),
    change: tapped(change(1010), sum),
  });
  server.write([{ id: 'never seen', type: 'custom.book', changes: { pages_number: 1 } }]);
  await phone.run('read');
  const before = phone.read('count');
  // The phone has nothing but the sum.
  instance()._locals.clear();
  await phone.run('change');
  expect(phone.read('count')).toBe(before + 1000);
});

// The phone keeps a copy titled "Atlas" while the server renames the book. The first change needs
// nothing from the server, the second needs a count, and the title read behind it has to be the
// new one.
test('behind a step of the server, a run reads what that has left, no longer what was seen', async () => {
  const write = (title_text: string) =>
    server.write([{ id: 'atlas', type: 'custom.book', changes: { title_text } }]);
  write('Atlas');
  const constraints = { 0: { key: 'title_text', constraint_type: 'equals', value: 'Atlas' } };
  const change = (pages: unknown): Step => [
    'ChangeThing',
    { to_change: state('atlas'), changes: { 0: { key: 'pages_number', value: pages } } },
  ];
  const phone = open(
    {
      look: tapped(
        set_state('atlas', value('Search', { ...books, constraints }, 'first_element')),
        set_state('title', state('atlas', 'title_text')),
      ),
      change: tapped(
        change(5),
        change(count_of()),
        set_state('title', state('atlas', 'title_text')),
      ),
    },
    { atlas: 'custom.book', title: 'text' },
  );
  await phone.run('look');
  expect(phone.read('title')).toBe('Atlas');
  write('Atlas, second edition');
  // Fetching things anew is made slow, so a run that didn't wait for it would still read the old
  // title. The check behind the run doesn't poll for that reason.
  server.misbehave({ path: '/elasticsearch/mget', delay: 300, times: 2 });
  await phone.run('change');
  expect(phone.read('title')).toBe('Atlas, second edition');
});

test('who taps on sees what the server has answered, though it has always newer data on their way', async () => {
  const drinks = ['beer', 'wine'];
  server.write(drinks.map((id) => ({ id, type: 'custom.book', changes: { title_text: id } })));
  const drink = (title_text: string) => {
    const constraints = { 0: { key: 'title_text', constraint_type: 'equals', value: title_text } };
    return value('Search', { ...books, constraints }, 'first_element');
  };
  const sell = (title: string): Step => [
    'ChangeThing',
    { to_change: drink(title), changes: { 0: { key: 'pages_number', value: count_of() } } },
  ];
  const phone = open(
    {
      look: tapped(...drinks.map((title) => set_state(title, drink(title)))),
      beer: tapped(sell('beer')),
      wine: tapped(sell('wine')),
      buy: tapped(sell('beer'), set_state('ticket', 'Yours')),
    },
    { beer: 'custom.book', wine: 'custom.book', ticket: 'text' },
  );
  await phone.run('look');
  // Taps come every 50 milliseconds and each fetch is held up for longer, so a newer one is on its
  // way whenever an answer arrives. A phone that waited for the last of them would show nothing
  // until the tapping ended.
  server.misbehave({ path: '/elasticsearch/mget', delay: 300, times: 10 });
  const sales: unknown[] = [];
  const tap = async () => {
    // The run isn't awaited, as the next tap has to come while it is under way. Even numbers sell
    // beer and odd ones wine, so neighbouring runs change different things.
    sales.push(phone.run(drinks[sales.length % 2] as string));
    await new Promise((resolve) => setTimeout(resolve, 50));
  };
  while (sales.length < 10) await tap();
  sales.push(phone.run('buy'));
  // After ten taps and the purchase, tapping goes on until the ticket shows, or until 50 runs have
  // been started. The limit lets the test fail instead of looping for good.
  while (sales.length < 50 && !phone.read('ticket')) await tap();
  expect(phone.read('ticket')).toBe('Yours');
  // Waits for the runs still under way, so that none reaches into the next test and a failed one
  // is noticed.
  await Promise.all(sales);
});

test('a request that comes again gets the first answer, also after a restart, and runs nothing', async () => {
  const phone = open({
    add: tapped(new_book({ title_text: 'Odes' })),
  });
  await phone.run('add');
  await expect.poll(() => sent).toHaveLength(1);
  const [{ request, reply }] = sent as [(typeof sent)[number]];
  const [call] = request.calls;
  // By the clock of this phone it is the year 2001.
  const ids = {
    server_call_id: '1000000000000x1',
    uid_generator: { timestamp: 1000000000000, seed: 7 },
  };
  // Another call id makes it a new call to the server, and another generator gives its book
  // another id. With the first generator it would meet the book that is already there.
  const from_2001 = { ...request, calls: [{ ...call, ...ids }] };
  const reply_to_2001 = await post(from_2001);
  const port = Number(new URL(server.url).port);
  await server.close();
  // The same port keeps the address that was given out before, and the same store file holds the
  // kept replies.
  server = await startServer({ port, store, watch });
  serve(served as Definition);
  // The whole reply has to be equal, with the updates it lists. Had the call run a second time,
  // its book would have met the one with the same id and the outcome would be an error.
  expect(await post(request)).toEqual(reply);
  expect(await post(from_2001)).toEqual(reply_to_2001);

  // The seed of another call would name the same thing: it is not written over.
  const forged = await post({ ...request, calls: [{ ...call, server_call_id: 'forged' }] });
  expect(forged.forged).toMatchObject({
    outcome: 'error',
    error: { message: 'There is a thing of that id' },
  });
});

test("a phone that runs an older version gets the server's share of that one", async () => {
  const add = (title: string) => {
    const steps = actions(new_book({ title_text: title }, 'made'));
    return { add: workflow('ButtonClicked', {}, steps) };
  };
  open(add('New'));
  const newer = served as Definition;
  const phone = open(add('Old'));
  // Opening the second phone has made "Old" the served version. Serving "New" again leaves the
  // phone one version behind, and the server has to go by the `app_last_change` of the request.
  server.serve(newer);
  await phone.run('add');
  await expect.poll(() => sent).toHaveLength(1);
  const { request, reply } = sent[0] as (typeof sent)[number];
  // The workflow writes a single book, so the first key among the updates is its id.
  expect(await stored(Object.keys(reply.object_updates ?? {})[0] ?? '')).toMatchObject({
    title_text: 'Old',
  });
  expect(await post({ ...request, app_last_change: 'long gone' })).toMatchObject({
    message: 'BAD_REVISION',
  });
});

// A plain run of `add` yields a well-formed request. It is then turned to `publish`, whose
// condition holds only for an editor, with values that say the condition is met.
test('what a phone claims to know of users and data does not count', async () => {
  const is_editor = value('CurrentUser', {}, 'is_editor_boolean');
  const steps = actions(new_book({ title_text: 'Forbidden' }));
  const phone = open({
    add: workflow('ButtonClicked', {}, steps),
    publish: workflow('ButtonClicked', { condition: is_editor }, steps),
  });
  await phone.run('add');
  await expect.poll(() => sent).toHaveLength(1);
  const { request } = sent[0] as (typeof sent)[number];
  // Two claims are made at once: that somebody else is signed in, and that the visitor without an
  // account is an editor. Either would open the condition if the server went by it.
  const user = `${HYDRATE_STRING}no_user`;
  const values = {
    CurrentUser: `${HYDRATE_STRING}1700000000010x000000000000000001`,
    [Message({ prev: user, message: 'is_editor_boolean', prior_ktype_id: 'user' })]: true,
  };
  // A fresh `server_call_id` is needed, or the kept answer to `add` would come back and the
  // condition would never be looked at.
  const claim = {
    ...request.calls[0],
    item_id: 'publish',
    server_call_id: 'claim',
    client_state: { ...request.calls[0]?.client_state, values },
  };
  const reply = await post({ ...request, calls: [claim] });
  // The complete reply is compared: the condition has failed by the server's own data, nothing was
  // written and nobody has signed in.
  expect(reply).toEqual({
    object_updates: {},
    claim: { outcome: 'event_failed' },
    has_signed: false,
  });
});

test('who signs up on a phone is its user from then on, and signs in on another', async () => {
  const account = { email: 'Dora@example.com', password: 'correct horse' };
  const name = { 0: { key: 'name_text', value: 'Dora' } };
  const who = value('CurrentUser', {}, 'name_text');
  const phone = open(
    {
      join: tapped(
        ['SignUp', { ...account, changes: name }],
        new_book({ title_text: who }),
        set_state('name', who),
      ),
      leave: tapped(['LogOut'], set_state('name', who)),
      enter: tapped(['LogIn', { ...account, email: 'dora@example.com' }], set_state('name', who)),
      guess: tapped(['LogIn', { ...account, password: 'guess' }]),
    },
    { name: 'text' },
  );
  await phone.run('join');
  await expect.poll(() => phone.read('name')).toBe('Dora');
  // Updates are listed in the order in which things were first written: the new user, then the
  // book. The last key is therefore the book.
  const [made = ''] = Object.keys(sent[0]?.reply.object_updates ?? {}).slice(-1);
  expect(await stored(made)).toMatchObject({
    title_text: 'Dora',
    'Created By': HYDRATE_STRING + current_user()._id(),
  });
  await phone.run('leave');
  await expect.poll(() => phone.read('name')).toBe('');
  expect(current_user()._id()).toBe('no_user');
  await expect(phone.run('guess')).rejects.toThrow('INVALID_LOGIN_CREDENTIALS');
  // The account was made with a capital letter in its address and is entered here without: sign-in
  // doesn't mind the case.
  await phone.run('enter');
  await expect.poll(() => phone.read('name')).toBe('Dora');
});

test('who saves when his session has ended is told to sign in, and nobody has made what he saved', async () => {
  const account = { email: 'eve@example.com', password: 'correct horse' };
  const phone = open({
    join: tapped(['SignUp', account]),
    enter: tapped(['LogIn', account]),
    leave: tapped(['LogOut']),
    add: tapped(new_book({ title_text: 'Nobody knows' })),
  });
  await phone.run('join');
  const eve = current_user()._id();
  // The engine is called directly, since `tell_failure` hands over the message that the user would
  // see. The promise settles only if the run does fail.
  const told = new Promise<AuthorValue>((tell_failure) => {
    // With their user, all his sessions end.
    server.write([{ id: eve, type: 'user', changes: null }]);
    phone.engine.run_workflows({ element: phone.page, tell_failure }, [phone.event('add')]);
  });
  expect((await told).args.display).toBe('You are signed out. Please sign in, then try again.');
  expect(current_user()._id()).toBe('no_user');
  // The book has not been written in the name of a visitor either.
  expect(sent.at(-1)?.reply.object_updates).toEqual({});

  // What he does behind his own "Sign out" counts.
  await phone.run('join');
  sent = [];
  // Both are started without waiting in between, so the book is saved while the sign-out is under
  // way. It has to succeed as a visitor's, because here the user has ended the session himself.
  await Promise.all([phone.run('leave'), phone.run('add')]);
  await expect.poll(() => sent.map(outcome)).toMatchObject([success, success]);
  expect(current_user()._id()).toBe('no_user');

  // Nor is he told to sign in while he does.
  await phone.run('enter');
  // The session ends behind the phone's back once more, but the next step is a sign-up. That has
  // to go through, where saving a book was turned away.
  server.write([{ id: current_user()._id(), type: 'user', changes: null }]);
  await phone.run('join');
  expect(sent.map(outcome).at(-1)).toMatchObject(success);
});
