/*
 * Checks how log data is cut and masked before it leaves the device, how levels compare, and which
 * secrets are taken from a workflow request. Most cases pass data through preprocess, either with
 * secrets recognised by their key or with bad values given as a list.
 */
import { expect, test } from 'vitest';
import * as logs from './log_preprocess';

const { preprocess } = logs;
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index);

test('long lists are cut, and cut lists stay as they are', () => {
  const cut = preprocess(numbers(250));
  expect(cut).toEqual([...numbers(100), 'Truncated list of 250 to 100 items']);
  // The cut list has 101 items and is cut once more. The new last item takes 250 from the old one,
  // or it would read "101 to 100".
  expect(preprocess(cut)).toEqual(cut);
  expect(preprocess(numbers(100))).toEqual(numbers(100));
});

test('large records are cut', () => {
  const record = (count: number) => Object.fromEntries(numbers(count).map((n) => [`k${n}`, n]));
  expect(preprocess(record(100))).toEqual(record(100));
  // The message comes on top of the 100 entries that are kept, so a cut record has 101.
  expect(preprocess({ inner: record(150) })).toEqual({
    inner: { ...record(100), truncation_message: 'Truncated object of 150 to 100 items' },
  });
});

test('long texts are cut after their secrets are masked', () => {
  expect(preprocess('x'.repeat(10000))).toBe('x'.repeat(10000));
  expect(preprocess('x'.repeat(10001))).toBe(`${'x'.repeat(10000)} [truncated, was 10001]`);
  const body = JSON.stringify({ padding: 'x'.repeat(9970), password: 'correct horse battery' });
  expect(preprocess(body)).not.toContain('correct');
  // The secret starts at 9990 and crosses the limit of 10000. Cutting first would leave "correct
  // ho", which no longer matches the bad value and would stay readable.
  const straddling = `${'x'.repeat(9990)}correct horse battery`;
  expect(preprocess(straddling, ['correct horse battery'])).not.toContain('correct');
});

// Eleven characters become eleven stars, while twelve keep two at each end around five stars,
// which no longer tell the length. An object under a secret key is masked as its JSON: the 19
// characters of {"iban":"DE001234"} leave {"*****"}. Null stays null under a secret key but
// becomes undefined under another.
test.each([
  [{ token: 'abc' }, { token: '***' }],
  [{ token: 'abcdefghijk' }, { token: '***********' }],
  [{ token: 'abcdefghijkl' }, { token: 'ab*****kl' }],
  [{ Authorization: 'Bearer 0123456789' }, { Authorization: 'Be*****89' }],
  [{ ssn: 123456789 }, { ssn: '*********' }],
  [{ list: [{ account: { iban: 'DE001234' } }] }, { list: [{ account: '{"*****"}' }] }],
  [
    { password: null, other: null },
    { password: null, other: undefined },
  ],
  [{ body: '{"a":[{"password":"hunter2"}]}' }, { body: '{"a":[{"password":"*******"}]}' }],
  [
    { body: '{"inner":"{\\"Token\\":\\"abc\\"}"}' },
    { body: '{"inner":"{\\"Token\\":\\"***\\"}"}' },
  ],
  [{ body: '{"a":1,"password":"hunter2, cut o' }, { body: '{"a":1,"password":"hu***** o' }],
  [{ body: '{"ssn":123456789,"a":' }, { body: '{"ssn":**********"a":' }],
  [
    { headers_string: 'age: 1\r\nX-Auth-Token: 0123456789abcdef\r\nvia: b' },
    { headers_string: 'age: 1\r\nX-Auth-Token: 01*****ef\r\nvia: b' },
  ],
  [{ body: 'user=a&Password=hunter2&page=1' }, { body: 'user=a&Password=*******&page=1' }],
  [{ uri: 'https://a.test/?token=abc#top' }, { uri: 'https://a.test/?token=***#top' }],
  [{ uri: 'https://a.test/?tokens=abc' }, { uri: 'https://a.test/?tokens=abc' }],
  [
    { headers_string: 'date: today\r\nSet-Cookie: a=1; Secure\r\ncookie: b\r\nage: 1' },
    { headers_string: 'date: today\r\nage: 1' },
  ],
])('%j leaves as %j', (data, expected) => {
  expect(preprocess(data)).toEqual(expected);
});

test('bad values are masked wherever they stand, also where a text writes them as JSON', () => {
  // The second secret begins with "$&", which a replacement string would expand to the matched
  // text, putting the secret back. Its quotes also make its JSON form differ from the plain one.
  const secrets = ['abc', '$&-secret-"quoted"'];
  expect(preprocess(`${secrets[1]} abc and abc`, secrets)).toBe('$&*****d" *** and ***');
  expect(preprocess(JSON.stringify({ a: secrets[1] }), secrets)).toBe('{"a":"$&*****d\\""}');
});

// The ends that stay visible come from the form in the text: pass%20word%2F1 leaves pa*****F1. A
// Bearer token is masked without its prefix too, and of Basic credentials the password is masked
// while the name stays.
test.each([
  ['pass word/1', 'GET /?key=pass%20word%2F1&n=2', 'GET /?key=pa*****F1&n=2'],
  ['pass word/1', 'key=pass+word%2F1', 'key=pa*****F1'],
  ['pass"word', '<b>pass&quot;word</b>', '<b>pa*****rd</b>'],
  ['Bearer 0123456789ab', 'No token 0123456789ab', 'No token 01*****ab'],
  [`Basic ${btoa('me:secret-word')}`, 'me has no secret-word', 'me has no ***********'],
])('%j is masked in "%s"', (secret, text, masked) => {
  expect(preprocess(text, [secret])).toBe(masked);
});

// Base64 writes three bytes as four characters, so the same password looks different at each of
// three offsets. Name and colon take 1, 2, 3, 4 and 14 bytes here, which covers all three.
test.each(['', 'a', 'me', 'you', 'a-longer-name'])(
  'a password is masked in Basic, behind "%s"',
  (name) => {
    const quoted = `Who is Basic ${btoa(`${name}:secret-word`)}?`;
    expect(preprocess(quoted, ['secret-word'])).toMatch(/^Who is Basic [\w=]*\*{5,}[\w=]*\?$/);
  },
);

test('a secret that begins a longer one does not uncover the rest', () => {
  // Masking hunter2 first would turn the longer secret into "*******2-and-more", where it is no
  // longer found.
  expect(preprocess('hunter2 hunter22-and-more', ['hunter2', 'hunter22-and-more'])).toBe(
    '******* hu*****re',
  );
});

test('what JSON can not write is refused, with a rendering that shows no secret', () => {
  // The bigint is noted and written as "5n", and the error is thrown only once all the data is
  // cleaned, so the password in its args is masked already.
  expect(() => preprocess({ size: 5n, password: 'hunter2' })).toThrow(
    expect.objectContaining({
      message: 'could not sanitize message not JSON stringifyable',
      args: { message: '{"size":"5n","password":"*******"}' },
    }),
  );
});

test('data that contains itself comes to an end', () => {
  const nodes: Array<{ neighbours?: unknown }> = Array.from({ length: 40 }, () => ({}));
  // Each node gets a copy of the list. The shared one would be recognised as containing itself at
  // the first node, and the walk would end before it reached the depth limit.
  for (const node of nodes) node.neighbours = [...nodes];
  const text = JSON.stringify(preprocess(nodes));
  expect(text).toContain('contains itself');
  expect(text).toContain('left out');
});

test('levels compare only with levels', () => {
  expect(logs.level_gte('error', 'warn')).toBe(true);
  expect(logs.level_gte('info', 'info')).toBe(true);
  expect(logs.level_gte('debug', 'verbose')).toBe(false);
  // The name exists on plain objects by inheritance, which doesn't make it a level.
  expect(logs.level_gte('constructor', 'debug')).toBe(false);
  expect(logs.level_gte('fatal', undefined)).toBe(false);
});

test('the secrets of a workflow request', () => {
  const call = (...secure_list: string[]) => ({ client_state: { other_data: { secure_list } } });
  const body = {
    calls: [call('a', 'b'), {}, null, call('c')],
    password: 'word',
    mobile_password_reset_token: 'mailed',
  };
  expect(logs.extract_bad_values(body)).toEqual(['a', 'b', 'c', 'mailed', 'word']);
  // Calls that are no list are passed over. The password "abc" isn't taken, though "word" is
  // above, and so is the single letter "a" from a secure_list.
  expect(logs.extract_bad_values({ calls: 'none', password: 'abc' })).toEqual([]);
});
