/*
 * Runs data source calls all the way from a text's expression to an HTTP server of the test's own
 * and back. A test sets what the server answers next, shows texts through show and polls the lists
 * in which a Watcher records each value they take. The server and the location are shared by the
 * whole file, and texts shown by earlier tests stay watched, so a change of user has them ask
 * again. That is why tests read under numbers of their own and wait for open requests to finish
 * before they count.
 */
import { afterAll, expect, test, vi } from 'vitest';

// vi.hoisted lifts this above the imports, so window exists when the imported modules are
// evaluated. As a plain statement it would run after them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import type { ServerResponse } from 'node:http';
import '@/mobile/prelude';
import { updateSessionUID } from '@/client/session_uid';
import { TEXT_STREAM_KTYPE } from '@/constants/streams';
import { recheck_uid } from '@/db/current_uid';
import type { StreamEvent } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { LocationService } from '@/mobile/services/LocationService';
import { register_plugin } from '@/services/shared/plugin_registry';
import { Watcher } from '@/u/shared/async/autorun';
import { value } from '../../example/app/stored_forms.ts';
import {
  type Answer,
  open_stream,
  reply_with,
  start_proxy_server,
} from '../../test/proxy_server.ts';
import { open_view } from '../../test/world.ts';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import { Call, NoAuth, Service, StructValue } from '.';
import { try_failed_calls } from './call_results';
import { getPlainStreamDef } from './streams/stream_defs';
import { make_text_stream_ktype } from './streams/text_stream_ktype';

// Node has no global XMLHttpRequest; client code that creates one by that name gets this class.
vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
const server = await start_proxy_server();
afterAll(() => server.close());

class Find extends Call {
  human = 'Catalogue - Find';
  ktype_id = 'api.catalogue.book';
  /**
   * The call goes to the app's server as a description of itself, so these classes need neither a
   * URL nor a way to build a request.
   */
  _must_proxy = true;
}
class LookUp extends Find {
  /**
   * The one difference from Find. It marks the call as one that only reads, on which the last test
   * rests.
   */
  call_raw_data = { method: 'get' };
}
class Summarize extends Call {
  human = 'Catalogue - Summarize';
  ktype_id = TEXT_STREAM_KTYPE;
  is_stream = true;
  _must_proxy = true;
  stream_processor_def = getPlainStreamDef();
}
class Catalogue extends Service {
  human = 'Catalogue';
  authenticator = new NoAuth();
  /**
   * The keys are the names under which calls are asked for: find is reached as catalogue.find and
   * arrives at the server as call_name.
   */
  calls = { find: Find, look_up: LookUp, summarize: Summarize };
  values = { book: new StructValue('Book', { title: { ret_ktype: 'text' } }) };
}
register_plugin('catalogue', { cls: Catalogue });
// The same calls under a second name, so that the last test can keep one service silent while the
// other answers.
register_plugin('weather', { cls: class extends Catalogue {} });
class Connector extends Service {
  authenticator = new NoAuth();
  values = { text_stream: make_text_stream_ktype() };
}
register_plugin('apiconnector2', { cls: Connector });

/**
 * One location for all views, so texts in separate views can share a call and its kept reply.
 */
const location = new LocationService(`${server.url}/page`);

/** What the call's data source gives is shown by a text; the results are those that it showed. */
function show(provider: string, properties: object, ...operators: string[]) {
  // Operators follow the data source in the order given: title_of('1') reads GetDataFromAPI with
  // provider catalogue.find and number 1, then title.
  const messages = operators.map((name) => ({ name }));
  const text = value('GetDataFromAPI', { provider, ...properties }, ...messages);
  const page = open_view(
    { text: { type: 'Text', properties: { text } } },
    {
      lib: {
        location,
        appname: () => 'test-app',
        app_version: () => 'test',
        current_timezone: () => 'UTC',
        current_user: () => or_throw().db_instance().get('no_user'),
        kestro_version: () => 30,
      },
    },
  );
  const [element] = page.children;
  // The caller gets this very list, and it goes on growing after the return. Tests therefore poll
  // it and compare the whole history, not just the last value.
  const shown: AuthorValue[] = [];
  Watcher(() => evaluate_property(element, 'text')).on_value((text) => shown.push(text));
  return shown;
}
const title_of = (number: string) => show('catalogue.find', { number }, 'title');
const emma = { title: 'Emma', _id: '1' };
/**
 * Repeats the asked properties in the reply, so that it holds for what was asked, unless a test
 * gives others.
 */
const book =
  (ret: object | null, properties?: object): Answer =>
  (asked, reply) =>
    reply_with({ ret, properties: properties ?? asked.properties })(asked, reply);

test('an expression shows what the service answers, and all who ask the same share one call', async () => {
  // The time zone mark is taken out of the result by check_timezone before anybody reads it.
  server.answer_with(book({ ...emma, __kestro_tz_string_in_body: true }));
  // Both texts ask before any reply can have come, so the second has to join the call of the
  // first.
  const [one, other] = [title_of('1'), title_of('1')];
  await expect.poll(() => [...one, ...other]).toEqual(['Emma', 'Emma']);
  // No polling here: the kept reply is read at once, without an undefined before it.
  expect(title_of('1')).toEqual(['Emma']);
  // A single entry for three texts is the proof of sharing.
  expect(server.asked).toEqual([
    expect.objectContaining({
      service_name: 'catalogue',
      call_name: 'find',
      ret_properties: true,
      properties: { provider: 'catalogue.find', number: '1' },
      call_location: {
        _raw: expect.objectContaining({ '%x': 'GetDataFromAPI' }),
        current_eval_node: expect.stringContaining('mobile_views.view'),
        page_name: 'page',
        page_id: 'view',
      },
      serialized_context: expect.objectContaining({ element_id: 'text', timezone_string: 'UTC' }),
    }),
  ]);
});

test('what the next user reads is asked anew, and a reply on its way to the last one is dropped', async () => {
  const become = (uid: string) => {
    updateSessionUID(uid);
    recheck_uid();
  };
  become('ann');
  server.answer_with(book(emma));
  const shown = title_of('2');
  await expect.poll(() => shown).toEqual(['Emma']);
  // What was shown before is asked anew for her, too.
  await expect.poll(() => location.open_requests.is_turned()).toBe(true);

  // Holds replies back: each request adds a function that sends its reply when called. Exactly one
  // is expected, which holds only because the wait above let the older texts finish first.
  const waiting: Array<() => void> = [];
  server.answer_with(
    (...given) => void waiting.push(() => book({ title: 'Persuasion' })(...given)),
  );
  const late = title_of('3');
  await expect.poll(() => waiting).toHaveLength(1);
  // Has to be set before the user changes, since the change itself sends the requests that this
  // answers.
  server.answer_with(book({ title: 'Sanditon' }));
  become('ben');
  await expect.poll(() => [shown, late]).toEqual([['Emma', 'Sanditon'], ['Sanditon']]);
  // Only now does the reply to ann's request go out, when ben already has his.
  waiting[0]?.();
  // Nothing is expected to happen, so there is nothing to poll for; the pause gives a wrong update
  // time to show itself.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([shown.at(-1), late]).toEqual(['Sanditon', ['Sanditon']]);
});

/**
 * The 400 belongs to the reply of the app's server. The status of the outside service travels in
 * args.statusCode, and the tests vary that one.
 */
const failure = (message: string, statusCode: number) =>
  reply_with({ error_class: 'OwnerError', message, args: { statusCode } }, 400);

test('what a service has refused is asked again as soon as somebody has signed in there', async () => {
  server.answer_with(failure('Who asks?', 401));
  const failed = title_of('7');
  // A failed call shows as undefined.
  await expect.poll(() => failed).toEqual([undefined]);
  // Some calls give a refusal as their value.
  const refusal = { returned_an_error: true, error: { status_code: 401 }, title: 'No such book' };
  server.answer_with(book(refusal));
  const refused = title_of('8');
  await expect.poll(() => refused).toEqual(['No such book']);
  server.answer_with(book(emma));
  // Asks again for both kinds, the call that failed and the one whose value tells of a refusal.
  // The new answer must be in place by then.
  try_failed_calls();
  await expect
    .poll(() => [failed, refused])
    .toEqual([
      [undefined, 'Emma'],
      ['No such book', 'Emma'],
    ]);
});

test('what may pass is asked again after a while, what is refused is not', async () => {
  // Only these two are faked. Others, such as Date and setImmediate, stay real, as the requests go
  // over a real connection.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Moves the faked clock, then waits for the requests which that has set off, so that the count
  // is settled when it is read.
  const seconds = async (count: number) => {
    await vi.advanceTimersByTimeAsync(count * 1000);
    await expect.poll(() => location.open_requests.is_turned()).toBe(true);
  };
  try {
    server.answer_with(failure('Try later', 500));
    const shown = title_of('4');
    await expect.poll(() => shown).toEqual([undefined]);
    // The first repetition falls between 19 and 21 seconds: after 19 the count is still 1, after 2
    // more it is 2. The next one comes within the 41 seconds after that.
    await seconds(19);
    expect(server.asked).toHaveLength(1);
    await seconds(2);
    expect(server.asked).toHaveLength(2);
    server.answer_with(book(emma));
    await seconds(41);
    await expect.poll(() => shown.at(-1)).toBe('Emma');

    server.answer_with(failure('No such book', 404));
    const refused = title_of('5');
    await expect.poll(() => refused).toEqual([undefined]);
    await seconds(100);
    // The count starts anew with answer_with, so this 1 is the refused request alone, with none
    // added in 100 seconds.
    expect(server.asked).toHaveLength(1);
  } finally {
    // Must happen even when an expectation fails, or the next test would wait forever on a faked
    // setTimeout.
    vi.useRealTimers();
  }
});

test('a reply made with other properties holds for these; the next read of the first asks again', async () => {
  server.answer_with((...given) => {
    // A request is already in the list when its answer is made, so the first one sees a length of
    // 1.
    const is_first = server.asked.length === 1;
    // The reply to 6a says that it was made with 6b. Emma is then kept for 6b, which reads it at
    // once, while a later read of 6a sends a second request and gets Evelina.
    const other = { provider: 'catalogue.find', number: '6b' };
    (is_first ? book(emma, other) : book({ title: 'Evelina' }))(...given);
  });
  const first = title_of('6a');
  await expect.poll(() => first).not.toEqual([]);
  expect(title_of('6b')).toEqual(['Emma']);
  await new Promise((resolve) => setTimeout(resolve, 10));
  const next = title_of('6a');
  await expect.poll(() => next).toEqual(['Evelina']);
});

// Replies that come piece by piece.

const proxy = (data: string): StreamEvent => ({ event: 'proxy', data });
const end: StreamEvent = { event: 'metadata', data: { type: 'res' } };
const summary_of = (number: string, operator = 'text_so_far') =>
  show('catalogue.summarize', { number }, operator);

/** The next request's reply, to be written by the test. */
function next_stream() {
  // Resolves when the request arrives, with its reply open for writing. Call next_stream before
  // showing the text that asks, or an earlier answer is used.
  const opened = Promise.withResolvers<{
    reply: ServerResponse;
    tell: ReturnType<typeof open_stream>;
  }>();
  server.answer_with((_, reply) => opened.resolve({ reply, tell: open_stream(reply) }));
  return opened.promise;
}

test('a text grows on the screen while it is written, also for those who come later', async () => {
  const opened = next_stream();
  const [growing, whole, state] = [
    summary_of('1'),
    summary_of('1', 'full_text'),
    summary_of('1', 'is_done'),
  ];
  const { reply, tell } = await opened;
  for (const [piece, so_far] of [
    ['Emma ', 'Emma '],
    ['matches\n', 'Emma matches\n'],
    ['couples.', 'Emma matches\ncouples.'],
  ]) {
    tell(proxy(piece as string));
    // Waiting after each piece keeps two of them from arriving together, which would skip a step
    // of the growth.
    await expect.poll(() => growing.at(-1)).toBe(so_far);
  }
  // Whoever comes late gets all the text so far as a first value, not piece by piece.
  expect(summary_of('1')).toEqual(['Emma matches\ncouples.']);
  // Before the end the full text gives no value at all, while is_done already says false.
  expect([whole, state]).toEqual([[], [false]]);
  tell(end);
  reply.end();
  await expect.poll(() => [whole, state]).toEqual([[growing.at(-1)], [false, true]]);
  expect(server.asked).toHaveLength(1);
  expect(summary_of('1', 'full_text')).toEqual(whole);
});

test('a reply that breaks off is asked for again, and read from its beginning', async () => {
  let opened = next_stream();
  const shown = summary_of('2');
  const { reply, tell } = await opened;
  tell(proxy('Emma match'));
  await expect.poll(() => shown.at(-1)).toBe('Emma match');
  // Set before the connection is cut, because the repeated request may follow at once.
  opened = next_stream();
  reply.destroy();
  const again = await opened;
  again.tell(proxy('Emma rides.'));
  // The new text replaces the half one; appended, it would read 'Emma matchEmma rides.'.
  await expect.poll(() => shown.at(-1)).toBe('Emma rides.');
  again.reply.end();
  const whole = summary_of('2', 'full_text');
  await expect.poll(() => whole).toEqual(['Emma rides.']);
});

test('a failure on the way fails the call at its end; a server may also answer as a whole', async () => {
  const opened = next_stream();
  const shown = summary_of('3');
  const { reply, tell } = await opened;
  tell(proxy('Emma match'));
  tell({
    event: 'error',
    data: { type: 'raw', data: { error_class: 'OwnerError', message: 'Cut off', args: {} } },
  });
  // A piece that follows the error is still shown; the text turns undefined only when the reply
  // ends.
  tell(proxy('es'));
  await expect.poll(() => shown.at(-1)).toBe('Emma matches');
  reply.end();
  await expect.poll(() => shown.at(-1)).toBe(undefined);

  // An ordinary reply instead of a stream: its ret counts as the text.
  server.answer_with(reply_with({ ret: 'A short one.', properties: {} }));
  const whole = summary_of('4');
  await expect.poll(() => whole.at(-1)).toBe('A short one.');
});

test.each([
  ['find', 3],
  // It only reads: one that is silent gives way, and is made again.
  ['look_up', 4],
])(
  'a service that does not answer "%s" leaves connections to others and to the data',
  async (name, most) => {
    const unanswered = new Set<() => void>();
    server.answer_with((asked, reply) => {
      const answer = () => book({ title: `Book ${asked.properties?.number}` })(asked, reply);
      if (asked.service_name === 'weather') answer();
      else unanswered.add(answer);
      // Drops replies that are finished or were given up by the client, so the set holds just the
      // requests still open.
      reply.on('close', () => unanswered.delete(answer));
    });
    const numbers = ['a', 'b', 'c', 'd', 'e'].map((letter) => name + letter);
    const titles = numbers.map((number) => `Book ${number}`);
    const shown = numbers.map((number) => show(`catalogue.${name}`, { number }, 'title'));
    // Five are asked for, but only 3, or 4 for look_up, are open at the server together; the
    // others wait their turn.
    await expect.poll(() => unanswered.size).toBe(most);
    const others = numbers.map((number) => show('weather.find', { number }, 'title'));
    await expect.poll(() => others.flat()).toEqual(titles);
    // One round would not do: each answer frees a place for a waiting call, whose request arrives
    // only later.
    const answering = setInterval(() => {
      for (const answer of unanswered) answer();
    }, 10);
    await expect.poll(() => shown.flat()).toEqual(titles);
    clearInterval(answering);
  },
);
