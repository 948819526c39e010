/*
 * Sends requests with http_request_client to the example server, which is started once, and checks
 * the replies that callers get as well as the requests that arrive. A test first calls order to
 * say how the server behaves at /outside, then request to call that address. The server's watch
 * puts what arrives into seen, which is emptied before each test.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { PromiseClass } from '@/u/shared/async/k_async';
import { type RunningServer, startServer } from '../../example/server/server.ts';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import { type HttpRequest, http_request_client } from './http_request';

let server: RunningServer;
let seen: Request[] = [];

beforeAll(async () => {
  // Node has no XMLHttpRequest of its own, so one is put in place before the first request.
  vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
  server = await startServer({ watch: (request) => seen.push(request) });
});
beforeEach(() => {
  seen = [];
});
afterAll(() => server.close());

const order = (trouble: object) => server.misbehave({ path: '/outside', ...trouble });

const request = (more: Partial<HttpRequest> = {}) =>
  http_request_client({ url: `${server.url}/outside`, ...more });

// A success passes through json_stringify, so a plain text gains quotes and escapes. A failure
// keeps its response text: No stays No.
test.each<[string, object, Partial<HttpRequest>, object]>([
  ['JSON comes as its text', { body: { a: 1 } }, {}, { statusCode: 200, body: '{"a":1}' }],
  ['text as a JSON text', { body: 'a "b"' }, { dataType: 'text' }, { body: '"a \\"b\\""' }],
  ['a refusal with what it says', { status: 403, body: 'No' }, {}, { statusCode: 403, body: 'No' }],
  [
    'its head, too',
    { status: 404, headers: { 'X-Left': '5' } },
    {},
    { statusMessage: 'Not Found', headers: { 'x-left': '5' } },
  ],
  ['a lost connection as status 0', { drop: true }, {}, { statusCode: 0, body: '' }],
])('a reply: %s', async (_, misbehaviour, options, expected) => {
  order(misbehaviour);
  expect(await request(options)).toMatchObject(expected);
});

// Without a content type, data becomes JSON and gets the header. A type that starts with
// application/json is kept, and with another type the data goes out untouched. Null means that no
// type was sent.
test.each<[string, Partial<HttpRequest>, string, string | null]>([
  ['a value', { data: { a: 1 } }, '{"a":1}', 'application/json'],
  [
    'a value in its own kind of JSON',
    { data: [1], headers: { 'content-type': 'application/json; v=2' } },
    '[1]',
    'application/json; v=2',
  ],
  [
    'a text of another type',
    { data: 'a=1', headers: { 'Content-Type': 'text/plain' } },
    'a=1',
    'text/plain',
  ],
  ['a body as it stands', { body: '<a/>' }, '<a/>', null],
])('content: %s', async (_, options, body, type) => {
  // It has to be a post: for get and head, data is not turned into JSON.
  await request({ method: 'post', ...options });
  const sent = seen.at(-1);
  expect(await sent?.text()).toBe(body);
  expect(sent?.headers.get('content-type')).toBe(type);
});

test('fields join the query that the address has; the given record stays as it is', async () => {
  // The address has an a already, so a second one must follow it, not replace it. The lone half of
  // a surrogate pair would make encodeURIComponent throw; it has to arrive as the replacement
  // character, %EF%BF%BD.
  const given = { url: `${server.url}/outside?a=1#end`, qs: { a: 2, 'b&': 'ü\ud83d' } };
  await http_request_client(new PromiseClass<HttpRequest>(given));
  expect(new URL(seen[0]?.url ?? '').search).toBe('?a=1&a=2&b%26=%C3%BC%EF%BF%BD');
  expect(given.qs).toEqual({ a: 2, 'b&': 'ü\ud83d' });
});

test('a request is given up when nothing moves for its time, however long it takes', async () => {
  order({ delay: 200 });
  expect(await request({ timeout: 50 })).toEqual({
    statusCode: 0,
    body: 'Nothing was received for 50 ms',
  });
});

// Node's setTimeout turns a delay above 2147483647 into 1 ms, so the huge limit, passed on as it
// is, would end the request before its 50 ms are over. The 404 proves that a reply came: a request
// given up has status 0.
test.each([0, Number.MAX_SAFE_INTEGER])(
  'a request with a time of %d is waited for',
  async (timeout) => {
    order({ delay: 50 });
    expect((await request({ timeout })).statusCode).toBe(404);
  },
);
