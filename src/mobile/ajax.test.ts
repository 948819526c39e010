/*
 * Runs `ajax` against a running example server, with `NodeXMLHttpRequest` put in the place of the
 * global one. A test orders how the server shall misbehave, sends a request and awaits `outcome`,
 * which makes one promise of the two kinds of callback. What reaches the server is gathered in
 * `seen`, emptied before each test, so that headers and bodies can be compared afterwards.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type RunningServer, startServer } from '../../example/server/server.ts';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import { type AjaxOptions, type AjaxRequest, ajax } from './ajax';

let server: RunningServer;
let seen: Request[] = [];

beforeAll(async () => {
  // Early enough although `ajax` is already imported: it looks the global up at each call, not
  // when its module loads.
  vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
  server = await startServer({ watch: (request) => seen.push(request) });
});
beforeEach(() => {
  seen = [];
});
afterAll(() => server.close());

/**
 * Resolves for a failure too, under `failed` instead of `value`, so a test compares either ending
 * with `toEqual` and needs no catch.
 */
const outcome = (request: AjaxRequest) =>
  new Promise((resolve) => {
    request
      .done((value, status) => resolve({ value, status }))
      .fail((_, status, error_text) => resolve({ failed: status, error_text }));
  });

const order = (trouble: object) => server.misbehave({ path: '/user/hi', ...trouble });

// A row holds its name, the server's behaviour, the options and the outcome. Status 304 counts as
// a success at first, but its empty text doesn't parse as JSON, hence a failure with status 304.
// The last two rows get no `load` event, so `loadend` settles them with status 0.
test.each<[string, object, AjaxOptions, object]>([
  ['JSON', { body: { a: [1] } }, {}, { value: { a: [1] }, status: 200 }],
  ['text', { body: '{"a"' }, { dataType: 'text' }, { value: '{"a"', status: 200 }],
  ['a body that is no JSON', { body: '{"a"' }, {}, { failed: 200, error_text: 'Parse error' }],
  ['nothing new, without a body', { status: 304 }, {}, { failed: 304, error_text: 'Parse error' }],
  ['a failure', { status: 418 }, {}, { failed: 418, error_text: "I'm a Teapot" }],
  ['a dropped connection', { drop: true }, {}, { failed: 0, error_text: '' }],
  ['a reply cut short', { cut: true, body: 'abcdef' }, {}, { failed: 0, error_text: '' }],
])('%s', async (_, misbehaviour, options, expected) => {
  order(misbehaviour);
  expect(await outcome(ajax(`${server.url}/user/hi`, { type: 'post', ...options }))).toEqual(
    expected,
  );
});

test('an aborted request fails with status 0', async () => {
  order({ delay: 50 });
  const request = ajax({ url: `${server.url}/user/hi`, type: 'post' });
  // The delay keeps the reply from coming before the abort. The callbacks are added only
  // afterwards and still hear of it, since the outcome is kept in a promise.
  request.abort();
  expect(await outcome(request)).toEqual({ failed: 0, error_text: '' });
});

test('callbacks run in order, once each, and late ones too', async () => {
  // `outcome` adds its own callback after the first two, so both have run once it resolves. The
  // third joins a promise that is settled already, and the second `outcome` waits behind it in the
  // same way.
  const order_of_calls: number[] = [];
  const request = ajax(`${server.url}/user/hi`, { type: 'post' });
  request.done(() => order_of_calls.push(1)).done(() => order_of_calls.push(2));
  await outcome(request);
  request.done(() => order_of_calls.push(3));
  await outcome(request);
  expect(order_of_calls).toEqual([1, 2, 3]);
});

test('a content type among the headers replaces the option, and an empty text is no body', async () => {
  const options = { type: 'post', contentType: 'text/plain', headers: { 'X-A': '1' }, data: '' };
  await outcome(ajax(`${server.url}/user/hi`, options));
  const headers = { 'Content-Type': 'text/csv' };
  // The new `headers` replace the whole earlier record, which is why `x-a` is null in the second
  // request.
  await outcome(ajax(`${server.url}/user/hi`, { ...options, headers, data: 'a,b' }));
  expect(seen.map(({ headers }) => [headers.get('content-type'), headers.get('x-a')])).toEqual([
    ['text/plain', '1'],
    ['text/csv', null],
  ]);
  expect(await Promise.all(seen.map((request) => request.text()))).toEqual(['', 'a,b']);
});
