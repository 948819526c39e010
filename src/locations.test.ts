/*
 * Holds `Location` to the rule that an address taken apart and put together again names the same
 * app, version and port. The cases run from whole addresses through versions and page addresses to
 * things, queries and escapes. The last two tests turn to the databases behind versions and to the
 * hosts of a dedicated cluster.
 */
import { afterEach, expect, test, vi } from 'vitest';
import client_config from './client_config';
import { get_db_version, Location } from './locations';
import { Redirect } from './server/server_errors';
import { get_dedicated_subdomains, set_dedicated_subdomain } from './util';

const apps = client_config.apps_domain;
const platform = client_config.PROD_DOMAINS.main;
/**
 * Has to pass `is_UUID`, or the cases with an id below would be read as slugs.
 */
const thing = '1700000000000x123456789012345678';

afterEach(() => void vi.restoreAllMocks());

test.each([
  [`https://shop.${apps}/version-test/a/b?c=d`, `https://shop.${apps}/version-test/`, 'test'],
  [`https://shop.${apps}:81/a`, `https://shop.${apps}:81/`, 'live'],
  [`https://${platform}/site/shop/a`, `https://${platform}/site/shop/`, 'live'],
  ['https://shop.com:81/version-live.7/a', 'https://shop.com:81/version-live.7/', 'live.7'],
  ['http://127.0.0.1:8400', 'http://127.0.0.1:8400/', 'live'],
  ['http://[::1]:8400/a', 'http://[::1]:8400/', 'live'],
])('the server of %s', (address, base, version) => {
  // Page and query fall away, while a version that the address names is written back. `[::1]` ends
  // in a bracket, so `format_host` does not take its last digit for a port and appends `:8400`.
  const location = new Location(address);
  expect(location.get_server_base()).toBe(base);
  expect(location.get_pieces().app_version).toBe(version);
});

test('a copy of the live version may be addressed as the live version', () => {
  const location = new Location('https://shop.com/version-live.7/a');
  expect(location.get_server_base({ canonicalizeLiveVersion: true })).toBe('https://shop.com/');
});

test('the bare domain of apps leads to the platform', () => {
  const location = new Location(`https://${apps}/x`);
  // The constructor accepts such an address; the redirect is thrown when `pieces_of_host` looks at
  // the host.
  expect(() => location.get_server_base()).toThrow(Redirect);
});

test('only versions other than the live one are named by default', () => {
  const location = new Location('https://shop.com');
  const named = (app_version: string) =>
    location.format_pieces({ domain: 'shop.com', app_version, version_explicit: 'default' });
  expect([named('test'), named('live')]).toEqual([
    'https://shop.com/version-test',
    'https://shop.com',
  ]);
  // The cast gets the wrong value past the type check, so that the check at run time is reached.
  const wrong = { domain: 'shop.com', version_explicit: 'maybe' as 'default' };
  expect(() => location.format_pieces(wrong)).toThrow('unrecognized version explicit: maybe');
});

test.each<[Parameters<Location['get_page_url']>, string]>([
  [['index'], ''],
  [[], ''],
  [['a', null, 'top'], 'a#top'],
  [['a?x=1&y=2', { y: 'é&', constructor: 3 }], 'a?x=1&y=%C3%A9%26&constructor=3'],
])('the page %j', (page, path) => {
  // `index` stands for an empty path, and the old page and its `z=1` are dropped. In the last case
  // the `y` given beside the page replaces its `y=2`.
  expect(new Location('https://shop.com/old?z=1').get_page_url(...page)).toBe(
    `https://shop.com/${path}`,
  );
});

test.each([
  [`item/red-shoe-${thing}`, thing, null],
  [`item/${thing}`, thing, null],
  ['item/r%C3%A9d-shoe', null, 'réd-shoe'],
  ['item/100%', null, '100%'],
  ['item', null, null],
])('the thing of %s', (path, id, slug) => {
  // The version is taken off first, so the thing is the second segment after it. What follows its
  // last "-" counts as the id if it has the form of one; otherwise the whole segment is the slug,
  // and a broken escape such as `100%` stays as typed.
  const location = new Location(`https://shop.com/version-test/${path}`);
  expect([location.get_unique_id_in_url(), location.get_slug_in_url()]).toEqual([id, slug]);
});

test('a query is read as it was written, whatever its names', () => {
  // A name given twice keeps the place of the first and the value of the last.
  const location = new Location('https://shop.com/?__proto__=a&b=1%2B1+c&empty=&b=2');
  expect(Object.entries(location.get_query())).toEqual([
    ['__proto__', 'a'],
    ['b', '2'],
    ['empty', ''],
  ]);
  expect(location.get_query().constructor).toBeUndefined();
});

test('characters beyond ASCII are escaped, and nothing is escaped twice', () => {
  // The lone surrogate would make `encodeURI` throw, so it is replaced first and comes out as
  // `%EF%BF%BD`. The hash is left as it is.
  const { base_url } = new Location('https://shop.com/é%20a?b=ü\ud800 c#é', {
    normalizeUnicode: true,
  });
  expect(base_url).toBe('https://shop.com/%C3%A9%20a?b=%C3%BC%EF%BF%BD%20c#é');
});

test('versions share databases', () => {
  const versions = ['live', 'live.7', 'test', 'branch', 'p_x', 'pending_template'];
  expect(versions.map(get_db_version)).toEqual([
    'live',
    'live',
    'test',
    'test',
    'p_x',
    'pending_template',
  ]);
});

test('a dedicated cluster is known under both top-level domains', () => {
  // This stays set after the test, so a test added below would run with it.
  set_dedicated_subdomain(`d1.${platform}`);
  expect(get_dedicated_subdomains()).toEqual(['d1.kestro.test', 'd1.kestro.example']);
  expect(new Location('https://d1.kestro.test/site/shop/a').get_pieces().appname).toBe('shop');
});
