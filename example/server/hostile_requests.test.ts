/*
 * Sends one running server what no proper client would: junk, bodies that are too large or never
 * end, and connections that break the rules. Sound requests stand in tables at the top; tests
 * spoil or enlarge them and look at the status, the processor time or the memory. Many tests end
 * by asking whether the server still answers, as a refusal alone does not show that. The tests
 * share the server, so what they write goes to databases and ids of their own.
 */
import { once } from 'node:events';
import { request } from 'node:http';
import { connect } from 'node:net';
import { PassThrough } from 'node:stream';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterAll, expect, test } from 'vitest';
import { WebSocket as Reader } from 'ws';
import { NotificationTopic, SearchNotificationTopic } from '../../src/constants/notifier_topics.ts';
import { encipher } from '../../test/encipher.ts';
import { call } from '../../test/server_world.ts';
import { definition } from '../app/definition.ts';
import { number_of } from '../app/version_number.ts';
import { read_request } from './incoming.ts';
import { startServer } from './server.ts';

/**
 * It has to run before the tables below are made: one of the bodies holds an upload token that it
 * gives out.
 */
const server = await startServer({ for_tests: true });
afterAll(() => server.close());

/**
 * A redirect is handed back as it is, so that its own status is seen and not that of the page
 * behind it.
 */
const post = (path: string, body: BodyInit, headers = {}) =>
  fetch(server.url + path, { method: 'POST', body, headers, redirect: 'manual' });
/**
 * Takes finished text, so that a test can send what would be costly or impossible to build as an
 * object first.
 */
const ask_text = (command: string, json: string) =>
  post(`/elasticsearch/${command}`, JSON.stringify(encipher(json)));
/**
 * The body comes last and may name another version.
 */
const ask = (command: string, body: object) =>
  ask_text(command, JSON.stringify({ app_version: 'live', ...body }));
/**
 * Asks over a new request, which tells a server that dropped one connection from one that is gone.
 */
const is_alive = async () => (await post('/user/hi', '{}')).status === 200;

/** Some workflow of the app, with the view that it belongs to. */
const [view, item_id = ''] = Object.values(definition.mobile_views ?? {}).flatMap(
  ({ id, workflows = {} }) => Object.keys(workflows as object).map((key) => [id, key]),
)[0] ?? [''];

const find = {
  type: 'custom.book',
  constraints: [{ key: 'a', constraint_type: 'equals', value: 1 }],
};
const search = {
  ...find,
  from: 0,
  n: 2,
  columns: ['a'],
  extra: { lookup: ['a'] },
  sorts_list: [{ sort_field: 'a', descending: true }],
};
const aggregate = { ...find, aggregate: { fns: [{ n: 'sum', field: 'a' }] } };
/**
 * From 0 to 9 in steps of 3 there are only a few groups. A later test raises the end alone to
 * 1e10, which makes more than three billion.
 */
const grouping = {
  message: 'a',
  fn: 'bucket',
  start: 0,
  end: 9,
  interval: 3,
  timezone_string: 'UTC',
};
/** What apps ask of the database, by the command. */
const commands: Record<string, object> = {
  get: { id: 'a' },
  mget: { ids: ['a'] },
  search,
  msearch: { searches: [search] },
  aggregate,
  maggregate: { aggregates: [aggregate] },
  group_by: {
    ...find,
    groupings: [grouping],
    aggregations: [{ fn: 'sum', message: 'a' }],
    last: [3],
    n: 2,
  },
  bulk_watch: { searches: [find] },
  modify: {
    data: { type: 'custom.book', items: [{ id: 'a', changes: { 0: { key: 'a', value: 1 } } }] },
  },
};
const app = { appname: definition._id };
const edit = { path_array: ['junk', 'a'], body: { a: 1 } };
const place = { request_type: 'timezone', latitude: 52.5, longitude: 13.4, timestamp: 1 };
/** What apps send to every other address that takes something. */
const bodies: Record<string, object> = {
  '/workflow/start': {
    calls: [call(item_id, { page_id: view, element_id: view })],
    wait_for: [],
    timezone_string: 'UTC',
    app_last_change: String(number_of(definition)),
  },
  '/apiservice/doapicallfromserver': {
    service_name: 'catalogue',
    call_name: 'find',
    timezone_string: 'UTC',
    prev: null,
    properties: { number: '1' },
    call_location: {
      _raw: { '%x': 'CurrentUser' },
      current_eval_node: 'mobile_views',
      page_id: view,
    },
    serialized_context: { client_state: { values: {}, element_state: {}, other_data: {} } },
    app_last_change: String(number_of(definition)),
  },
  '/fileupload/getpresignedurls': {
    file_names: ['a'],
    file_sizes: [1],
    content_types: ['text/plain'],
    token: server.upload_token(),
  },
  '/fileupload/geturl': {
    name: 'a',
    size: 1,
    content_type: 'text/plain',
    attach_to: 'a',
    serialized_context: { element_id: 'page_file' },
  },
  '/fileupload': { name: 'a', contents: 'aGk=', attach_to: 'a', type: 'text/plain' },
  '/appeditor/load_multiple_paths/*': { path_arrays: [['settings', 'a']] },
  '/appeditor/write': {
    v: 1,
    ...app,
    app_version: 'test',
    changes: [edit, { type: 'id_counter', value: 9 }],
  },
  '/appeditor/save_local': { ...app, changes: [edit], id_counter: 9 },
  '/appeditor/check_count': { ...app, browser_id: '1' },
  '/appeditor/set_count': { ...app, count: 9 },
  '/appeditor/get_versions': app,
  '/user/hi': {},
  '/user/m/realtime_update': {},
  '/user/m/gmap': { appname: 'a', mode: 'run', first: 'yes' },
  '/user/apm': { completedTransactions: [{}] },
  '/bug/client_log': { level: 'info', message: 'a', data: {} },
  '/api/1.1/mobile/update-user-device': { token: 'a', oldToken: 'b', type: 'ios' },
  '/api/1.1/mobile/browser-login': {},
  '/log_in': {},
  '/api/1.1/geolocation/google_proxy': place,
  '/api/1.1/places': place,
  '/api/1.1/workflow/*': { a: 1 },
  '/misbehave': { path: '/nowhere', times: 1, status: 503, headers: { a: 'b' } },
  '/publish': { runtimeVersion: 'none', jsonAsset: {}, jsonMetadata: { timestamp: 1 } },
  '/storage': {},
};

/**
 * The last one is parsed because a literal would set the object's prototype, and nothing of it
 * would be left in the JSON. Parsed, "__proto__" is a member like others and is sent.
 */
const junk = [
  null,
  -1,
  1e99,
  '',
  'x',
  '../..',
  {},
  [],
  [[]],
  { length: 1e9 },
  JSON.parse('{"__proto__":{"length":1}}'),
];

/** The body with junk in the place of each of its members, at every depth. */
function* spoilt(body: unknown): Generator<unknown> {
  // Junk first replaces the whole, then each member is left out, then spoilt in the same way. { a:
  // 1 } gives 23 bodies: 11 pieces of junk, {}, and 11 with junk as a.
  yield* junk;
  if (typeof body !== 'object' || body === null) return;
  for (const key of Object.keys(body)) {
    // A list that loses a member this way becomes an object: ['a', 'b'] without its first is { 1:
    // 'b' }. So the server also meets objects where it expects lists.
    const { [key]: member, ...others } = body as Record<string, unknown>;
    yield others;
    for (const one of spoilt(member)) {
      // Both ways copy, so the body stays whole for the next round, and a list stays a list.
      yield Array.isArray(body) ? body.with(Number(key), one) : { ...body, [key]: one };
    }
  }
}

test('no junk stops the server, holds it up or makes it fail', async () => {
  // The commands of the database are left out here, as they have a table of their own.
  const paths = server.paths.filter((path) => /^POST (?!\/elasticsearch)/.test(path));
  // An address that is added to the server fails here until it gets a sound body above; without
  // one it would go untested.
  expect(
    Object.keys(bodies)
      .map((path) => `POST ${path}`)
      .sort(),
  ).toEqual(paths.sort());
  // Each address also gets a lone brace, which is no JSON at all. What goes to the database is
  // enciphered after it is spoilt, so the junk arrives inside a readable envelope.
  const requests = [
    ...Object.entries(bodies).flatMap(([path, body]) =>
      ['{', ...[...spoilt(body)].map((one) => JSON.stringify(one))].map((text) => ({ path, text })),
    ),
    ...Object.entries(commands).flatMap(([command, body]) =>
      [...spoilt({ app_version: 'live', temp_db: 'junk', ...body })].map((one) => ({
        path: `/elasticsearch/${command}`,
        text: JSON.stringify(encipher(one)),
      })),
    ),
  ];
  // The app's runtime is built when it is first needed.
  const workflow_start = '/workflow/start';
  // Sent unspoilt and before any measuring: the building would otherwise count for the first
  // batch. Its success also shows that the body is sound, so that spoilt ones are not refused for
  // some other reason.
  const reply = await post(workflow_start, JSON.stringify(bodies[workflow_start]));
  expect(JSON.stringify(await reply.json())).toContain('"outcome":"success"');
  const cookie = server.author();
  // Gathered and compared at the end, so that one run shows every request that failed.
  const failures: unknown[] = [];
  // Of the processor: a busy machine makes none of them longer.
  const turns: number[] = [];
  // Twenty at a time, taken from the end until none are left. The next batch waits for the whole
  // of this one, so each measure belongs to one batch.
  while (requests.length) {
    const start = process.cpuUsage();
    await Promise.all(
      requests.splice(-20).map(async ({ path, text }) => {
        const address = path.replace('*', `${definition._id}/test`);
        const { status } = await post(address, text, { cookie });
        // A refusal is a good answer to junk; only 500 and above means that the server itself
        // failed.
        if (status >= 500) failures.push([path, status, text.slice(0, 500)]);
      }),
    );
    const { user, system } = process.cpuUsage(start);
    turns.push(user + system);
  }
  expect(failures).toEqual([]);
  // Compared with the sum and not with a fixed time, which would depend on the machine. If one
  // request kept the processor busy for long, its batch alone would come to a third of everything.
  expect(Math.max(...turns)).toBeLessThan(turns.reduce((sum, one) => sum + one) / 3);
  // Watched searches are asked at every write.
  server.write([{ id: 'new', type: 'custom.book', changes: { title_text: 'Emma' } }], 'junk');
  expect(await is_alive()).toBe(true);
});

/**
 * nested(2) is one "or" within another, the inner one empty. Repeating text reaches a depth at
 * which turning an object into JSON could overflow the stack.
 */
const nested = (depth: number) =>
  `${'{"constraint_type":"or","opts":['.repeat(depth)}${']}'.repeat(depth)}`;

test.each<[string, () => Promise<Response>, status: number]>([
  [
    'a list with billions of groups',
    () => ask('group_by', { ...commands.group_by, groupings: [{ ...grouping, end: 1e10 }] }),
    400,
  ],
  [
    'a request for 1000 searches',
    () => ask('msearch', { searches: Array(1000).fill(search) }),
    400,
  ],
  [
    'a search for 20,000 fields',
    () => ask('search', { ...search, columns: Array(20_000).fill('a') }),
    400,
  ],
  [
    'a search with 10,000 constraints',
    () => {
      // A hundred groups of a hundred: no single list is long, so only a count through all levels
      // comes to 10,000.
      const group = { constraint_type: 'or', opts: Array(100).fill(find.constraints[0]) };
      return ask('search', { ...search, constraints: Array(100).fill(group) });
    },
    400,
  ],
  [
    'a workflow that waits for 100,000 others',
    () => {
      const wait_for = Array(100_000).fill({ server_call_id: 'a', action_id: 'a' });
      return post('/workflow/start', JSON.stringify({ ...bodies['/workflow/start'], wait_for }));
    },
    400,
  ],
  [
    'a device whose kind is 95 MB long',
    () => post('/api/1.1/mobile/update-user-device', `{"token":"a","type":"${'a'.repeat(95e6)}"}`),
    400,
  ],
  ['a body of more than 100 MB', () => post('/user/apm', Buffer.alloc(100_000_001)), 413],
  ['a body of a million records', () => post('/user/apm', `[${'{},'.repeat(1e6)}0]`), 413],
  ['an enciphered one', () => ask_text('search', `[${'{},'.repeat(1e6)}0]`), 413],
  [
    'a form with 10,000 fields behind a quote',
    () => {
      const login = `/api/1.1/mobile/browser-login?redirect_uri=${server.url}`;
      return post(login, `"${'&a'.repeat(10_000)}`);
    },
    400,
  ],
  [
    'a page of another site',
    () => post('/user/hi', '{}', { origin: 'https://elsewhere.example' }),
    403,
  ],
  [
    'a search that is nested without end',
    () => ask_text('search', `{"type":"user","n":1,"constraints":[${nested(20_000)}]}`),
    400,
  ],
  ['an address that can not be read', () => fetch(`${server.url}/covers/%`), 400],
])('%s is refused', async (_, request, status) => {
  expect((await request()).status).toBe(status);
});

test('what is written in a text weighs nothing', async () => {
  // About the same braces and commas as in the refused body of a million records, but within one
  // string. The quotes are escaped when sent; whoever took one for the end of the text would count
  // records here.
  const text = '"{},'.repeat(1e6);
  const reply = await post('/user/apm', JSON.stringify({ completedTransactions: [text] }));
  expect(reply.status).toBe(200);
});

test('of what is asked together the server holds one answer, however large all of them are', async () => {
  // Asked for a thousand times below, it comes to five billion characters.
  const changes = { title_text: 'a'.repeat(5e6) };
  server.write([{ id: 'large', type: 'custom.book', changes }], 'junk');
  // Nobody could hold so long a text.
  const reply = await ask('mget', { temp_db: 'junk', ids: Array(1000).fill('large') });
  // The status arrives before the body has been read. The rest is then given up, as the test needs
  // only the beginning.
  expect(reply.status).toBe(200);
  await reply.body?.cancel();
  expect(await is_alive()).toBe(true);
});

/**
 * What is in "more" changes the call, what is in "told" the request around it; both come last and
 * win. The reply has the outcome under the call's id.
 */
const start = async (server_call_id: string, wait_for: object[] = [], more = {}, told = {}) => {
  const calls = [call(item_id, { page_id: view, element_id: view, server_call_id, ...more })];
  const body = { ...bodies['/workflow/start'], calls, wait_for, ...told };
  return (await post('/workflow/start', JSON.stringify(body))).json();
};

test('who waits for thousands of calls costs nothing while others work', async () => {
  let calls = 0;
  /** Of the processor, for some calls of somebody else. */
  const cost = async () => {
    const begin = process.cpuUsage();
    for (let at = 0; at < 5; at++) await start(`call${calls++}`);
    const { user, system } = process.cpuUsage(begin);
    return user + system;
  };
  // Finished before anybody waits for it, so that nearly all entries in the long lists below are
  // already met.
  await start('done');
  // The first round is not counted: code that has just begun to run is slower and would make the
  // comparison too mild.
  await cost();
  const alone = await cost();
  const wait_for = ['done', 'last'].map((server_call_id) => ({ server_call_id, action_id: 'a' }));
  // 9999 entries for the finished call and one for a call that has not come: each of the 20
  // requests has to go on waiting because of its very last entry.
  const thousands = [...Array(9999).fill(wait_for[0]), wait_for[1]];
  // Not awaited here: no answer can come before the call "last" is made.
  const waiting = Array.from({ length: 20 }, (_, at) => start(`waiting${at}`, thousands));
  // They have to arrive first.
  await expect.poll(cost).toBeLessThan(10 * alone);
  await start('last');
  for (const [at, reply] of (await Promise.all(waiting)).entries()) {
    expect(reply[`waiting${at}`]).toMatchObject({ outcome: 'success' });
  }
});

test('who waits for a call takes no more room than his request', async () => {
  // The collector's function appears only in contexts made after the flag is set, which is why it
  // is fetched from a new one.
  setFlagsFromString('--expose-gc');
  const collect: () => void = runInNewContext('gc');
  // Collects first, so that only what is still in use is counted.
  const used = () => {
    collect();
    return process.memoryUsage().heapUsed;
  };
  const text = `[${'{},'.repeat(200_000)}0]`;
  const before_one = used();
  // The measure for the test: 200,000 parsed objects take far more room than their 600 kB of text.
  // They are sent below, so they stay in use and are part of both counts.
  const current_wf_params = { list: JSON.parse(text) };
  const one = used() - before_one;

  const before = used();
  const tokens = ['1', '2', '3'];
  const waiting = tokens.map((token) => {
    const wait_for = [{ server_call_id: 'late', action_id: 'a' }];
    const push_notification_token = { token, type: 'ios' };
    return start(`patient${token}`, wait_for, { current_wf_params }, { push_notification_token });
  });
  // The server lists the devices it has heard of. Once all three tokens are there, the requests
  // have been read and are waiting; measured sooner, the memory would show nothing.
  const heard = async () => Object.keys(await (await fetch(`${server.url}/devices`)).json());
  await expect.poll(heard).toEqual(expect.arrayContaining(tokens));
  // Three who wait have to fit into less than one parsed list, so none of them may keep his.
  expect(used() - before).toBeLessThan(one);
  await start('late');
  await Promise.all(waiting);
});

test('of bodies that never end the largest gives way, and the others are read', async () => {
  const piece = Buffer.alloc(1_000_000);
  // Calls the reader directly with a stream dressed as a request. The high mark lets the stream
  // take all pieces at once, and they share one buffer, so the test itself needs little memory.
  const send = (pieces: number) => {
    const content = new PassThrough({ highWaterMark: 2 ** 30 });
    for (let at = 0; at < pieces; at++) content.write(piece);
    const incoming = { headers: { host: 'a' }, socket: {}, method: 'POST', url: '/user/hi' };
    const request = read_request(Object.assign(content, incoming) as never);
    return { content, request };
  };
  // 687 MB together, though each is below the 100 MB at which a single body is refused. Only the
  // sum can make one give way.
  const all = [99, 98, 98, 98, 98, 98, 98].map(send);
  // Nothing left in the streams means that the reader has taken it all. Ending them sooner could
  // let some finish before the others had arrived.
  await expect.poll(() => all.every(({ content }) => !content.readableLength)).toBe(true);
  for (const { content } of all) content.end();
  const replies = await Promise.allSettled(all.map(({ request }) => request));
  // The replies are in the order of the sizes above: the one of 99 MB is refused, the six of 98 MB
  // are read.
  expect(replies.map((one) => (one.status === 'rejected' ? one.reason.status : 200))).toEqual([
    503,
    ...Array(6).fill(200),
  ]);
});

test('a site that gives this machine a name of its own gets nothing that is for its developer', async () => {
  const order = request(`${server.url}/misbehave`, {
    method: 'POST',
    headers: { host: 'a.example' },
  });
  // Had the order been taken, /user/hi would answer 503. So the question after it shows not only a
  // living server but also that nothing was set up.
  order.end('{"path":"/user/hi","status":503}');
  const [{ statusCode }] = await once(order, 'response');
  expect([statusCode, await is_alive()]).toEqual([403, true]);
});

test('a connection hears of 50,000 things, and messages are not endless', async () => {
  const socket = new WebSocket(`${server.url.replace('http', 'ws')}/notifier`);
  const heard: string[] = [];
  socket.onmessage = ({ data }) => {
    const { topic } = JSON.parse(data);
    if (topic) heard.push(topic[2]);
  };
  await once(socket, 'open');
  // Ids are the numbers themselves, so what is heard tells which place in the row a topic had.
  const topics = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, at) => [
      [NotificationTopic, 'x_test', `${from + at}`],
      0,
    ]);
  for (let at = 0; at < 60_000; at += 10_000) socket.send(JSON.stringify(topics(at, at + 10_000)));
  // Known topics may be sent again.
  const write = () =>
    server.write(
      ['1', '49999', '50000'].map((id) => ({ id, type: 'custom.book', changes: {} })),
      'test',
    );
  // Written anew at each try, as the topics may not have arrived yet. 49999 is the 50,000th,
  // counted from 0, and the last that is heard; 50000 is the first beyond.
  await expect.poll(() => write() && heard.includes('49999')).toBe(true);
  expect(heard).not.toContain('50000');
  // Ten times as many topics in one message as before. Code 1009 stands for a message that is too
  // big.
  socket.send(JSON.stringify(topics(0, 100_000)));
  const [{ code }] = await once(socket, 'close');
  expect([code, await is_alive()]).toEqual([1009, true]);
});

test('who asks and never reads what he is told is left', async () => {
  const socket = new Reader(`${server.url.replace('http', 'ws')}/notifier`);
  await once(socket, 'open');
  // The socket stays open but takes nothing more in, so answers pile up on the way. The built-in
  // WebSocket can not pause, hence the other one.
  socket.pause();
  const unknown = Array.from({ length: 1000 }, (_, at) => [
    [SearchNotificationTopic, `${at}`.padEnd(900)],
    0,
  ]);
  // The network holds some of it.
  const is_over = () => {
    // Sent again at each try until the connection is given up, since buffers on the way take an
    // unknown amount first.
    socket.send(JSON.stringify(unknown));
    return socket.readyState !== Reader.OPEN;
  };
  await expect.poll(is_over, { interval: 5, timeout: 30_000 }).toBe(true);
  expect(await is_alive()).toBe(true);
});

test('what is no WebSocket frame ends its connection, and nothing else', async () => {
  const { hostname, port } = new URL(server.url);
  // A bare connection, because a WebSocket client would mask its frames and could not send a wrong
  // one.
  const socket = connect(Number(port), hostname);
  const lines = ['GET /notifier HTTP/1.1', 'Host: a', 'Connection: Upgrade', 'Upgrade: websocket'];
  const key = ['Sec-WebSocket-Version: 13', 'Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ=='];
  // The two empty strings give the blank line that ends the head.
  socket.write([...lines, ...key, '', ''].join('\r\n'));
  // The answer to the upgrade has to come first; from then on the bytes are read as frames. The
  // next three are a whole text frame with one letter, "a", and no mask bit.
  await once(socket, 'data');
  // A client has to mask what it sends.
  socket.write(Buffer.from([0x81, 0x01, 0x61]));
  await once(socket, 'close');
  expect(await is_alive()).toBe(true);
});
