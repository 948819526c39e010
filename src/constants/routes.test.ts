import { expect, test } from 'vitest';
import * as routes from './routes';

test.each([
  ['workflow', true],
  ['Workflow', false],
  ['.well-known', true],
  ['xwell-known', false],
  ['', true],
  ['version-2', true],
  ['versions', false],
])('a page named "%s" is illegal: %s', (name, illegal) => {
  expect(routes.ILLEGAL_PAGE_NAMES.some((pattern) => pattern.test(name))).toBe(illegal);
});

test.each([
  [routes.SEO_REGEX_ROUTE, ['robots.txt', 'sitemap.xml', 'sitemap-a-1.xml'], ['sitemapx.xml']],
  [routes.SITEMAP_REGEX, ['sitemap.xml'], ['robots.txt', '/sitemap.xml']],
  [
    routes.DOMAIN_CONTROL_VALIDATION_REGEX_ROUTE,
    ['/.well-known/acme-challenge/x'],
    ['/.well-known/other/x', '/a/.well-known/acme-challenge/x'],
  ],
  [routes.MAIN_TEST_HOST, ['a.machines.kestro.example'], ['a.machines-kestro.example']],
])('%s', (pattern, matching, others) => {
  expect(matching.filter((path) => !pattern.test(path))).toEqual([]);
  expect(others.filter((path) => pattern.test(path))).toEqual([]);
});
