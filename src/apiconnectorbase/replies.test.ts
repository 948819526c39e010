/*
 * Tests what becomes of a service's reply: values and stored files, error messages with their
 * secrets hidden, and also the names found between delimiters. Table rows set a reply and a call
 * definition against the expected result. A fake host collects stored files in a shared list,
 * which is replaced, and the world opened again, before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';

// Hoisted above the imports, so that window is there already while the imported modules load.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import type { ApiCallDefinition } from '@/lang/contracts/api_definition';
import type { CallHost, CallReply, StoredReply } from '@/lang/contracts/service';
import { open_world } from '../../test/world.ts';
import { get_error_message } from './error_messages';
import post_processing from './post_processing';
import { find_between_characters } from './regex_utilities';

let stored: StoredReply[] = [];
const call_host = {
  // The address is made of the name alone, so a test can read the chosen file name out of the
  // result.
  store_file(file) {
    stored.push(file);
    return `//files/${file.name}`;
  },
  // Throwing for everything but one document drives the branch for XML that cannot be parsed. The
  // row for XML expects the attributes under $ to be gone, lists of one unwrapped and the list of
  // two titles kept.
  parse_xml(text) {
    if (text !== '<books/>') throw new Error('No XML');
    const book = [{ $: { id: '1' }, title: ['Emma'] }, { title: ['Evelina', 'or'] }];
    return { books: [{ book }] };
  },
} as CallHost;

beforeEach(() => {
  stored = [];
  open_world({
    lib: { call_host, appname: () => 'shelf', app_version: () => 'live' } as never,
  });
});

/**
 * A success by default; a row passes just the fields in which its reply differs.
 */
const reply = (body: CallReply['body'], more: Partial<CallReply> = {}): CallReply => ({
  body,
  statusCode: 200,
  statusMessage: 'OK',
  headers: { a: 'b' },
  ...more,
});
/**
 * The properties are empty, so the app's name and version come from the lib. The default address
 * has a query, to show that it stays out of file names.
 */
const read = (
  given: CallReply,
  call: ApiCallDefinition & { returned_an_error?: boolean },
  url = 'https://a.test/covers/emma.png?size=1',
) => post_processing({}, given, { url }, { api_human: 'Shop', name: 'Find', ...call });

const error = (status_code: number, status_message: string, body: string) => ({
  error: { status_code, status_message, body },
  returned_an_error: true,
});

// The long id, 9007199254740993, is 2^53 + 1, which a number cannot hold exactly, so it is
// expected as text; the other members of that list stay numbers.
test.each<[string, CallReply, ApiCallDefinition & { returned_an_error?: boolean }, unknown]>([
  ['JSON', reply(' {"a":1} '), {}, { a: 1 }],
  [
    ...(['the digits of long ids', reply('[9007199254740993,1e21,0.5,5]'), {}] as const),
    ['9007199254740993', 1e21, 0.5, 5],
  ],
  ['no JSON', reply('<html>'), {}, {}],
  ['nothing yet', reply('', { statusCode: 202 }), { data_type: 'JSON' }, {}],
  ['a text', reply(new TextEncoder().encode('ä')), { data_type: 'text' }, 'ä'],
  ['what is of no interest', reply('x'), { data_type: 'empty' }, null],
  [
    ...(['XML', reply('<books/>'), { data_type: 'XML' }] as const),
    { books: { book: [{ title: 'Emma' }, { title: ['Evelina', 'or'] }] } },
  ],
  ['headers', reply('1'), { get_headers: true }, { body: 1, headers: { a: 'b' } }],
  ['errors as data', reply('1'), { wrap_error: true }, { body: 1, returned_an_error: false }],
  [
    ...(['a refusal', reply('{"a":1}', { statusCode: 404, statusMessage: 'No' })] as const),
    { wrap_error: true, returned_an_error: true },
    { body: { a: 1 }, ...error(404, 'No', '{"a":1}') },
  ],
  [
    ...(['XML that is none', reply('<a'), { data_type: 'XML', wrap_error: true }] as const),
    {
      body: undefined,
      ...error(
        ...([400, 'Issue Parsing XML'] as const),
        'There was an issue parsing the XML body for the call Shop - Find',
      ),
    },
  ],
  [
    ...(['a page where data should be', reply('<h1>Closed</h1>'), { wrap_error: true }] as const),
    { body: {}, ...error(500, 'Error parsing response data', '<h1>Closed</h1>') },
  ],
  [
    ...(['success in plain words', reply('Accepted'), { wrap_error: true }] as const),
    { body: {}, returned_an_error: false },
  ],
  ...(['XML', 'image'] as const).map(
    (data_type): [string, CallReply, ApiCallDefinition & { returned_an_error: true }, unknown] => [
      `the status of a refusal in place of ${data_type}`,
      reply('{"no":"key"}', { statusCode: 401, statusMessage: 'No' }),
      { data_type, wrap_error: true, returned_an_error: true },
      { body: undefined, ...error(401, 'No', '{"no":"key"}') },
    ],
  ),
  ['no picture', reply('', { statusCode: 204 }), { data_type: 'image' }, undefined],
])('a call gives %s', (_, given, call, expected) => {
  // For toEqual an undefined key equals a missing one, so the rows with an undefined body do not
  // tell the two apart.
  expect(read(given, call)).toEqual(expected);
});

test('a refusal that is given as data tells no secret, whichever field is read', () => {
  const given = { wrap_error: true, returned_an_error: true };
  const quote = (text: string) => text.replaceAll('key of the shop', 'sanitized');
  const refusal = reply('{"no":"Bad key of the shop"}', { statusCode: 401 });
  for (const data_type of ['JSON', 'text'] as const) {
    const told = read(refusal, { ...given, data_type, quote } as ApiCallDefinition);
    // The first check shows that the value itself was masked and not dropped; the second covers
    // the whole result, error.body included.
    expect(JSON.stringify(told.body)).toContain('Bad sanitized');
    expect(JSON.stringify(told)).not.toContain('key of the shop');
  }
});

test('a picture becomes a file of the app, unless the service answers in words', () => {
  // These bytes do not parse as JSON, so they pass for a file.
  const picture = new Uint8Array([137, 80]);
  const named = { headers: { 'content-disposition': 'attachment; filename="my cover.png";' } };
  expect(read(reply(picture, named), { data_type: 'image' })).toBe('//files/my cover.png');
  expect(read(reply(picture), { data_type: 'image' })).toBe('//files/emma.png');
  // An address whose path has no pieces leads to the fallback name.
  expect(read(reply(picture), { data_type: 'file' }, 'https://a.test/')).toBe('//files/root_file');
  expect(stored[0]).toMatchObject({ body: picture, appname: 'shelf', app_version: 'live' });
  // Without wrap_error the refusal is thrown, hence the function around the call.
  const refusal = () => read(reply('{"no":1}'), { data_type: 'image' });
  expect(refusal).toThrow('Issue getting file for call');
});

test('a refusal is read in the words of the service, without the secrets in it', () => {
  // One secret begins another. The longer must be masked as a whole, or "<1>" would remain behind
  // the shorter. The number after "sanitized" is the secret's length, 6 and 3 here, and null and
  // the empty text must hide nothing.
  const call = { human: 'Shop - Find', get_values_to_sanitize: () => ['key', 'key<1>', null, ''] };
  const told = (statusCode: number, is_plugin?: boolean) =>
    get_error_message(reply('{"no":"Bad key<1>, key & so on"}', { statusCode }), call, is_plugin);
  expect(told(403)).toMatch(
    /^The service Shop - Find just returned .*403.*setup properly\. Raw error:\n\n{"no":"Bad sanitized6, sanitized3 & so on"}$/s,
  );
  expect(told(403, true)).toContain('contact the plugin author');
  expect(told(502)).toContain(
    'Temporary error connecting to Shop - Find (raw message: {"no":"Bad sani',
  );
  // A redirect counts as an error, while another 2XX status such as 204 gives null.
  expect(told(302)).toContain('expected a 2XX statusCode but got 302');
  expect(told(204)).toBe(null);
});

// The same secret of 7 characters stands in each row in another encoding: HTML entities, JSON
// escapes, percent signs. Each has to be found, though none equals the plain text.
test.each([
  ['a page', '<p>a&quot;b/&lt;c&gt;</p>', '<p>sanitized7</p>'],
  ['JSON', '{"key":"a\\"b/<c>"}', '{"key":"sanitized7"}'],
  ['an address', '/v1?key=a%22b%2F%3Cc%3E&n=1', '/v1?key=sanitized7&n=1'],
])('a secret is hidden where the service quotes it in %s', (_, body, shown) => {
  const call = { get_values_to_sanitize: () => ['a"b/<c>'] };
  expect(get_error_message(reply(body, { statusCode: 500 }), call)).toContain(`: ${shown})`);
});

// In the first row "[a[c]" opens anew within itself and gives neither a nor c, b is named once
// though it stands twice, and 2 moves ahead because whole numbers come first among an object's
// keys. The third row needs the asterisk in its delimiter escaped.
test.each([
  ['[b] [a[c] [2] [b]', 'bracket', ['2', 'b']],
  ['<a> <b<c>', 'less_than', ['a']],
  ['_*_a_*_ b _*_c_*_', '_*_', ['a', 'c']],
  [null, 'bracket', []],
])('the names in %s', (text, delimiter, names) => {
  expect(find_between_characters(text, delimiter)).toEqual(names);
});
