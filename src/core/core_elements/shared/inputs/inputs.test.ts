/*
 * Opens a small view with one input inside a group, sends both of them the messages that a user or
 * a workflow would cause, and checks what the input then shows, stores and sends. A submitted
 * value goes from the input's states through auto binding into the in-memory database and out by
 * `post`, whose reply a test gives when it chooses, or not at all. Updates run later, so `settle`
 * stands between a message and what follows from it. The mocks for alerts and visibility are
 * shared by all tests here, as are the module-level sets in the input code.
 */
import '@/mobile/prelude';
import { expect, onTestFinished, test, vi } from 'vitest';
import client_config from '@/client_config';
import { STATE_NOT_READY } from '@/constants/elements';
import { HOUR_MS } from '@/constants/time';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { ElementInstance } from '@/core/element_instance';
import { _uid } from '@/db/current_uid';
import type { AuthorValue } from '@/lang/contracts/values';
import { get_current_eval_node } from '@/lang/evaluation/eval_node_state';
import { or_throw } from '@/lib';
import { register_logger } from '@/logger';
import { Box, run_once, wait_for_updates } from '@/u/shared/async/autorun';
import { MakeKeyList } from '@/u/shared/async/k_async';
import { database_cipher } from '../../../../../example/app/cipher.ts';
import { user_types } from '../../../../../example/app/data.ts';
import { value } from '../../../../../example/app/stored_forms.ts';
import { decipher } from '../../../../../example/server/data/cipher.ts';
import type { LibParts } from '../../../../../test/lib.ts';
import type { MemoryDB } from '../../../../../test/memory_db.ts';
import { open_view, source } from '../../../../../test/world.ts';
import { do_auto_binding } from './auto_binding';
import { record_of } from './record';
import { begin_typing } from './states';

// The view enciphers what it sends, and the test of a bound input deciphers the body again to
// compare it.
client_config.database_cipher = database_cipher;
/**
 * Vitest moves `vi.mock` above the imports, so what its factory uses has to be hoisted as well; a
 * plain constant would not exist yet.
 */
const alert = vi.hoisted(() => vi.fn());
vi.mock('@/platform/alert', () => ({ alert }));

/**
 * Keeps the listeners so that a test can leave the app by calling them with false. The input code
 * registers its listener once for the whole module, so this list has to last from one test to the
 * next.
 */
const leave_app = vi.hoisted(() => [] as Array<(is_visible: boolean) => void>);
vi.mock('@/platform/visibility', () => ({
  on_visibility_change: (listener: (is_visible: boolean) => void) => leave_app.push(listener),
}));

const settle = () => new Promise<void>((resolve) => wait_for_updates(resolve));
const emma = 'emma';

type Post = (
  path: string,
  body: AuthorValue,
  reply: (error: unknown, versions?: object) => void,
) => void;

/** A group that shows a book, or what it finds itself, with an input of the type in it. */
function open(
  type: string,
  properties: object,
  lib: LibParts = {},
  post: Post = () => {},
  find: () => AuthorValue = () => null,
) {
  const input = { input: { type, properties } };
  const definitions = Object.fromEntries(
    ['Group', type].map((name) => [`Element:${name}`, registered_elements[name]]),
  );
  const page = open_view(
    {
      group: {
        properties: { group_type: 'custom.book', data_source: value('Found') },
        elements: input,
      },
    },
    {
      definitions,
      sources: { Found: source('custom.book', find) },
      app: { user_types },
      lib: {
        // The name, version and time zone given here come back word for word in the request that
        // the test of a bound input expects.
        appname: () => 'shop',
        app_version: () => 'test',
        current_timezone: () => 'Europe/Paris',
        current_user: () => ({ is_logged_in: () => false }) as never,
        element: { emit: vi.fn() } as never,
        // `lib` is spread after these, so a test can replace them one by one; one test runs with
        // 28 here as well.
        kestro_version: () => 30,
        location: { post: post as never },
        workflow: {
          all_sent_to_server: MakeKeyList(),
          all_server_completed: MakeKeyList(),
          all_changes_saved: MakeKeyList(),
        } as never,
        ...lib,
      },
    },
  );
  const [group] = page.children as [ElementInstance];
  const db = or_throw().db_instance() as unknown as MemoryDB;
  db.add('custom.book', { [emma]: { title_text: 'Emma', pages_number: 474 } });
  // `find` gives null unless a test says otherwise, so the book reaches the group by this message
  // and not through its data source.
  group.message('set_group_data', db.get(emma));
  return { group, db, input: group.children[0] as ElementInstance };
}

/**
 * A state that is undefined reads as null, which lets a test compare several states in one array.
 */
const read = (input: ElementInstance, ...states: string[]) =>
  states.map((name) => input.state(name) ?? null);

test('an input holds its starting content until its user gives it something', async () => {
  const { input } = open('Input', { content: 'Emma', mandatory: true });
  const states = ['value', 'is_invalid', 'display_invalid'];
  expect(read(input, ...states)).toEqual(['Emma', false, false]);
  // Until now the state holds the function that works out the starting content, not its result.
  // The raw comparison in `change` therefore finds a difference even for the same 'Emma', and the
  // value becomes the user's own.
  input.message('user_change', 'Emma');
  expect(input.state('has_been_changed')).toBe(true);
  // Empty and mandatory makes it invalid, and having been changed lets that be displayed.
  // `value_that_is_valid` then gives a marker object in place of ''.
  input.message('user_change', '');
  expect(read(input, ...states)).toEqual(['', true, true]);
  expect(input.state('value_that_is_valid')).not.toBe('');
  input.message('reset_input');
  expect(read(input, ...states)).toEqual(['Emma', false, false]);
});

test('nobody is told of a mistake before he could make it', () => {
  const { input } = open('Input', { mandatory: true });
  const states = ['is_invalid', 'display_invalid'];
  expect(read(input, ...states)).toEqual([true, false]);
  // The input is untouched, so only the forced display can show the mistake. The reset below takes
  // that back, though there is no changed value to empty.
  input.message('display_validity');
  expect(read(input, ...states)).toEqual([true, true]);
  input.message('reset_input');
  expect(read(input, ...states)).toEqual([true, false]);
});

test('who taps "Send" twice is not told that the message is missing which has just left', () => {
  // Only the clock is faked, as the input compares times by `Date.now()`. The first
  // `display_validity` comes 0 ms after the reset, less than the 500 ms in which it is ignored;
  // the second comes after 1000 ms and counts.
  vi.useFakeTimers({ toFake: ['Date'] });
  const { input } = open('Input', { mandatory: true });
  input.message('user_change', 'Hello');
  input.message('reset_input');
  input.message('display_validity');
  expect(input.state('display_invalid')).toBe(false);
  vi.advanceTimersByTime(1000);
  input.message('display_validity');
  expect(input.state('display_invalid')).toBe(true);
  vi.useRealTimers();
});

// Only a secure input starts to watch the log-in, and it does so at its first change. The password
// is back to its empty start after the log-out, while plain text stays.
test.each([
  ['password', null],
  ['text', 'hunter2'],
])('what somebody has typed as %s when he logs out', async (content_format, left) => {
  const is_logged_in = Box(false);
  const { input } = open(
    'Input',
    { content_format },
    { current_user: () => ({ is_logged_in }) as never },
  );
  await settle();
  input.message('user_change', 'hunter2');
  await settle();
  // The watcher begins with `was_logged_in` false and acts only on a step from true to false. It
  // has to run once while this is true, hence the `settle` before the log-out.
  is_logged_in(true);
  await settle();
  expect(input.state('value')).toBe('hunter2');
  is_logged_in(false);
  await settle();
  expect(input.state('value')).toBe(left);
});

test('a change is told once, when its user is done', () => {
  const emit = vi.fn();
  const { input } = open('Input', {}, { element: { emit } as never });
  input.message('user_change', 'E');
  input.message('user_change', 'Em');
  expect(emit).not.toHaveBeenCalled();
  // The value is no longer new, as 'Em' was typed before, but the open edit lets the first submit
  // through. That submit takes the edit away, so the second finds neither a new value nor an edit
  // and returns.
  input.message('user_submit', 'Em');
  input.message('user_submit', 'Em');
  expect(emit).toHaveBeenCalledExactlyOnceWith('user_changed_input', {
    instance: input,
    val: 'Em',
  });
});

test('starting content that reads its own input is none, and the owner hears of it', () => {
  const content = value('ThisElement', {}, { name: 'get_data' });
  const { input } = open('Input', { content });
  // The starting content is worked out when the value is read, so the logger can still be
  // registered here. That read asks for the same value again, finds `is_starting` set, logs the
  // error and goes on with null.
  const log = vi.fn();
  register_logger({ log });
  input.state('value');
  expect(log.mock.calls.flat()).toContain(
    "Circular reference evaluating the input's initial content",
  );
});

const bound = (bind_field: string, more = {}) => ({ auto_binding: true, bind_field, ...more });

test('a bound input writes into its thing, here at once and then on the server', async () => {
  const requests: AuthorValue[] = [];
  const replies: Array<(error: unknown, versions?: object) => void> = [];
  const { input, db } = open(
    'Input',
    bound('title_text'),
    {},
    (path, { enciphered, ...more }, reply) => {
      requests.push([path, JSON.parse(decipher(enciphered)), more]);
      replies.push(reply);
    },
  );
  expect(input.state('value')).toBe('Emma');
  // Submitting the title that the book already has must cause no request, although the input
  // itself counts as changed.
  input.message('user_submit', 'Emma');
  await settle();
  expect(requests).toEqual([]);

  input.message('user_submit', 'Persuasion');
  await settle();
  const changes = { 0: { key: 'title_text', value: 'Persuasion' } };
  expect(requests).toEqual([
    [
      'server://elasticsearch/modify',
      {
        appname: 'shop',
        app_version: 'test',
        data: { type: 'custom.book', items: [{ id: emma, changes }] },
      },
      { timezone_string: 'Europe/Paris' },
    ],
  ]);
  // The reply is still held back here: the book has the new title already, while the input is
  // binding and the workflow key for the server is not turned.
  expect(db.get(emma).child('title_text').get()).toBe('Persuasion');
  expect(input.state('currently_binding')).toBe(true);
  const { all_server_completed } = or_throw().workflow;
  expect(all_server_completed.is_turned()).toBe(false);

  // Somebody who types on keeps his text.
  input.message('user_change', 'Persuasions');
  // The answer ends the binding of 'Persuasion' but must leave 'Persuasions' alone, which was
  // typed after it. Only once that is submitted and answered does `has_been_changed` go back to
  // false.
  replies[0]?.(null, {});
  await settle();
  expect(read(input, 'value', 'has_been_changed', 'currently_binding')).toEqual([
    'Persuasions',
    true,
    false,
  ]);
  expect(all_server_completed.is_turned()).toBe(true);
  input.message('user_submit', 'Persuasions');
  await settle();
  replies[1]?.(null, {});
  expect(read(input, 'value', 'has_been_changed')).toEqual(['Persuasions', false]);
});

test('the owner hears once of an input that looks filled in and saves nothing', async () => {
  const { input, group } = open('Input', bound('title_text'));
  // Without a thing in the group there is no field to write to. Both names are submitted, yet one
  // error is expected, not one for each attempt.
  group.message('set_group_data', null);
  await settle();
  const log = vi.fn();
  register_logger({ log });
  for (const name of ['Ann', 'Anna']) {
    input.message('user_submit', name);
    await settle();
  }
  expect(log.mock.calls.map(([level, message]) => [level, message])).toEqual([
    ['error', expect.stringContaining('saved nowhere')],
  ]);
});

test('a bound input shows what workflows make of its field, also before the server has answered', async () => {
  // This `post` never replies, so the input stays in `currently_binding` to the end of the test.
  const { input, db } = open('Input', bound('title_text'), {}, () => {});
  await settle();
  input.message('user_submit', 'Persuasion');
  await settle();
  // Set in the database directly, as a workflow would do, and not through the input. It has to win
  // over the 'Persuasion' that was submitted a moment before.
  db.get(emma).child('title_text').set('Persuasion!');
  expect(read(input, 'value', 'currently_binding')).toEqual(['Persuasion!', true]);
});

test('a bound input whose user takes everything back follows its thing again', async () => {
  const { input, db } = open('Input', bound('title_text'));
  input.message('user_change', 'Emmas');
  // 'Emmas' began an edit, and the submit brings back what stands in the field. The input must
  // then let go of its own value, or the later 'Persuasion' would stay hidden behind it.
  input.message('user_submit', 'Emma');
  await settle();
  db.get(emma).child('title_text').set('Persuasion');
  expect(read(input, 'value', 'has_been_changed')).toEqual(['Persuasion', false]);
});

test('what is typed goes to the thing for which it was meant, though another has come', async () => {
  const { input, group, db } = open('Input', bound('title_text'));
  db.add('custom.book', { walden: { title_text: 'Walden' } });
  await settle();
  // This first key ties the edit to the book on show. When Walden replaces it, `reset_input` is
  // sent with `is_for_another`, and that saves the words to the first book before the field is
  // emptied.
  input.message('user_change', 'Emma Woodhouse');
  group.message('set_group_data', db.get('walden'));
  await settle();
  expect(input.state('value')).toBe('Walden');
  const titles = [emma, 'walden'].map((id) => db.get(id).child('title_text').get());
  expect(titles).toEqual(['Emma Woodhouse', 'Walden']);

  // A web page tells of the keys only when their writer pauses.
  begin_typing(input, () => input.message('user_change', 'Walden Pond'));
  group.message('set_group_data', db.get(emma));
  await settle();
  expect(input.state('value')).toBe('Emma Woodhouse');
  expect(db.get('walden').child('title_text').get()).toBe('Walden Pond');
  // `reset_input` calls `tell_now` but leaves `typing` in place, so the test clears it. Otherwise
  // the next reset would tell of 'Walden Pond' again, with the old target.
  record_of(input).typing = undefined;
  group.message('set_group_data', db.get('walden'));
  await settle();

  // Whoever starts again gets what he typed last undone.
  input.message('user_change', 'Thoreau');
  // Sent without `is_for_another`, so the edit is dropped and not saved: 'Thoreau' goes, and the
  // title saved before it remains.
  input.message('reset_input');
  await settle();
  expect(db.get('walden').child('title_text').get()).toBe('Walden Pond');
});

test.each(['user_change', 'user_submit'])(
  'what is typed while the next thing is on its way is meant for the one that is still shown: %s',
  async (message) => {
    const { input, group, db } = open('Input', bound('title_text'));
    db.add('custom.book', { walden: { title_text: 'Walden' } });
    expect(input.state('value')).toBe('Emma');
    await settle();
    // The group now looks for its next thing while the old title has already been on show. What is
    // typed from here on belongs to the old book, whichever of the two messages brings it.
    group.message('set_group_data', STATE_NOT_READY);
    await settle();
    input.message(message, 'Emma Woodhouse');
    group.message('set_group_data', db.get('walden'));
    await settle();
    expect(input.state('value')).toBe('Walden');
    const titles = [emma, 'walden'].map((id) => db.get(id).child('title_text').get());
    expect(titles).toEqual(['Emma Woodhouse', 'Walden']);
  },
);

test.each([
  ['ann', 'Emma Woodhouse'],
  ['ben', 'Emma'],
])(
  'what Ann has typed hours before its thing has come, where %s then holds the phone',
  async (holder, title) => {
    vi.useFakeTimers();
    // Registered before anything can fail, so that the clock and the current user are put back for
    // the tests that follow in either case.
    onTestFinished(() => {
      vi.useRealTimers();
      _uid(undefined);
    });
    _uid('ann');
    const { input, group, db } = open('Input', bound('title_text'));
    group.message('set_group_data', STATE_NOT_READY);
    // The words wait here, as the group doesn't know its thing yet. Two hours later they are
    // written if Ann still holds the phone; if Ben does, the title stays 'Emma'.
    input.message('user_submit', 'Emma Woodhouse');
    await vi.advanceTimersByTimeAsync(2 * HOUR_MS);
    _uid(holder);
    group.message('set_group_data', db.get(emma));
    // Advancing by 0 ms runs what is due and the promises behind it, which does the work of
    // `settle` under the faked clock.
    await vi.advanceTimersByTimeAsync(0);
    expect(db.get(emma).child('title_text').get()).toBe(title);
  },
);

// The last two columns are the titles expected for Walden and Sanditon, in this order. In the
// third row another user holds the phone when the books come, so both keep their old titles.
test.each([
  ['user_change', 'ann', 'Pond', 'Sand'],
  ['user_submit', 'ann', 'Pond', 'Sand'],
  ['user_submit', 'ben', 'Walden', 'Sanditon'],
])(
  'where nothing is shown yet, words are meant for the thing that is on its way: %s, then %s holds the phone',
  async (message, holder, ...titles) => {
    onTestFinished(() => void _uid(undefined));
    _uid('ann');
    const { input, group, db } = open('Input', bound('title_text'));
    const title = (id: string) => db.get(id).child('title_text').get();
    const show = async (thing: AuthorValue) => {
      group.message('set_group_data', thing);
      await settle();
      // As the field does that shows it.
      run_once(1, () => input.state('value'));
    };
    db.add('custom.book', {
      walden: { title_text: 'Walden' },
      sanditon: { title_text: 'Sanditon' },
    });
    expect(title(emma)).toBe('Emma');
    // Takes the first book off the screen, so that no earlier title is in sight for which the
    // words could be meant.
    await show(null);
    db.hold();
    // Each book gets its own words and is replaced before it has come, so two texts wait at once,
    // each for its own target.
    for (const [id, words] of Object.entries({ walden: 'Pond', sanditon: 'Sand' })) {
      await show(db.get(id));
      input.message(message, words);
      await settle();
    }
    await show(db.get(emma));
    // Neither 'Pond' nor 'Sand' may show up in the book that is displayed now, nor be written into
    // it, while both still wait.
    expect([input.state('value'), title(emma)]).toEqual(['Emma', 'Emma']);
    // The holder changes before the release, since it matters who holds the phone when the words
    // are written.
    _uid(holder);
    db.release();
    await settle();
    expect(['walden', 'sanditon'].map(title)).toEqual(titles);
    expect(title(emma)).toBe('Emma');
  },
);

test('what is typed while a group looks for its first thing stays when that comes, and is saved with it', async () => {
  const { input, group, db } = open('Input', bound('title_text'));
  const show = async (thing: AuthorValue) => {
    group.message('set_group_data', thing);
    await settle();
  };
  // With null the group shows nothing and looks for nothing, so the words belong to no thing and
  // are gone when a book comes. `STATE_NOT_READY` further down means that it still looks, and
  // there the words stay.
  await show(null);
  input.message('user_change', 'for nothing');
  await show(db.get(emma));
  expect(input.state('value')).toBe('Emma');
  await show(null);
  await show(STATE_NOT_READY);
  input.message('user_change', 'Emma Wood');
  await show(db.get(emma));
  // The words are kept in the field as an open edit for the book that came; the submit below is
  // what writes them.
  expect(input.state('value')).toBe('Emma Wood');
  input.message('user_submit', 'Emma Wood');
  await settle();
  expect(db.get(emma).child('title_text').get()).toBe('Emma Wood');
});

test.each([30, 28])(
  'words for what a group looks for stay with that when a workflow displays another there, in version %d',
  async (version) => {
    const found = Box<AuthorValue>(undefined, true);
    const lib = { kestro_version: () => version };
    const { input, group, db } = open('Input', bound('title_text'), lib, undefined, () => found());
    db.add('custom.book', { walden: { title_text: 'Walden' } });
    // Makes the group look by its own data source, which reads `found` and has nothing to give
    // yet. The words typed next are meant for whatever that search finds.
    group.message('reset_group');
    await settle();
    input.message('user_change', 'Emma Woodhouse');
    group.message('set_group_data', db.get('walden'));
    await settle();
    // The search ends only after a workflow has displayed Walden. The words still go to the book
    // that was found, and the input keeps showing Walden.
    found.set(db.get(emma));
    await settle();
    expect(input.state('value')).toBe('Walden');
    const titles = [emma, 'walden'].map((id) => db.get(id).child('title_text').get());
    expect(titles).toEqual(['Emma Woodhouse', 'Walden']);
  },
);

test('who returns to what he had before keeps it, though the answer to that comes only now', async () => {
  const replies: Array<(error: unknown, versions?: object) => void> = [];
  const { input, db } = open('Input', bound('title_text'), {}, (_path, _body, reply) =>
    replies.push(reply),
  );
  for (const title of ['Persuasion', 'Sanditon']) {
    input.message('user_submit', title);
    await settle();
  }
  // The same text as in the first request, whose answer is still to come. That late answer must
  // not take this edit for the value it has just saved, or the submit after it would have nothing
  // to save and 'Sanditon' would remain.
  input.message('user_change', 'Persuasion');
  replies[0]?.(null, {});
  expect(read(input, 'value', 'has_been_changed')).toEqual(['Persuasion', true]);
  input.message('user_submit', 'Persuasion');
  await settle();
  expect(db.get(emma).child('title_text').get()).toBe('Persuasion');
});

test('what a bound input shows is kept for times without a connection, as read by its view', () => {
  const { input, db } = open('Input', bound('title_text'));
  const readers: unknown[] = [];
  // Notes which node is being evaluated at the moment the database is told of a read. The input's
  // element has to be among them, or the read would not count as one by its view.
  vi.spyOn(db, 'thing_is_read').mockImplementation(() => {
    readers.push(get_current_eval_node());
  });
  expect(input.state('value')).toBe('Emma');
  expect(readers).toContain(input.element);
});

test('what is typed into a bound input is saved when its user leaves the app, and he types on', async () => {
  const replies: Array<(error: unknown, versions?: object) => void> = [];
  const { input, db } = open('Input', bound('title_text'), {}, (_path, _body, reply) =>
    replies.push(reply),
  );
  input.message('user_change', 'Pers');
  // Leaving submits each bound input that has an open edit, with the raw value it holds. Coming
  // back submits nothing.
  for (const listener of leave_app) listener(false);
  await settle();
  expect(db.get(emma).child('title_text').get()).toBe('Pers');
  for (const listener of leave_app) listener(true);
  input.message('user_change', 'Persuasion');
  // The answer is for 'Pers', while the field already holds 'Persuasion', which must stay. The two
  // requests counted below are the one from leaving the app and the one from the submit.
  replies[0]?.(null, {});
  expect(input.state('value')).toBe('Persuasion');
  input.message('user_submit', 'Persuasion');
  await settle();
  expect(replies).toHaveLength(2);
  expect(db.get(emma).child('title_text').get()).toBe('Persuasion');
});

test('what the server refuses is taken back, and its user hears of it', async () => {
  // The refusal comes at once, inside the call that sends the request.
  const { input } = open('Input', bound('title_text'), {}, (_path, _body, reply) =>
    reply(new Error('no')),
  );
  input.message('user_submit', 'Persuasion');
  await settle();
  expect(read(input, 'value', 'currently_binding')).toEqual(['Emma', false]);
  expect(alert).toHaveBeenCalledOnce();
});

test('what the server refuses takes nothing from another edit of the thing', async () => {
  const replies: Array<(error: unknown, versions?: object) => void> = [];
  const { input, db } = open('Input', bound('title_text'), {}, (_path, _body, reply) =>
    replies.push(reply),
  );
  const thing = db.get(emma);
  const fields = () => ['title_text', 'pages_number'].map((field) => thing.child(field).get());
  input.message('user_submit', 'Persuasion');
  await settle();
  // Called directly, as the view has one input only and this edit is for another field of the same
  // book.
  do_auto_binding(input, thing, 'custom.book', 'pages_number', 249);
  await settle();
  expect(fields()).toEqual(['Persuasion', 249]);
  // The refusals come one by one: the first takes back the title and leaves the 249 pages, the
  // second then brings back 474.
  replies[0]?.(new Error('no'));
  await settle();
  expect(fields()).toEqual(['Emma', 249]);
  replies[1]?.(new Error('no'));
  await settle();
  expect(fields()).toEqual(['Emma', 474]);
});

// Each row gives the field, the input's properties, what is submitted and what the field holds
// afterwards. A number goes into a text field as '1984', but the text '160' doesn't get into a
// number field, where 474 stays. An emptied mandatory input leaves its field as it was.
test.each([
  ['pages_number', { content_format: 'int_number' }, 160, 160],
  ['pages_number', { content_format: 'percentage' }, 0.5, 0.5],
  ['pages_number', { content_format: 'text' }, '160', 474],
  ['finished_on_date', { content_format: 'email' }, 'a@b.example', null],
  ['pages_number', { content_format: 'int_number', mandatory: true }, null, 474],
  ['title_text', { content_format: 'int_number' }, 1984, '1984'],
])('an input bound to %s as %j, given %j, leaves %j there', async (field, format, given, left) => {
  const { input, db } = open('Input', bound(field, format));
  input.message('user_submit', given);
  await settle();
  // The book was added without a `finished_on_date`, so a missing value is read as null to fit the
  // table.
  expect(db.get(emma).child(field).get() ?? null).toBe(left);
});
