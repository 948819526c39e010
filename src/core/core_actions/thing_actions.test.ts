/*
 * Runs data and scheduling actions as whole workflows against a database in memory. Each test
 * calls open, which builds the workflow 'go' from its steps and 'later' from a second list, then
 * fills the states and awaits run('go'). Results are read from the database, from page states or
 * from the recorded calls of db.create. Where ids matter, the seed that went to the server is
 * replayed, and the ids must match those that the client gave. The CSV tests call csv_of directly
 * and need no run.
 */
import { expect, test, vi } from 'vitest';
import { value } from '../../../example/app/stored_forms';
import type { MemoryDB } from '../../../test/memory_db';
import {
  actions,
  fields,
  open_workflows,
  set_state,
  state,
  workflow,
} from '../../../test/workflows';

// Vitest runs this before the imports are evaluated, so modules that look at these globals while
// they load already find them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import { register_catcher } from '@/core/core_events/uncaught_errors';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { get_uuid_seed } from '@/u/shared/ids';
import { csv_of } from './utilities/csv_export';

type Step = Parameters<typeof actions>[number];

const field = (type: string) => ({ display: type, value: type });
const user_types = {
  book: { display: 'Book', fields: { title: field('text'), pages: field('number') } },
  shop: { display: 'Shop', fields: { title: field('text') } },
  user: { display: 'User', fields: { due: field('number') } },
};

/**
 * Steps go into 'go', more into 'later', which runs when a step of 'go' names it as its
 * custom_event. The workflow caught is added only if given.
 */
function open(steps: Step[], more: Step[] = [], caught?: AuthorValue) {
  const opened = open_workflows(
    {
      go: workflow('CustomEvent', {}, actions(...steps)),
      later: workflow('CustomEvent', {}, actions(...more)),
      ...(caught && { caught }),
    },
    {
      app: { user_types },
      states: { count: 'number', books: 'list.custom.book', members: 'list.user' },
    },
  );
  // The cast reaches methods of the test database, such as add and hold.
  const db = or_throw().db_instance() as unknown as MemoryDB;
  // The Slug and the authentication of emma are there to be left out of copies, and the quotation
  // mark in the other title tests the escaping in CSV.
  db.add('custom.book', {
    emma: { title: 'Emma', pages: 474, Slug: 'emma', authentication: {} },
    walden: { title: 'Wal"den', pages: 352 },
  });
  db.add('user', { ann: { due: 0 }, ben: { due: 0 } });
  db.add('custom.shop', { shop: { title: 'Shop' } });
  // The list is declared as one of books whatever the ids are, so a test can slip a thing of
  // another type into it.
  const show = (...ids: string[]) => {
    const things = ids.map((id) => db.get(id));
    for (const thing of things) thing.raw();
    opened.page.state('custom.books_', db.static_list('custom.book', things));
  };
  return { ...opened, db, show };
}
/**
 * Stands for the thing that is being changed, with messages applied to it in order: 'pages' and
 * then 'plus' 1 make 475 of 474.
 */
const each = (...messages: object[]) => value('InjectedValue', {}, ...(messages as never[]));

test('each thing of a list is changed for itself, and none of another type', async () => {
  const { run, show, db } = open([
    [
      'ChangeListOfThings',
      {
        type_to_change: 'custom.book',
        to_change: state('books'),
        changes: { 0: { key: 'pages', value: each({ name: 'pages' }, { name: 'plus', args: 1 }) } },
      },
    ],
  ]);
  show('emma', 'walden', 'shop');
  await run('go');
  const pages = ['emma', 'walden'].map((id) => db.get(id).child('pages').get());
  expect(pages).toEqual([475, 353]);
  // The shop was in the list but is no custom.book, so it must come out untouched.
  expect(db.get('shop').raw()).toEqual({ _id: 'shop', title: 'Shop' });
});

test('users are things, too, where a list is changed', async () => {
  const due = { 0: { key: 'due', value: 25 } };
  const members = state('members');
  const { run, page, db } = open([
    ['ChangeListOfThings', { type_to_change: 'user', to_change: members, changes: due }],
  ]);
  const users = ['ann', 'ben'].map((id) => db.get(id));
  for (const user of users) user.raw();
  page.state('custom.members_', db.static_list('user', users));
  await run('go');
  expect(users.map((user) => user.child('due').get())).toEqual([25, 25]);
});

test('copies are new things, with the next ids of the run', async () => {
  const { run, show, db } = open([
    ['CopyListOfThings', { type_to_copy: 'custom.book', to_copy: state('books') }],
  ]);
  show('emma');
  const create = vi.spyOn(db, 'create');
  await run('go');
  // One call for one thing. The fields carry over title and pages, but neither Slug nor
  // authentication.
  expect(create.mock.calls).toEqual([
    ['custom.book', { _id: expect.anything(), title: 'Emma', pages: 474 }, expect.any(String)],
  ]);
  const [copy] = create.mock.results.map((made) => made.value);
  expect([copy._id() === 'emma', copy.child('_id').get()]).toEqual([false, copy._id()]);
  expect(copy.child('Slug').get()).toBeFalsy();
});

test('a thing that was deleted is not copied, and the ids stay those of the server', async () => {
  const { run, show, db, requests } = open([
    ['DeleteThing', { to_delete: state('books', { name: 'first_element' }) }],
    ['CopyListOfThings', { type_to_copy: 'custom.book', to_copy: state('books') }],
  ]);
  show('emma', 'walden');
  const create = vi.spyOn(db, 'create');
  await run('go');
  // The first id drawn from the seed must go to Wal"den. Had the deleted emma used one up, the
  // client's ids would run one behind the server's.
  const first_id = get_uuid_seed(requests[0]?.calls[0]?.uid_generator as never).UUID();
  expect(create.mock.calls.map(([, fields, id]) => [fields?.title, id])).toEqual([
    ['Wal"den', first_id],
  ]);
});

test('a new thing gets the id of the server also behind a list that only the server copies', async () => {
  const { run, show, db, requests } = open([
    ['CopyListOfThings', { type_to_copy: 'custom.book', to_copy: state('books') }],
    ['NewThing', { thing_type: 'custom.book', initial_values: {} }],
  ]);
  // With 101 things the client creates no copies itself, so the one create call below belongs to
  // NewThing.
  const many = Array.from({ length: 101 }, (_, at) => `book${at}`);
  db.add('custom.book', Object.fromEntries(many.map((title) => [title, { title }])));
  show(...many);
  const create = vi.spyOn(db, 'create');
  await run('go');
  const server = get_uuid_seed(requests[0]?.calls[0]?.uid_generator as never);
  // Draws the 101 ids that the server spends on its copies. The new thing must have the 102nd.
  for (const _copy of many) server.UUID();
  expect(create.mock.calls.map(([, , id]) => id)).toEqual([server.UUID()]);
});

test('a list of things is deleted', async () => {
  const { run, show, db } = open([
    ['DeleteListOfThings', { type_to_delete: 'custom.book', to_delete: state('books') }],
  ]);
  show('emma', 'walden');
  await run('go');
  expect(['emma', 'walden'].map((id) => db.get(id).exists())).toEqual([false, false]);
});

const table = { separator: 'comma', show_labels: true, use_quotes: true };

// Labels and quotes are switched separately from the separator. With quotes a mark inside a value
// is doubled, and without them it stays single. Columns come as pages, then title.
test.each<[string, AuthorValue, string]>([
  ['with labels', table, '"pages","title"\n"474","Emma"\n"352","Wal""den"\n'],
  [
    'plain',
    { separator: 'tab', show_labels: false, use_quotes: false },
    '474\tEmma\n352\tWal"den\n',
  ],
])('things become a table %s', async (_, options, expected) => {
  const { show, page } = open([]);
  show('emma', 'walden');
  const hidden = ['Created Date', 'Modified Date', '_id', 'Slug', 'Created By'];
  const csv = await csv_of({
    data_type: 'custom.book',
    data_source: page.state('custom.books_'),
    hide_some_fields: JSON.stringify(hidden),
    ...options,
  });
  expect(csv).toBe(expected);
});

test('all rows of a table have a column for the address of the creator', async () => {
  const { db, show, page } = open([]);
  db.add('user', { ann: { authentication: { email: { email: 'ann@books.example' } } } });
  // This thing names a creator and emma names none, so the rows differ in what they can fill in.
  db.add('custom.book', {
    poems: { title: 'Poems', 'Created By': '1348695171700984260__LOOKUP__ann' },
  });
  show('emma', 'poems');
  const hide_some_fields = JSON.stringify([
    ...['title', 'pages', 'Created Date', 'Modified Date', '_id', 'Slug'],
  ]);
  const csv = await csv_of({
    data_type: 'custom.book',
    data_source: page.state('custom.books_'),
    hide_some_fields,
    ...table,
  });
  const rows = csv.trim().split('\n');
  // The heading and both things make three rows. Two columns are left after hiding, and the row
  // without a creator must keep both, or its cells would shift.
  expect(rows.map((row) => row.split('","').length)).toEqual([2, 2, 2]);
  expect(rows[2]).toContain('ann@books.example');
});

/**
 * Adds 1 to the state, so count tells how often a workflow has run; it starts out empty.
 */
const count_up = set_state('count', state('count', { name: 'plus', args: 1 }));

test('a scheduled workflow runs later, unless its view has closed', async () => {
  const { run, read, page } = open(
    [['ScheduleCustom', { custom_event: 'later', delay: 0.05 }]],
    [count_up],
  );
  await run('go');
  expect(read('count')).toBeFalsy();
  await expect.poll(() => read('count')).toBe(1);
  await run('go');
  // Closes the view while the second run of 'later' is still due.
  page.destroy();
  // Has to outlast the step's delay, or the check would pass before a late run could have counted.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(read('count')).toBe(1);
});

test('what the server fails to do of a scheduled workflow is told to the error workflows', async () => {
  const { run, read, answer, page, event } = open(
    [['ScheduleCustom', { custom_event: 'later', delay: 0 }]],
    [['NewThing', { thing_type: 'custom.book', initial_values: {} }]],
    workflow('OnPageError', { caught_error_origins: 'all_wf_errors' }, actions(count_up)),
  );
  // Makes the page's error workflow a catcher until stop_catching is called. It must be in place
  // before the run, since the error comes from 'later', after 'go' has started it.
  const stop_catching = register_catcher(event('caught'), page);
  const error = { error_class: 'UserError', message: 'BAD_LUCK' };
  answer(() => ({ outcome: 'error', error }));
  await run('go');
  await expect.poll(() => read('count')).toBe(1);
  stop_catching();
});

// The second step writes 474, the number emma already has. The change to 475 then lets 'later'
// run, and the one to 476 must not start it again.
test('a workflow waits for the next change of a field, and runs once', async () => {
  const { run, read, db, show } = open(
    [
      [
        'TriggerCustomOnChange',
        {
          custom_event: 'later',
          workflow_thing: state('books', { name: 'first_element' }),
          field: 'pages',
        },
      ],
      // At once, in the same run.
      [
        'ChangeThing',
        {
          to_change: state('books', { name: 'first_element' }),
          changes: { 0: { key: 'pages', value: 474 } },
        },
      ],
    ],
    [count_up],
  );
  show('emma');
  await run('go');
  const emma = db.get('emma');
  emma.child('pages').set(475);
  await expect.poll(() => read('count')).toBe(1);
  emma.child('pages').set(476);
  // Gives a second run time to show up in the count before it is ruled out.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(read('count')).toBe(1);
});

test('a thing that comes when the server has changed it stays as it is there', async () => {
  const { run, page, answer, db } = open([
    [
      'ChangeThing',
      { to_change: state('books', 'first_element'), changes: fields({ title: 'Mine' }) },
    ],
  ]);
  // Held back before the list is made, so emma arrives only after release.
  db.hold();
  page.state('custom.books_', db.static_list('custom.book', [db.get('emma')]));
  // The server's copy moves on from 'Mine' to 'By Jane' before the answer is given. The release
  // waits for a later task, so the success is returned first and the thing comes after it.
  answer(() => {
    db.add('custom.book', { emma: { title: 'Mine' } });
    db.add('custom.book', { emma: { title: 'By Jane' } });
    setTimeout(() => db.release());
    return { outcome: 'success' };
  });
  await run('go');
  // The client's own 'Mine' must not be laid over the newer title.
  expect(db.get('emma').child('title').get()).toBe('By Jane');
});
