/*
 * Runs the service against an HTTP server on this machine and checks what the server gets, how
 * often and in which order, and what callers hear. A test orders troubles for a path, posts, and
 * then reads `seen`, where the server's watcher puts requests with their statuses. The service,
 * the server and the signed-in user are shared by all tests, so a test has to end or abort what it
 * started. Long waits are shortened by stubbing `setTimeout` for chosen durations, while the
 * server's delays stay real.
 */
import { lib_of } from '../../../test/lib';
import '@/mobile/prelude';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getSessionUID } from '@/client/session_uid';
import { current_user, instance } from '@/db/client_db';
import { set_global_lib } from '@/lib';
import { register_logger } from '@/logger';
import { type Key, type PromiseClass, WaitFor } from '@/u/shared/async/k_async';
import {
  AbortError,
  NotReadyError,
  OfflineError,
  OwnerError,
  UnexpectedError,
  UserError,
} from '@/u/shared/errors';
import { startServer } from '../../../example/server/server.ts';
import { NodeXMLHttpRequest } from '../../../test/xml_http_request.ts';
import { LocationService } from './LocationService';

vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
/**
 * Mocks are hoisted above the imports, so the set that the factory below uses has to be hoisted as
 * well.
 */
const listeners = vi.hoisted(() => new Set<(is_connected: boolean) => void>());
vi.mock('@/platform/reachability', () => ({
  on_connection_report: (listener: () => void) => listeners.add(listener),
}));
const report_connection = (is_connected: boolean) => {
  for (const listener of listeners) listener(is_connected);
};

let seen: Array<{ request: Request; status: number }> = [];
/**
 * Awaited while the module loads, because the service is built from the server's address a few
 * lines below.
 */
const server = await startServer({
  for_tests: true,
  // The variable is read at each call, so a request left over from an earlier test lands in the
  // list of the current one. A delayed request comes in when its delay is over, not when it is
  // sent.
  watch: (request, { status }) => seen.push({ request, status }),
});
const logged: unknown[] = [];
register_logger({ log: (_level, message) => logged.push(message) });
const location = new LocationService(`${server.url}/version-test/page`);
const beat = vi.fn();

beforeAll(() => {
  set_global_lib(
    lib_of({
      appname: () => 'example',
      app_version: () => 'test',
      app: () => ({ get_public_setting: () => null }),
      location,
      db_instance: instance,
      current_user,
      user: { beat },
    }),
  );
});
beforeEach(() => {
  seen = [];
  logged.length = 0;
  // An earlier test may have left the service offline.
  location.set_server_reachable(true);
});
afterAll(() => server.close());

/**
 * A `path` in the trouble replaces the default one. Troubles for one path queue up and are used in
 * the order of these calls, each once unless `times` says otherwise. Since `seen` is emptied too,
 * a call after a post forgets the requests so far.
 */
const order = (trouble: object) => {
  server.misbehave({ path: '/user/hi', ...trouble });
  seen = [];
};

/**
 * Swaps the two outcomes: the error becomes the value, and a request that succeeds against
 * expectation fails the test.
 */
const failure = (promise: PromiseClass<unknown>) =>
  new Promise<UnexpectedError>((resolve, reject) => {
    promise.then(reject, (error) => void resolve(error));
  });

/** For this test, timers of so many milliseconds go off sooner. */
function hurry(milliseconds: number, sooner: number): void {
  // Keeps the function that is in place now, which the stub calls and the end of the test puts
  // back. Only timers of exactly the given length are changed, so a limit that has grown from 15
  // to 30 seconds would run in full.
  const { setTimeout } = globalThis;
  vi.stubGlobal('setTimeout', (fn: () => void, ms?: number, ...args: []) =>
    setTimeout(fn, ms === milliseconds ? sooner : ms, ...args),
  );
  onTestFinished(() => void vi.stubGlobal('setTimeout', setTimeout));
}

const paths = () => seen.map(({ request }) => request.url.slice(server.url.length));

test('each form of address leads to its server, and only the own one hears who asks', async () => {
  // The first two forms lead to the app's own server, under the version path of the address that
  // the service was built with and in lower case. The other two are taken as they stand.
  await location.post('server://User/Hi');
  await location.post('server-canonical://user/hi', { a: 1 }, null, { fiber_id: 'mine' });
  await location.post(`kestro:${server.url}/user/hi`);
  await location.post(`${server.url}/user/hi`);
  expect(paths()).toEqual([
    '/version-test/user/hi',
    '/version-test/user/hi',
    '/user/hi',
    '/user/hi',
  ]);

  // The third request is skipped. The fourth went to a full address, and must carry none of the
  // app's own headers although the same server got it.
  const [first, second, , outside] = seen.map(({ request }) => request) as [
    Request,
    Request,
    Request,
    Request,
  ];
  expect(Object.fromEntries(first.headers)).toMatchObject({
    'cache-control': 'no-cache',
    'content-type': 'application/json',
    'x-kestro-breaking-revision': '5',
    'x-kestro-r': `${server.url}/version-test/page`,
    'x-kestro-newautorun': 'true',
    'x-kestro-platform': 'mobile',
    'x-kestro-pl': second.headers.get('x-kestro-pl'),
  });
  expect(second.headers.get('x-kestro-fiber-id')).toBe('mine');
  expect([...outside.headers.keys()].filter((name) => name.startsWith('x-kestro'))).toEqual([]);
  expect([await first.text(), await second.text()]).toEqual(['{}', '{"a":1}']);
});

test('a reply that names the user changes the user before the caller sees it', async () => {
  order({ body: { kestro_session_uid: 'ann' } });
  expect(await location.post('server://user/hi').then(() => current_user()._id())).toBe('ann');
  // Only the address as it is usually written counts.
  await location.post('server://USER/hi');
  expect(getSessionUID()).toBe('ann');
  // No trouble is ordered, so the reply names nobody, and at the usual address that signs the user
  // out.
  await location.post('server://user/hi');
  expect(current_user().is_logged_in()).toBe(false);
});

test('the reply to a greeting from before a login does not sign anybody out', async () => {
  order({ body: { kestro_session_uid: 'ann' } });
  await location.post('server://user/hi');
  // The reply to this greeting names nobody and comes 100 ms late, after the login sent behind it
  // has been answered. If it counted, ann would be signed out again. The greeting at the end is
  // sent after the login, and does count.
  order({ delay: 100 });
  const greeting = location.post('server://user/hi');
  order({ path: '/workflow/start', body: { kestro_session_uid: 'ann' } });
  // `signs_out` is declared further down, which works because the body of a test runs after the
  // whole module has been evaluated.
  const signs = { changes_data: true, ...signs_out };
  await location.post('server://workflow/start', {}, null, signs);
  await greeting;
  expect(getSessionUID()).toBe('ann');
  await location.post('server://user/hi');
  expect(getSessionUID()).toBeUndefined();
});

test('an attempt that fails on the way is followed by others under the same name', async () => {
  for (const trouble of [{ drop: true }, { status: 502 }, { cut: true }, { status: 429 }]) {
    order(trouble);
  }
  await location.post('server://user/hi', { a: 1 }, null, { timeout: 1 });
  const attempts = seen.map(({ request }) => request.headers.get('x-kestro-fiber-id'));
  // Four troubles and one good reply make five attempts, and a set of size one shows that they
  // share a fiber id.
  expect([attempts.length, new Set(attempts).size]).toEqual([5, 1]);
  expect(location.is_online()).toBe(true);
  expect(location.open_requests.is_turned()).toBe(true);
});

test('what only reads is asked anew, ever more patiently, where no reply comes', async () => {
  // The first attempt, whose reply would take a minute, is given up after 50 ms. The second is
  // answered after 250 ms and still heard: its limit is no longer 15 seconds, so the stub doesn't
  // shorten it.
  hurry(15_000, 50);
  order({ delay: 60_000 });
  order({ delay: 250, body: { of: 'the second' } });
  const options = { timeout: 1, longest_silence: 15_000 };
  expect(await location.post('server://user/hi', {}, null, options)).toEqual({ of: 'the second' });
});

test('who was without a connection for long is no more patient for that', async () => {
  hurry(15_000, 50);
  // Five attempts without a network must leave the limit at 15 seconds, here 50 ms. Had it grown,
  // the stub would not shorten it and the sixth attempt would wait for real.
  order({ drop: true, times: 5 });
  order({ delay: 60_000 });
  order({ body: { of: 'the next' } });
  const options = { timeout: 1, longest_silence: 15_000 };
  expect(await location.post('server://user/hi', {}, null, options)).toEqual({ of: 'the next' });
});

test('what only reads outlasts a few failures of the server, and then tells of them', async () => {
  const options = { timeout: 1, longest_silence: 60_000 };
  order({ status: 500, times: 3 });
  await location.post('server://user/hi', {}, null, options);
  expect(seen.map(({ status }) => status)).toEqual([500, 500, 500, 200]);
  // Three failures were outlasted by a fourth attempt. Now that one fails as well, and its status
  // reaches the caller.
  order({ status: 500, times: 4 });
  const { args } = await failure(location.post('server://user/hi', {}, null, options));
  expect([args.statusCode, seen.length]).toEqual([500, 4]);
  // Others ask once, until one is answered.
  order({ status: 500 });
  await failure(location.post('server://user/hi', {}, null, options));
  expect(seen).toHaveLength(1);
  await location.post('server://user/hi', {}, null, options);
  // The answer just before has restored the patience, so one failure is asked anew again.
  order({ status: 500 });
  await location.post('server://user/hi', {}, null, options);
  // A 500 that brings an error of the app in JSON is an answer, and is told after one attempt.
  order({ status: 500, headers: json, body: user_error });
  await failure(location.post('server://user/hi', {}, null, options));
  expect(seen).toHaveLength(1);
});

test('a reply that comes slowly is no silence', async () => {
  let asked = 0;
  // Eleven characters with 100 ms after each take at least 1100 ms, more than the longest silence
  // of 1000, while no single gap comes near it. A limit on the whole reply would show as a second
  // request.
  const slow_server = createServer(async (_, reply) => {
    asked++;
    for (const part of '[1,2,3,4,5]') {
      reply.write(part);
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    reply.end();
  });
  await new Promise<void>((resolve) => slow_server.listen(0, resolve));
  const { port } = slow_server.address() as AddressInfo;
  const options = { longest_silence: 1000 };
  const reply = location.post(`kestro:http://localhost:${port}/`, {}, null, options);
  expect(await reply).toEqual([1, 2, 3, 4, 5]);
  expect(asked).toBe(1);
  slow_server.close();
});

test('each attempt sends what the caller gave, whatever becomes of that later', async () => {
  order({ drop: true });
  const data = { a: 1 };
  const reply = location.post('server://user/hi', data, null, { timeout: 1 });
  // Changed after `post` has returned but before the second attempt, so both bodies must come from
  // what was given at the call.
  data.a = 2;
  await reply;
  expect(await Promise.all(seen.map(({ request }) => request.text()))).toEqual([
    '{"a":1}',
    '{"a":1}',
  ]);
});

test.each<[string, () => unknown]>([
  ['the device reports one', () => report_connection(true)],
  ['the server answers somebody else', () => location.post('server://USER/hi')],
])('what found no network goes out once %s, unless it was told to wait', async (_, news) => {
  const drop = { drop: true };
  const told_to_wait = { status: 503, headers: { 'retry-after': '1000' } };
  const attempts = async (trouble: object) => {
    order(trouble);
    const abort = new AbortController();
    // With a pause of a minute between attempts, a second one within this test can only be due to
    // the news.
    const options = { timeout: 60_000, abort_signal: abort.signal, fiber_id: 'mine' };
    const request = location.post('server://user/hi', {}, null, options);
    await expect.poll(() => seen).toHaveLength(1);
    await new Promise((resolve) => setTimeout(resolve, 50));
    news();
    await Promise.race([request, new Promise((resolve) => setTimeout(resolve, 500))]);
    abort.abort();
    // The second kind of news is a request itself and is seen too, so only those with the fiber id
    // of the first are counted.
    return seen.filter(({ request: { headers } }) => headers.get('x-kestro-fiber-id') === 'mine')
      .length;
  };
  expect(await attempts(drop)).toBe(2);
  expect(await attempts(told_to_wait)).toBe(1);
});

const signs_out = { waits_for: 'all', changes_user: true } as const;

/** Posts edits whose pauses get ever shorter, and tells in which order the server got them for good. */
async function order_of_edits(...edits: object[]): Promise<string[]> {
  const posts = edits.map((more, at) => {
    // The fiber id is the position of the edit. The pauses are 160, 40 and 10 ms for the first
    // three, so after a common failure the last would be back first if nothing held it. Options of
    // the caller win over these.
    const options = { fiber_id: `${at}`, timeout: 160 / 4 ** at, changes_data: true, ...more };
    return location.post('server://user/hi', {}, null, options);
  });
  await Promise.all(posts);
  const names = seen.map(({ request }) => request.headers.get('x-kestro-fiber-id') ?? '');
  // Keeps each name where it appears last, which is its final attempt: 0, 1, 0 becomes 1, 0.
  return names.filter((name, at) => names.lastIndexOf(name) === at);
}

/** Of requests that change data. */
const hurry_silence = () => hurry(8000, 200);
/** Behind it a second passes in a moment for those that wait for others. */
const hurry_clock = () => hurry(1000, 20);

test.each<[string, object[]]>([
  ['found no server', [{ drop: true, times: 4 }]],
  ['were refused for a while', [{ status: 503, times: 4 }]],
  ['met a failing server', [{ status: 500, times: 4 }]],
  ['got the login page of a hotel', [{ body: '<html>', times: 4 }]],
  ['waited on a connection that had died', [{ delay: 60_000 }, { drop: true, times: 2 }]],
])('edits that %s arrive in the order in which they were made', async (_, troubles) => {
  // Needed for the dead connection: its reply would take a minute, and the edit is sent again once
  // the silence of 8 seconds, here 200 ms, is over.
  hurry_silence();
  for (const trouble of troubles) order(trouble);
  const kept = { is_kept: true };
  expect(await order_of_edits(kept, kept, kept)).toEqual(['0', '1', '2']);
});

test('a change is answered on a road that takes longer than the first silence', async () => {
  hurry_silence();
  // Every attempt is answered after 300 ms, but the first silence ends after 200. Unless later
  // attempts wait longer, none would hear its answer, and `late` would win after two seconds.
  order({ path: '/far', delay: 300, body: {}, times: 1000 });
  const far = location.post('server://far', {}, null, { changes_data: true });
  const late = new Promise((resolve) => setTimeout(resolve, 2000, 'late'));
  expect(await Promise.race([far, late])).toEqual({});
});

test('in calm times no edit waits for another, and never for a reply that streams', async () => {
  order({ delay: 300 });
  // The first edit is seen when its delay is over, so finding the second before it shows that both
  // were under way together.
  expect(await order_of_edits({}, {})).toEqual(['1', '0']);
  order({ delay: 300 });
  const stream_client = { onProgress() {}, onEnd() {} };
  expect(await order_of_edits({ stream_client }, {})).toEqual(['1', '0']);
});

test('a workflow uses what was typed before it, and waits for no other workflow', async () => {
  const uses = { waits_for: 'edits' };
  order({ delay: 300 });
  expect(await order_of_edits({ is_edit: true }, uses, uses)).toEqual(['0', '1', '2']);
  // Now the slow one is a workflow and not an edit, so the other, which waits for edits only,
  // overtakes it.
  order({ delay: 300 });
  expect(await order_of_edits(uses, uses)).toEqual(['1', '0']);
});

test('an edit of what a slow workflow has written leaves once the server has that, and holds up nobody', async () => {
  hurry_clock();
  const uses = { waits_for: 'edits' };
  const edits = { is_edit: true, waits_for: 'replies' };
  order({ delay: 600 });
  // With this answer the edit leaves while the slow workflow is still unanswered, and the third
  // request follows the edit. Without the function, as in the next case, the edit waits for the
  // reply and the third for the edit, while the plain change, 3, passes them all.
  const needs_replies = () => false;
  expect(await order_of_edits(uses, { ...edits, needs_replies }, uses)).toEqual(['1', '2', '0']);
  order({ delay: 300 });
  expect(await order_of_edits(uses, edits, uses, {})).toEqual(['3', '0', '1', '2']);
  // After a while without a connection, too; but who signs out waits for it.
  order({ drop: true, times: 3 });
  order({ delay: 600 });
  const notifier = setInterval(() => location.set_server_reachable(true), 50);
  // The first three find no network once. After that 0 gets the slow reply and is seen behind 1
  // and 2, and the sign-out comes last because it waits for all.
  expect(await order_of_edits(uses, uses, {}, signs_out)).toEqual(['1', '2', '0', '3']);
  clearInterval(notifier);
});

test('who signs out does so when all is saved, also what he does next', async () => {
  order({ delay: 200 });
  order({ delay: 200 });
  // The sign-out, 1, is held until both 0 and the later change 2 are saved. The second delay
  // therefore falls on 2, and the sign-out still comes after it.
  expect(await order_of_edits({}, signs_out, {})).toEqual(['0', '2', '1']);
  // Without a connection, too.
  order({ drop: true, times: 3 });
  // Here the sign-out is sent first but finds no network, and the two changes made behind it go
  // before its next attempt.
  expect(await order_of_edits(signs_out, {}, { waits_for: 'edits' })).toEqual(['1', '2', '0']);
});

test('whatever comes behind a sign-in that has left waits for its answer', async () => {
  hurry_silence();
  const names_nobody = { waits_for: 'replies', changes_user: true };
  for (const signs of [signs_out, names_nobody]) {
    order({ delay: 300 });
    expect(await order_of_edits(signs, {}, { is_edit: true })).toEqual(['0', '1', '2']);
    // On a connection that has died it would never come.
    order({ delay: 60_000 });
    // The attempt on the dead connection is given up after the shortened silence and made again,
    // and the change behind it still comes second.
    expect(await order_of_edits(signs, {})).toEqual(['0', '1']);
  }
  // The server may have let him in all the same.
  order({ drop: true, times: 3 });
  // A lost sign-in keeps its place in front, unlike the lost sign-out in the test before.
  expect(await order_of_edits({ ...signs_out, signs_in: true }, {}, {})).toEqual(['0', '1', '2']);
  // What nobody has done is whose he turns out to be.
  order({ drop: true, times: 3 });
  expect(await order_of_edits(names_nobody, {}, {})).toEqual(['0', '1', '2']);
});

test('where something is saved each second, he is signed out after ten seconds', async () => {
  // A second lasts 100 ms here. A save takes that long and a new one starts every 30 ms, so there
  // is no moment without one under way, and a sign-out that waited for all without a limit would
  // not leave.
  hurry(1000, 100);
  order({ path: '/slow', delay: 100, body: {}, times: 1000 });
  const save = () => location.post('server://slow', {}, null, { changes_data: true });
  const saves = setInterval(save, 30);
  save();
  await location.post('server://user/hi', {}, null, { changes_data: true, ...signs_out });
  clearInterval(saves);
  expect(paths().findIndex((path) => path.endsWith('hi'))).toBeGreaterThan(5);
  // Lets the last saves end, so that they don't reach into the next test.
  await expect.poll(() => location.open_requests.is_turned()).toBe(true);
});

test('an edit that the server never answers holds up the others for a while only', async () => {
  order({ path: '/ill', status: 503, times: 1000 });
  // Requests that the server answers all the while, which shows that it is this one edit that
  // fails, and not the connection.
  const others = setInterval(() => location.post('server://misbehave', { path: '/nowhere' }), 2);
  const abort = new AbortController();
  const hopeless = { timeout: 4, changes_data: true, abort_signal: abort.signal };
  location.post('server://ill', {}, null, hopeless);
  await expect.poll(() => paths()).toContain('/version-test/ill');
  // That this ends at all is the check: it stands behind an edit that is refused a thousand times.
  await location.post('server://misbehave', { path: '/' }, null, { changes_data: true });
  clearInterval(others);
  abort.abort();
  await expect.poll(() => location.open_requests.is_turned()).toBe(true);
  expect(paths().filter((path) => path.endsWith('ill')).length).toBeGreaterThan(1);
});

test('an edit in which the server fails while it answers others is given up soon where somebody waits', async () => {
  order({ path: '/fails', status: 500 });
  // The edit counts as begun six seconds ago and somebody waits for it, so its first failure is
  // also its last.
  const start_time = Date.now() - 6000;
  const since = { is_kept: true, changes_data: true, is_awaited: () => true, start_time };
  await failure(location.post('server://fails', {}, null, since));
  expect(seen).toHaveLength(1);
});

/** Its user hears that this is not saved, not that he has no connection. */
const NOT_SAVED = 'unexpected server response';

test.each([
  ['the server fails in it', 500, 'while its user reads something each second', 8],
  ['the server fails in it', 500, 'also if nobody asks for anything else', 1_000_000],
  ['a firewall has a page for it', 200, 'while others pass', 8],
  ['a proxy refuses it', 403, 'while others pass', 8],
])('where %s (%i), an edit is given up after a minute, %s', async (_, status, _when, pause) => {
  order({ path: `/gets_${status}`, status, body: '<html>', times: 1000 });
  // A pause of half a second takes so many milliseconds here.
  const edit = { is_kept: true, changes_data: true, timeout: 4 };
  const ask = () => void location.post('server://user/hi');
  // An interval of 1,000,000 ms doesn't fire during the test. In that row it is the service's call
  // of `beat` that brings about a request for the server to answer.
  beat.mockImplementation(ask);
  const others = setInterval(ask, pause);
  const began = Date.now();
  const given_up = failure(location.post(`server://gets_${status}`, {}, null, edit));
  const next = location.post('server://user/hi', {}, null, { ...edit, comes_again: true });
  expect(await given_up).toMatchObject({ args: { statusCode: status }, message: NOT_SAVED });
  // In 120 half seconds even pauses would allow far more attempts than this, so the pauses have to
  // grow.
  expect(paths().filter((path) => path.endsWith(`gets_${status}`)).length).toBeLessThan(12);
  // A minute is 120 half seconds, at 4 ms each 480 ms. The edit may not be given up sooner.
  expect(Date.now() - began).toBeGreaterThan(2 * 60 * edit.timeout);
  // The edit behind was held as long as the failing one was tried, and goes through now.
  expect(next.inspect().state).toBe('pending');
  await next;
  clearInterval(others);
  // The mock is shared through the lib, and would go on sending requests in later tests.
  beat.mockReset();
  await expect.poll(() => location.open_requests.is_turned()).toBe(true);
});

test('attempts without a network are no reason for longer pauses where the server fails', async () => {
  const { setTimeout } = globalThis;
  const pauses: number[] = [];
  vi.stubGlobal('setTimeout', (fn: () => void, ms = 0, ...args: []) => {
    // The edit below has a timeout of 1001 ms, so multiples of that number are its pauses. They
    // are noted and passed over at once, while other timers run as usual.
    if (!ms || ms % 1001) return setTimeout(fn, ms, ...args);
    pauses.push(ms);
    return setTimeout(fn, 0, ...args);
  });
  // Others are answered all the while.
  let answers = 0;
  const is_own = { configurable: true, writable: true, value: 0 };
  Object.defineProperty(location, 'answers', {
    configurable: true,
    // Each look finds a higher count, as if others had been answered since the last one.
    get: () => answers++,
    // Without a setter, an assignment by the service would throw, as modules are strict code.
    set() {},
  });
  onTestFinished(() => {
    vi.stubGlobal('setTimeout', setTimeout);
    // Puts a plain writable property back, counting from 0.
    Object.defineProperty(location, 'answers', is_own);
  });
  order({ status: 500 });
  order({ drop: true, times: 3 });
  order({ status: 500 });
  const edit = { is_kept: true, changes_data: true, timeout: 1001 };
  await location.post('server://user/hi', {}, null, edit);
  // The first 500 gives a pause of 1001. The three attempts without a network count for
  // themselves: 1001, 2002, 4004. The second 500 then gives 2002, twice the first, and not a
  // number that goes on from 4004.
  expect(pauses).toEqual([1001, 1001, 2002, 4004, 2002]);
});

const user_error = { error_class: 'UserError', message: 'FILE_TOO_LARGE', args: {} };
/**
 * Capitals and a charset are there on purpose: the type has to be recognised in this form too, or
 * the first row below would not give a `UserError`.
 */
const json = { 'content-type': 'Application/JSON; charset=utf-8' };

test.each<[string, object, new (...args: never[]) => Error, string, attempts: number]>([
  ['an error', { status: 404, headers: json, body: user_error }, UserError, 'FILE_TOO_LARGE', 1],
  ['a bare status', { status: 500 }, UnexpectedError, 'unexpected server response', 1],
  ['no JSON', { body: '<html>' }, OfflineError, 'device is offline', 1],
  ['a failing proxy', { status: 524, times: 3 }, UnexpectedError, 'unexpected server response', 3],
  [
    'the order to change the page',
    { status: 401, headers: { 'x-kestro-change-page': 'login' } },
    UnexpectedError,
    'unexpected server response',
    1,
  ],
])('%s as a reply ends the request', async (_, trouble, type, message, attempts) => {
  order(trouble);
  const options = { timeout: 501, fiber_id: 'mine' };
  const error = await failure(location.post('server://user/hi', {}, null, options));
  expect(error).toBeInstanceOf(type);
  expect(error.message).toBe(message);
  expect(seen.length).toBe(attempts);
  if (!(error instanceof UserError)) expect(error.args.code).toBe('mine');
  // Only the reply without JSON counts as having no connection. The other rows are failures of a
  // server that was reached.
  expect(location.is_online()).toBe(!(error instanceof OfflineError));
});

test('a web page gives up on a request that was first sent 40 minutes ago', async () => {
  // A global `location` makes this look like a web page. In this module the name means the
  // service, so the global one is removed through `globalThis` at the end.
  vi.stubGlobal('location', new URL(server.url));
  // Only the date is faked and stands still until it is set. Timers have to run, or no request
  // would end.
  vi.useFakeTimers({ toFake: ['Date'] });
  const send = (age: number) =>
    location.post('server://user/hi', {}, null, { start_time: Date.now() - age, timeout: 1 });
  // 40 minutes are 2,400,000 ms. One more and `post` throws at once, without giving a promise. At
  // exactly that age the request is still sent, and the millisecond added below rules out a second
  // attempt.
  expect(() => send(2_400_001)).toThrow(OwnerError);
  order({ status: 503 });
  const last_attempt = send(2_400_000);
  vi.setSystemTime(Date.now() + 1);
  const error = await failure(last_attempt);
  expect([error.message, seen.length]).toEqual(['Could not reach server', 1]);
  vi.useRealTimers();
  Reflect.deleteProperty(globalThis, 'location');
});

test('on a computer that has slept for long, a sign-out that is given up holds nobody', async () => {
  vi.stubGlobal('location', new URL(server.url));
  vi.useFakeTimers({ toFake: ['Date'] });
  hurry_silence();
  order({ delay: 60_000 });
  const signing_out = { changes_data: true, timeout: 1, ...signs_out };
  const sign_out = failure(location.post('server://user/hi', {}, null, signing_out));
  // The computer sleeps while the sign-out waits for its reply. When the shortened silence ends,
  // the request is older than 40 minutes.
  vi.setSystemTime(Date.now() + 2_400_001);
  expect((await sign_out).message).toBe('Could not reach server');
  // Its attempt fails, too.
  await new Promise((resolve) => setTimeout(resolve, 50));
  // Would not end if the sign-out that was given up still held back later changes.
  await location.post('server://user/hi', {}, null, { changes_data: true });
  vi.useRealTimers();
  Reflect.deleteProperty(globalThis, 'location');
});

test('a failure elsewhere says what was replied, and nothing of the own server', async () => {
  // The trouble is ordered once, so a second attempt would succeed. That the request fails shows
  // that a full address is asked only once.
  order({ status: 502, body: 'down' });
  const error = await failure(location.get(`${server.url}/user/hi`));
  expect([error.message, location.is_online()]).toEqual(['down', true]);
});

test('an abort ends the request at once, on its way as well as between two attempts', async () => {
  // The first trouble leaves the request waiting for a reply, the second leaves it in a pause of
  // 1000 seconds. After 50 ms it is in that state.
  for (const trouble of [{ delay: 60_000 }, { status: 503, headers: { 'retry-after': '1000' } }]) {
    order(trouble);
    const abort = new AbortController();
    const request = location.post('server://user/hi', {}, null, { abort_signal: abort.signal });
    await new Promise((resolve) => setTimeout(resolve, 50));
    abort.abort();
    // Nothing is awaited after the abort, so the promise must be rejected before `abort` returns.
    expect(request.inspect()).toMatchObject({ reason: new AbortError('Aborted') });
    expect(location.is_online()).toBe(true);
  }
  const late = location.post('server://user/hi', {}, null, { abort_signal: AbortSignal.abort() });
  expect(late.inspect().state).toBe('rejected');
});

test('a stream is read as it arrives', async () => {
  const texts: string[] = [];
  const stream_client = {
    onProgress: () => texts.push('progress'),
    onEnd: () => 'result',
  };
  // This order is for `/user/hi` alone. The reply to the other address is no stream, so its caller
  // gets the bare text and not what `onEnd` gives.
  order({ headers: { 'content-type': 'text/event-stream; charset=utf-8' }, body: 'data: 1' });
  expect(
    await location.post('server://user/apm', { completedTransactions: [] }, null, {
      stream_client,
    }),
  ).toBe('{}');
  expect(await location.post('server://user/hi', {}, null, { stream_client })).toBe('result');
  // One that an earlier test aborted may arrive here.
  expect(seen.slice(-2).map(({ request }) => request.headers.get('accept'))).toEqual(
    Array(2).fill('text/event-stream'),
  );
  expect(texts).toContain('progress');
});

test('whoever waits to be online is called when the server answers again', async () => {
  const waiter = vi.fn(() => expect(location.is_online()).toBe(true));
  location.once_online(waiter);
  expect(waiter).toHaveBeenCalledTimes(1);

  order({ body: 'no JSON' });
  await failure(location.post('server://user/hi'));
  // The outer function is called when the service is online again, so the waiter that it hands
  // over is called right away, and once.
  location.once_online(() => location.once_online(waiter));
  expect(waiter).toHaveBeenCalledTimes(1);
  await location.post('server://user/hi');
  expect(waiter).toHaveBeenCalledTimes(2);
});

test('a computation reads replies as if they were there', async () => {
  const read = () => location.request_synchronous('server://user/hi', 'post', { a: 1 });
  // Reading a reply that isn't there throws an error with a key, and that key is turned when
  // asking again makes sense. Other errors are passed on.
  const key_of = (reader: () => unknown): Key => {
    try {
      reader();
    } catch (signal) {
      if (signal instanceof NotReadyError) return signal.not_ready_key as Key;
      throw signal;
    }
    throw new Error('It was ready');
  };
  const turned = (key: Key) => new Promise<void>((resolve) => WaitFor(key, resolve));

  order({ body: 'first', delay: 50 });
  const first = key_of(read);
  // The same key shows that the second read joins the request under way.
  expect(key_of(read)).toBe(first);
  // Whoever waits for a reply that nobody wants any more has to ask again.
  location.wipe_request_cache('server://user/hi', 'post', { a: 1 });
  await turned(first);
  order({ body: { reply: 'second' } });
  await turned(key_of(read));
  // The first reply comes after 50 ms. By now it has arrived, and must not have replaced the
  // second.
  await new Promise((resolve) => setTimeout(resolve, 60));
  expect(read()).toEqual({ reply: 'second' });

  location.wipe_request_cache('server://user/hi', 'post', { a: 1 });
  order({ status: 400 });
  // A failure turns the key as well, and the next read throws it.
  await turned(key_of(read));
  expect(read).toThrow('unexpected server response');
});

test('whatever the server does, each request ends once and with its last reply', async () => {
  const troubles = [
    { drop: true },
    { cut: true },
    { delay: 20 },
    { status: 502 },
    { status: 503, headers: { 'retry-after': '0' } },
    { status: 404 },
  ];
  const count = Number(process.env.REQUESTS ?? 60);
  // With 60 requests, each of the six troubles is ordered ten times. Whichever attempts arrive
  // next use them up, so a request may meet several.
  for (let i = 0; i < count; i++) order(troubles[i % troubles.length] ?? {});
  const ends = new Map<string, string[]>();
  for (let i = 0; i < count; i++) {
    const fiber_id = `request ${i}`;
    const cb = (error: unknown) => {
      // Appends, so that a callback called twice would leave two outcomes and fail the comparison
      // below.
      ends.set(fiber_id, [...(ends.get(fiber_id) ?? []), error ? 'failed' : 'succeeded']);
    };
    location.post('server://user/hi', {}, cb, { fiber_id, timeout: 1 });
  }
  await new Promise<void>((resolve) => WaitFor(location.open_requests, resolve));
  // Rejections that nobody handles are reported after 100 ms.
  await new Promise((resolve) => setTimeout(resolve, 150));

  // A later entry replaces an earlier one with the same key, which leaves the status of the last
  // attempt.
  const last_replies = new Map(
    seen.map(({ request, status }) => [request.headers.get('x-kestro-fiber-id'), status]),
  );
  expect(ends.size).toBe(count);
  for (const [fiber_id, outcomes] of ends) {
    expect(outcomes).toEqual([last_replies.get(fiber_id) === 200 ? 'succeeded' : 'failed']);
  }
  expect(logged).toEqual([]);
});
