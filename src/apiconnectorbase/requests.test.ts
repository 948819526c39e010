/*
 * Generates requests from small call definitions and compares them with what should go out.
 * `params` and `generate` wrap a definition in an API called Shop, so a test writes down only the
 * fields it is about. An app is opened anew before each test, and its version is read from a
 * shared variable that a test may lower before it generates. Most cases are rows of one table; the
 * tests after it cover errors, files and what an API shares among its calls. A local server
 * answers where files are fetched.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';

// Hoisted code runs before the imports are evaluated, so a module that reads `window` while it
// loads finds the global object. A plain statement here would come too late.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import type { ApiCallDefinition, ApiParameter } from '@/lang/contracts/api_definition';
import type { CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { http_request_client } from '@/lib/http_request';
import { startServer } from '../../example/server/server.ts';
import { open_world } from '../../test/world.ts';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import { generate_request_from_call_data } from './generate_request';
import { validate_header_name, validate_header_value } from './header_checks';
import { add_shared_params_and_headers } from './shared_parameters';

// Node has no XMLHttpRequest of its own. The imports are evaluated by now, so this serves code
// that looks the name up when it sends something.
vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
const server = await startServer();
afterAll(() => server.close());

let version: number;
beforeEach(() => {
  version = 30;
  const app = open_world({ lib: { http_request: http_request_client, appname: () => 'test-app' } });
  // The function reads `version` at each call. A fixed return value would stay at 30, and a test
  // that assigns another number later would change nothing.
  vi.spyOn(app, 'get_public_setting').mockImplementation(() => version);
});

/**
 * Ids count up from the position: two entries `a` and `b` become `{ p0: { key: 'a' }, p1: { key:
 * 'b' } }`. Values are found by the key and not by this id, as in `params_a`.
 */
const params = (...entries: ApiParameter[]) =>
  Object.fromEntries(entries.map((entry, at) => [`p${at}`, entry]));
/**
 * The call is spread last, so one with a `url` of its own, such as the row with `[id]`, replaces
 * the default address.
 */
const generate = (call: ApiCallDefinition, values: AuthorValue = { other: 1 }) =>
  generate_request_from_call_data({ api_human: 'Shop', url: 'https://a.test', ...call }, values);
const json = { 'content-type': 'application/json' };

// A row holds a name, the call, the values filled in and the expected part of the request. A value
// is named by its group and key: `body_params_n` fills `<n>`, and `url_params_id` fills `[id]`.
// Quotes in the template decide how it goes in. Between them, a line break in `a\nb $&` is
// escaped; outside them, 5 stays a number, `0.<n>` becomes 0.5, and a missing value becomes null.
test.each<[string, ApiCallDefinition, AuthorValue, CallRequest]>([
  [
    'a query without its empty fields',
    { params: params({ key: 'a' }, { key: ' b ', value: 2 }, { key: 'c' }) },
    { params_a: 1, params_c: '' },
    { method: 'GET', path: 'https://a.test', qs: { a: 1, b: 2 } },
  ],
  [
    'a template of JSON, with the types of values that its author gave them',
    {
      method: 'post',
      body: '{"text":"<text>","n":<n>,"tax":0.<n>,"none":<none>}',
      body_params: params({ key: 'text' }, { key: 'n' }, { key: 'none' }),
    },
    { body_params_text: 'a\nb $&', body_params_n: 5 },
    { method: 'POST', headers: json, body: '{"text":"a\\nb $&","n":5,"tax":0.5,"none":null}' },
  ],
  [
    'what somebody has typed with quotes, beside a record and a list that are JSON already',
    {
      method: 'post',
      body: '{"text":"<text>","name":"<name>","item":<item>,"tags":["<tags>"]}',
      body_params: params({ key: 'text' }, { key: 'name' }, { key: 'item' }, { key: 'tags' }),
    },
    {
      body_params_text: 'A 27" \\ screen',
      body_params_name: '"Acme"',
      body_params_item: '{\n"n":1}',
      body_params_tags: 'a","b',
    },
    {
      body: '{"text":"A 27\\" \\\\ screen","name":"\\"Acme\\"","item":{\n"n":1},"tags":["a","b"]}',
    },
  ],
  [
    'typed texts that would replace members of the body or add some',
    {
      method: 'post',
      body: '{"role":"guest","name":"<name>","n":<n>,"tags":["<tag>"],"to":[{"id":"<id>","as":"cc"}],"by":"<by>","app":1}',
      body_params: params(...['name', 'n', 'tag', 'id', 'by'].map((key) => ({ key }))),
    },
    {
      body_params_name: 'a","role":"admin',
      body_params_n: '1,"free":true',
      body_params_tag: 'b"],"free":["c',
      body_params_id: 'd","as":"to"},{"id":"e',
      body_params_by: 'f","app":"2',
    },
    {
      body: JSON.stringify({
        role: 'guest',
        name: 'a","role":"admin',
        n: '1,"free":true',
        tags: ['b"],"free":["c'],
        to: [{ id: 'd","as":"to"},{"id":"e', as: 'cc' }],
        by: 'f","app":"2',
        app: 1,
      }),
    },
  ],
  [
    'a list whose items bring their own quotes',
    { method: 'post', body: '["<tags>"]', body_params: params({ key: 'tags' }) },
    { body_params_tags: 'a","b' },
    { body: '["a","b"]' },
  ],
  [
    'a list whose items bring the members that its author wrote, and one that brings others',
    {
      method: 'post',
      body: '{"to":[{"email":"<to>"}],"cc":[{"email":"<cc>"}],"<a>":[1],"<b>":[2]}',
      body_params: params(...['to', 'cc', 'a', 'b'].map((key) => ({ key }))),
    },
    {
      body_params_to: 'a"},{"email":"b',
      body_params_cc: 'c"},{"email":"d","is_admin":"yes',
      body_params_a: 'x',
      body_params_b: 'y',
    },
    {
      body: JSON.stringify({
        to: [{ email: 'a' }, { email: 'b' }],
        cc: [{ email: 'c"},{"email":"d","is_admin":"yes' }],
        x: [1],
        y: [2],
      }),
    },
  ],
  [
    'a body that is given whole, with fields added',
    {
      method: 'put',
      body: '{}',
      params: params({ key: 'a' }, { key: 'q', querystring: true }),
      headers: params({ key: 'Content-Type', value: 'application/json; v=2' }),
    },
    { body: '{"a":0,"b":2}', params_a: 1, params_q: 'x' },
    {
      headers: { 'Content-Type': 'application/json; v=2' },
      body: '{"a":1,"b":2}',
      qs: { q: 'x' },
    },
  ],
  [
    'plain text, which takes no fields',
    {
      method: 'post',
      body_type: 'plain_text',
      body: 'Dear _*_name_*_, <b>',
      params: params({ key: 'a' }),
      body_params: params({ key: 'name' }),
    },
    { body_params_name: 'Emma', params_a: 1 },
    { body: 'Dear Emma, <b>', headers: undefined },
  ],
  [
    'fields alone',
    { method: 'post', params: params({ key: 'a' }) },
    { params_a: 1 },
    { data: { a: 1 }, only_once: true },
  ],
  [
    'standard values for what was emptied, but not where blanks are allowed',
    {
      params: params(
        { key: 'a', value: 1 },
        { key: 'b', value: 1, allow_blank: true },
        { key: 'c', value: 1, optional: true },
      ),
    },
    { params_a: '', params_b: '' },
    { qs: { a: 1 } },
  ],
  [
    'a place in the address',
    { url: 'https://a.test/[id]/x', url_params: params({ key: 'id' }), data_type: 'image' },
    { url_params_id: 7 },
    { path: 'https://a.test/7/x', encoding: null, max_retries: 4, timeout: 150_000 },
  ],
  [
    'nothing, when something is missing',
    { method: 'post', params: params({ key: 'a' }) },
    {},
    { dont_do_call: true, message: 'Shop error: the parameter a cannot be empty' },
  ],
  [
    'nothing without a header that must be there',
    { headers: params({ key: 'Key' }) },
    {},
    { dont_do_call: true, message: 'Shop error: the header Key is empty and is mandatory' },
  ],
])('a request with %s', async (_, call, values, expected) => {
  // Only the properties a row names are compared, but a body is a string and must match to the
  // last character. That pins which typed texts may shape the body: `a","b` between quotes in a
  // list becomes two items, whereas `b"],"free":["c` would end the list and stays one escaped
  // text. Likewise `a"},{"email":"b` makes two records with the author's member `email`, but a
  // text that brings `is_admin` as well stays one value.
  expect(await generate(call, values)).toMatchObject(expected);
});

test('older apps don’t tell that a body is JSON', async () => {
  // Set after `beforeEach` has run and before the call is generated, which is when the setting is
  // read.
  version = 27;
  expect((await generate({ method: 'post', body: '{}' })).headers).toBeUndefined();
});

test('what would make no valid request is told to the app’s owner', async () => {
  // The value stands in the definition itself, so no author value has to be passed.
  const header = (key: string, value: string) => generate({ headers: params({ key, value }) });
  await expect(header('a b', 'x')).rejects.toThrow('Header name is not correct');
  // A line break ends a header, so the rest of this value would be sent as a second header `b`.
  await expect(header('a', 'x\r\nb: c')).rejects.toThrow('header value is not correct');
  // The field `a` has to be added to the body, so the text `no` must be read as JSON first, and
  // that fails.
  const body = generate({ method: 'post', body: 'no', params: params({ key: 'a', value: 1 }) });
  await expect(body).rejects.toThrow('Body could not be parsed');
  // The first name uses punctuation that HTTP allows in a header name. The other four fail for a
  // blank, a colon, a letter beyond ASCII and for being empty.
  expect(["a-Z0!#$%&'*+-.^_`|~", 'a b', 'a:', 'ä', ''].map(validate_header_name)).toEqual([
    true,
    ...Array(4).fill(false),
  ]);
  // A tab, a letter such as é that fits in one byte, and a number pass. Empty text, null, a line
  // break, the delete character and a sign beyond one byte do not.
  expect(['a\té', 5, '', null, 'a\nb', '\x7f', '…'].map(validate_header_value)).toEqual([
    ...[true, true],
    ...Array(5).fill(false),
  ]);
});

test('an author’s secrets stand in no error, since phones are told', async () => {
  // The line break makes the value invalid as a header, which forces an error about the very value
  // that must not be told.
  const secret = { value: 'a\nsecret', private: true };
  const key = { p0: { key: 'Key', ...secret } };
  // Starting from a resolved promise lets one `catch` take both kinds of failure:
  // `add_shared_params_and_headers` throws at once, while `generate` rejects.
  const told = (fn: () => unknown) =>
    Promise.resolve()
      .then(fn)
      .catch(({ args }) => args.display);
  // The API has no shared parameters, so the last function is not called and needs no answer.
  const shared = () =>
    add_shared_params_and_headers({ shared_headers: key }, {}, '', () => secret.value, vi.fn());
  const call: ApiCallDefinition = {
    method: 'post',
    body: '{"key":"<Key>","text":<text>}',
    params: params({ key: 'a' }),
    body_params: { ...key, p1: { key: 'text' } },
  };
  const displays = [
    await told(() => generate({ headers: key })),
    await told(shared),
    await told(() => generate(call, { params_a: 1, body_params_text: 'a "quote"' })),
  ];
  // The messages must stay useful: they name the header `Key`, or quote what somebody typed. The
  // check below would also pass on empty messages, so this one comes with it.
  expect(displays).toEqual([
    expect.stringContaining('header value for Key'),
    expect.stringContaining('header value for Key'),
    expect.stringContaining('a "quote"'),
  ]);
  expect(displays.join()).not.toContain('secret');
});

test('files are fetched first', async () => {
  const call = (address: string) =>
    generate(
      { method: 'post', body_type: 'form_data', params: params({ key: 'f', binary_file: true }) },
      { params_f: address },
    );
  // The address is escaped, while the file name expected in the form has its blank back:
  // `my%20file.txt` becomes `my file.txt`.
  server.misbehave({ path: '/outside/my%20file.txt', body: 'text' });
  // Without `http:` the address starts with two slashes, and the file is still expected to be
  // fetched.
  const form = await call(`${server.url.replace('http:', '')}/outside/my%20file.txt`);
  expect(form).toMatchObject({ formData: { f: { options: { filename: 'my file.txt' } } } });
  // A file that can't be had rejects nothing: the request comes back marked as not to be sent,
  // with a message that names the parameter.
  expect(await call(`${server.url}/outside/none`)).toMatchObject({
    dont_do_call: true,
    message: expect.stringContaining('the parameter f is not a valid file'),
  });
});

test('what all calls of an API send, each may replace', () => {
  const api = {
    shared_headers: params({ key: 'Key', value: 's3cret' }, { key: 'Lang', value: 'en' }),
    shared_params: params({ key: 'app', value: 'shelf' }, { key: 'a', value: 0 }),
  };
  const add = (request: CallRequest) => {
    const value = (_: string, entry: ApiParameter) => entry.value;
    add_shared_params_and_headers(api, request, 'API Connector', value, value);
    return request;
  };
  const headers = { Key: 's3cret', Lang: 'de' };
  // `Lang` and `a` keep what the request had, `de` and 1, and only `Key` and `app` are added.
  expect(add({ headers: { Lang: 'de' }, qs: { a: 1 } })).toEqual({
    headers,
    qs: { a: 1, app: 'shelf' },
  });
  // The body is looked at before the query, and a text can take no fields, so the empty `qs` gets
  // none either.
  expect(add({ body: 'text', qs: {} })).toMatchObject({ body: 'text', qs: {} });
  // With no place filled yet, the fields go into `data`.
  expect(add({})).toMatchObject({ data: { app: 'shelf', a: 0 } });
});
