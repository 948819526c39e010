/*
 * Pins down how slugs, page addresses, queries and outside addresses are written. The slug tests
 * call the functions with plain values or a small fake thing. The link tests build a one-link view
 * through open_link and read its address from getLinkedPage or getLink, so property evaluation,
 * page lookup and query building run together. Expected page addresses are the shared base plus a
 * path, and the view's location carries a query of its own, which shows up only where a link asks
 * to keep it.
 */
import { expect, test, vi } from 'vitest';
import type { ElementInstance } from '@/core/element_instance';
import { StaticObject } from '@/db/values/StaticObject';
import { Location } from '@/locations';
import { Watcher } from '@/u/shared/async/autorun';
import { open_view, source } from '../../../../test/world';
import { Link } from '../link';
import { WebView } from '../web_view';
import { getLink, getLinkedPage, getPageName, query_of } from './links';
import { get_data_to_send, make_URL_friendly_string } from './slugs';

// Where a window exists, the code runs on a phone or in a page.
vi.hoisted(() => vi.stubGlobal('window', {}));

// The limit counts UTF-16 units but is not strict: "aa bb" with 4 stays whole at five, while "aa
// bbbb c" falls back to "aa". An emoji takes two units and is not cut in half, so "ab" and one
// emoji fill a limit of 4.
test.each([
  ["Don't panic, it's 2+2 [a_b]!", 'dont-panic-its-2+2-[ab]'],
  ['Größe  «M»\nneu', 'größe--«m»-neu'],
  ['a'.repeat(100), 'a'.repeat(76)],
  ['aaa bbb', 'aaa', 5],
  ['aa bb', 'aa-bb', 4],
  ['aa bbbb c', 'aa', 4],
  ['ab😀😀', 'ab😀', 4],
])('%j is written %j in an address', (text, slug, limit?: number) => {
  expect(make_URL_friendly_string(text, limit)).toBe(slug);
});

/**
 * The id must come from a function, since as_parameter recognises a thing by that. A field that
 * was not given reads as undefined.
 */
const thing = (fields: Record<string, unknown>) => ({
  _id: () => '17x42',
  child: (name: string) => ({ get: () => fields[name] }),
});

// Plain values have to come back unchanged: segment_of compares the result with its input to
// decide whether the text still needs encoding.
test('a thing is named by its slug, by what can be read and its id, or by its id', () => {
  open_view({});
  const titled = { title: 'Two Books' };
  expect(get_data_to_send(thing({ ...titled, Slug: 'two' }), 'title')).toBe('two');
  expect(get_data_to_send(thing(titled), 'title')).toBe('two-books-17x42');
  expect(get_data_to_send(thing(titled), 'other')).toBe('17x42');
  expect(get_data_to_send({ id: '5' })).toBe('5');
  expect(get_data_to_send(new StaticObject({ a: 1 }, null, 'user'))).toBe(null);
  expect(['text', '', 0, null].map((value) => get_data_to_send(value))).toEqual([
    'text',
    '',
    0,
    null,
  ]);
});

const base = 'https://reader.example/version-test/';
const field_names = Object.fromEntries(
  ['page', 'data_to_send', 'add_parameters', 'url_parameters', 'linktype', 'url']
    .concat('keep_current_page_params')
    .map((name) => [name, {}]),
);

/**
 * Pages are keyed by id but also carry a name, so a link may use "book_id" or "book". Only the
 * book page has a readable_field, which is why the same thing gets a title there and a bare id
 * under index.
 */
function open_link(properties: Record<string, unknown>): ElementInstance {
  const page = (name: string, more = {}) => ({ id: `${name}_id`, name, type: 'Page', ...more });
  const view = open_view(
    { link: { type: 'Link', properties } },
    {
      sources: { Book: source('null', () => thing({ title: 'Two Books' })) },
      definitions: { 'Element:Link': { field_names } },
      app: {
        pages: {
          index_id: page('index'),
          book_id: page('book', { properties: { readable_field: 'title' } }),
        } as never,
      },
      lib: { location: new Location(`${base}book/1x2?id=1x2&tab=a`) },
    },
  );
  return view.children[0] as ElementInstance;
}

/**
 * One key that is forbidden, one value whose "&" must be escaped, and one expression that must be
 * evaluated first.
 */
const parameters = {
  0: { key: 'resume', value: 'x' },
  1: { key: 'tab', value: 'a&b' },
  2: { key: 'q', value: { type: 'TextExpression', entries: { 0: 'é' } } },
};
// An unknown page leaves the path empty and its thing unread. "index" is dropped only when it is
// the whole path, so with a thing it stays: "index/17x42".
test.each([
  [{ page: 'index' }, ''],
  [{ page: 'gone', data_to_send: { type: 'Book' } }, ''],
  [{ page: 'book_id', data_to_send: { type: 'Book' } }, 'book/two-books-17x42'],
  [{ page: 'index', data_to_send: { type: 'Book' } }, 'index/17x42'],
  [{ page: 'book', data_to_send: '../y?debug_mode=true' }, 'book/..%2Fy%3Fdebug_mode%3Dtrue'],
  [{ page: 'book', url_parameters: parameters }, 'book'],
  [{ page: 'book', url_parameters: parameters, add_parameters: true }, 'book?tab=a%26b&q=%C3%A9'],
])('a link with %j leads to %j', (properties, address) => {
  const link = open_link(properties);
  expect(Watcher(() => getLinkedPage(link)).get()).toBe(base + address);
});

test('a thing goes to the next page by its id, and a moment so that any page can read it', () => {
  // The invalid date would make toISOString throw, so it becomes null. The 0 stays, because only
  // an entry without a key is dropped.
  const values = [new Date(5), new Date(Number.NaN), { _id: () => '17x42' }, 'essay', 0];
  const query = query_of(values.map((value, at) => ({ key: `p${at}`, value })));
  expect(Object.values(query)).toEqual(['1970-01-01T00:00:00.005Z', null, '17x42', 'essay', 0]);
});

// The link's own parameters are spread last, so tab=a becomes tab=b in its old position. The id
// survives because forbidden keys are filtered from the author's parameters, not from the current
// query.
test('a link may keep the query of the page that it stands on', () => {
  const link = open_link({
    linktype: 'pagelink',
    page: 'book',
    keep_current_page_params: true,
    add_parameters: true,
    url_parameters: { 0: { key: 'tab', value: 'b' } },
  });
  expect(getLink(link)).toBe(`${base}book?id=1x2&tab=b`);
  expect([getPageName(link), getPageName(open_link({ page: 'gone' }))]).toEqual([
    'book',
    undefined,
  ]);
});

test.each([
  ['x.example/a', '//x.example/a'],
  [' x.example\n', '//x.example'],
  ['http://x.example', 'http://x.example'],
  ['mailto:ann@x.example', 'mailto:ann@x.example'],
  ['#top', '#top'],
  ['', ''],
  ['javascript://%0aalert(1)', ''],
  [' \u0001Java\nScript:alert(1)//', ''],
  ['data:text/html,//x', ''],
])('the outside address %j leads to %j', (url, address) => {
  expect(getLink(open_link({ url }))).toBe(address);
});

test.each([Link, WebView])('authors hear of parameters that pages never get', (type) => {
  const url_parameters = { 0: { key: 'id', value: 1 }, 1: { key: 'tab', value: 2 } };
  const reports = [true, false].map((add_parameters) => {
    const report = vi.fn();
    type.check_for_errors?.(open_link({ add_parameters, url_parameters }).element, report);
    return report.mock.calls.flat();
  });
  expect(reports).toEqual([[expect.stringMatching(/: The parameter id cannot be used.$/)], []]);
});
