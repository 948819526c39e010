/*
 * Runs the client database against the example server and checks that lists, counts, sums and
 * groups keep up with changes from either side. Most tests write to the server, read through an
 * autorun that records what a view would show, and poll until the newest record is right. The
 * server notes the commands it receives in shared variables, by which tests tell an answer worked
 * out on the phone from one that was asked for. The server and its data last for the whole run, so
 * what one test writes is still there for those after it.
 */
import '@/mobile/prelude';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { updateSessionUID } from '@/client/session_uid';
import client_config from '@/client_config';
import { evaluate } from '@/lang/evaluation/evaluator';
import { shrink_object } from '@/lang/json/shrinks';
import { LocationService } from '@/mobile/services/LocationService';
import { base } from '@/runtime_versions/base';
import { type Autorun, autorun } from '@/u/shared/async/autorun';
import { NotReadyError } from '@/u/shared/errors';
import { database_cipher } from '../../example/app/cipher.ts';
import { type Stored, value } from '../../example/app/stored_forms.ts';
import { startServer } from '../../example/server/server.ts';
import { open_world } from '../../test/world';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import { current_user, instance, recheck_uid } from './client_db';

// Node has no XMLHttpRequest of its own, and the client's requests need one.
vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
client_config.database_cipher = database_cipher;

/** Each test has a type of its own: what one list has loaded serves others of its type. */
const [BOOK, NOVEL, POEM, SAGA] = ['custom.book', 'custom.novel', 'custom.poem', 'custom.saga'];
const [ESSAY, ODE] = ['custom.essay', 'custom.ode'];
const [EPIC, PLAY] = ['custom.epic', 'custom.play'];
/** What the phone asked for. It subscribes to searches when it finds the time. */
let sent: string[] = [];
/**
 * Nothing sets this back between tests, so only the first test can see it turn true.
 */
let is_watching = false;
const server = await startServer({
  watch({ url }) {
    // Keeps what follows the last slash: /elasticsearch/search is noted as search. Subscriptions
    // only set the flag, since their timing would make the list of commands unpredictable.
    const command = url.replace(/.*\//, '');
    if (command === 'bulk_watch') is_watching = true;
    else sent.push(command);
  },
});
const location = new LocationService(server.url);

beforeAll(() => {
  const fields = {
    title_text: { display: 'title', value: 'text' },
    pages_number: { display: 'pages', value: 'number' },
  };
  // The server and the client get the same definitions, so both know the fields by the same names.
  const user_types = Object.fromEntries(
    ['book', 'novel', 'poem', 'saga', 'essay', 'ode', 'epic', 'play'].map((name) => [
      name,
      { fields },
    ]),
  );
  server.serve({ _id: 'example', app_version: 'live', user_types });
  open_world({
    app: { user_types },
    lib: {
      appname: () => 'example',
      app_version: () => 'test',
      db_instance: instance,
      current_user,
      location,
      rv: () => base,
    },
  });
});
beforeEach(() => {
  sent = [];
});
/** A list that somebody still reads is searched again long after its last change. */
let readers: Autorun[] = [];
afterEach(() => {
  for (const reader of readers) reader.destroy();
  readers = [];
});
afterAll(() => server.close());

/**
 * The id serves as the title too, so a list of titles tells which things are in it.
 */
const book = (id: string, pages_number: number, type = BOOK) => ({
  id,
  type,
  changes: { title_text: id, pages_number },
});

/** What a view would show, whenever it changes. */
function shown<T>(read: () => T): T[] {
  const values: T[] = [];
  // A read that throws because data is still loading adds nothing, as push runs only after read
  // has returned. The array fills up after it has been handed out, so tests poll its last entry.
  readers.push(autorun(() => values.push(read())));
  return values;
}

/** News come as soon as a list follows them. */
const subscribed = () => new Promise((resolve) => setTimeout(resolve, 500));

test('a search is watched from when it is asked for: its reader may wait for others first', async () => {
  const sagas = instance().find(SAGA, []);
  // The read throws since nothing has come yet, but it has started the search. No autorun repeats
  // it, so the subscription must stem from this one call.
  expect(() => sagas.length()).toThrow(NotReadyError);
  await expect.poll(() => is_watching).toBe(true);
});

test('a list that takes long to come is asked for once', async () => {
  server.write([book('Slow', 5, ESSAY)], 'test');
  server.misbehave({ path: '/elasticsearch/search', delay: 500 });
  const titles = shown(() => instance().find(ESSAY, []).all().length);
  await expect.poll(() => titles.at(-1)).toBe(1);
  // The extra wait gives a needless second request the time to show up before the count.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(sent).toHaveLength(1);
});

test('a list follows what is written here and elsewhere', async () => {
  server.write([book('Emma', 500), book('Odes', 90)], 'test');
  const by_pages = [{ sort_field: 'pages_number', descending: false }];
  const books = instance().find(BOOK, [], by_pages);
  const titles = shown(() => books.all().map((one) => one.child('title_text').get()));
  await expect.poll(() => titles.at(-1)).toEqual(['Odes', 'Emma']);

  // This change is made on the phone: 900 pages move Odes behind Emma with 500. The later ones are
  // written on the server, where Walden with 300 goes first.
  instance().get('Odes').child('pages_number').set(900);
  await expect.poll(() => titles.at(-1)).toEqual(['Emma', 'Odes']);

  server.write([book('Walden', 300)], 'test');
  await expect.poll(() => titles.at(-1)).toEqual(['Walden', 'Emma', 'Odes']);
  // Changes of null remove the thing.
  server.write([{ id: 'Emma', type: BOOK, changes: null }], 'test');
  await expect.poll(() => titles.at(-1)).toEqual(['Walden', 'Odes']);
});

test('a list shows what its reader may see again, after a time in which it was gone for him', async () => {
  server.write([book('To Autumn', 2, ODE), book('To Psyche', 3, ODE)], 'test');
  const titles = shown(() => instance().find(ODE, []).all().length);
  // The cast is needed because the type of book() does not allow null for its changes.
  const write = (changes: object | null) =>
    server.write([{ ...book('To Autumn', 2, ODE), changes } as ReturnType<typeof book>], 'test');
  await expect.poll(() => titles.at(-1)).toBe(2);
  // The thing must be watched and the list subscribed before the removal, so that both steps reach
  // the phone as news.
  await expect.poll(() => instance().is_watching('To Autumn')).toBe(true);
  await subscribed();
  write(null);
  await expect.poll(() => titles.at(-1)).toBe(1);
  write({ title_text: 'To Autumn' });
  await expect.poll(() => titles.at(-1)).toBe(2);
});

test('a count and a sum follow a book that the phone adds, without a second request', async () => {
  server.write([book('long', 700, NOVEL), book('longer', 800, NOVEL)], 'test');
  const novels = (...operators: Stored[]) =>
    evaluate(shrink_object(value('Search', { type_to_find: NOVEL }, ...operators)), {})[0];
  const figures = shown(() => [
    novels({ name: 'count' }),
    novels({ name: 'pages_number' }, { name: 'sum' }),
  ]);
  await expect.poll(() => figures.at(-1)).toEqual([2, 1500]);
  // A set, because the number of requests does not matter, only that no list of books was fetched
  // to work out the figures.
  expect(new Set(sent)).toEqual(new Set(['maggregate']));

  sent = [];
  instance().create(NOVEL, { title_text: 'longest', pages_number: 900 });
  // The new book adds 1 to the count and 900 to 1500. With the notes emptied before, an empty list
  // shows that the phone did this without asking again.
  await expect.poll(() => figures.at(-1)).toEqual([3, 2400]);
  expect(sent).toEqual([]);
});

test('groups come from the server and follow what is written there', async () => {
  server.write([book('a', 5, POEM), book('b', 9, POEM), book('c', 21, POEM)], 'test');
  const rows = instance()
    .find(POEM, [], [])
    .group_by({
      groupings: [{ message: 'pages_number', fn: 'bucket', start: 0, interval: 10 }],
      aggregations: [{ fn: 'count' }],
    });
  const groups = shown(() =>
    rows.all().map((row) => [row.child('grouping0').get(), row.child('agg0').get()]),
  );
  await expect
    .poll(() => groups.at(-1))
    .toEqual([
      [0, 2],
      [20, 1],
    ]);
  expect(sent).toEqual(['group_by']);
  server.write([book('d', 25, POEM)], 'test');
  await expect
    .poll(() => groups.at(-1))
    .toEqual([
      [0, 2],
      [20, 2],
    ]);
});

test('a list that could not be loaded comes by itself, later', async () => {
  server.write([book('Dune', 5, EPIC)], 'test');
  server.misbehave({ path: '/elasticsearch/search', status: 400 });
  // What that tells would do as well.
  server.misbehave({ path: '/elasticsearch/bulk_watch', delay: 60_000 });
  // The spy must be there before the list is read, or it would miss the timer of 30 seconds that
  // the failed search sets. It still calls the real setTimeout.
  const timers = vi.spyOn(globalThis, 'setTimeout');
  const lengths = shown(() => instance().find(EPIC, []).all().length);
  const later = () => timers.mock.calls.filter(([, delay]) => delay === 30_000);
  await expect.poll(later).toHaveLength(1);
  // The callback is taken from the spy's calls before the spy is undone, then run by hand, which
  // spares the test the 30 seconds.
  const [[go_on]] = later() as [[() => void]];
  timers.mockRestore();
  expect(lengths).toEqual([]);
  go_on();
  await expect.poll(() => lengths).toEqual([1]);
  // Else the next test's lists would be those that wait.
  await expect.poll(() => location.open_requests.is_turned()).toBe(false);
});

test('who asks about a thing that a workflow has changed on the server goes by what he sees until that changes', async () => {
  server.write([book('Edda', 5, SAGA)], 'test');
  const pages = () =>
    instance().ask_things('pages', ['Edda'], (edda) => edda.child('pages_number').get());
  const seen = shown(pages);
  await expect.poll(() => seen.at(-1)).toEqual([5]);
  server.write([book('Edda', 6, SAGA)], 'test');
  instance().ensure_object_updates({ Edda: 'clear' });
  // Asked right after the thing is marked as outdated, the answer is still the old 5 instead of an
  // error about loading. The autorun then gets the 6.
  expect(pages()).toEqual([5]);
  await expect.poll(() => seen.at(-1)).toEqual([6]);
});

// Whoever signs in has all lists searched anew for a while, so these come last.

test('the totals of a user follow also what another one has read before him', async () => {
  server.write([book('Faust', 300, PLAY), book('Hamlet', 200, PLAY)], 'test');
  const pages = value('Search', { type_to_find: PLAY }, 'pages_number', 'sum');
  const totals = shown(() => evaluate(shrink_object(pages), {})[0]);
  const read: number[] = [];
  const reader = autorun(() => read.push(instance().get('Faust').child('pages_number').get()));
  await expect.poll(() => [totals.at(-1), read.at(-1)]).toEqual([500, 300]);
  // From here on only the total depends on Faust, which the previous user has already loaded.
  reader.destroy();
  sent = [];
  instance().change_user('ben', 'ann');
  await expect.poll(() => sent).toContain('maggregate');
  await subscribed();
  // 310 and 200 make 510, so the total has to take in a change to a thing that was read before the
  // switch of users.
  server.write([book('Faust', 310, PLAY)], 'test');
  await expect.poll(() => totals.at(-1)).toBe(510);
});

test('a list is searched again when a visitor signs in, who may see more then, and when she signs in again', async () => {
  recheck_uid();
  server.write([book('Ulysses', 730)], 'test');
  // An earlier test has left books of this type behind, so the checks ask for more than 0 and not
  // for an exact number.
  const titles = shown(() => instance().find(BOOK, []).all().length);
  await expect.poll(() => titles.at(-1)).toBeGreaterThan(0);
  sent = [];
  updateSessionUID('ida');
  recheck_uid();
  await expect.poll(() => sent).toContain('search');

  // Her last session had ended: what she asked for meanwhile was answered as for nobody.
  await expect.poll(() => titles.at(-1)).toBeGreaterThan(0);
  sent = [];
  // The id is the same as before, so a comparison of ids alone would not set off this search; the
  // second argument makes the difference.
  updateSessionUID('ida', true);
  recheck_uid();
  await expect.poll(() => sent).toContain('search');
});
