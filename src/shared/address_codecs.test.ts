/*
 * Pins the forms that the query and address codecs give back, including a round trip through parse
 * and format.
 */
import { expect, test } from 'vitest';
import { querystring, url } from './address_codecs';

test('fields are read as servers read them', () => {
  expect(querystring.parse('a=1&b=x%20y&a=2')).toEqual({ a: ['1', '2'], b: 'x y' });
  // A list repeats its name, and null is written as an empty value.
  expect(querystring.stringify({ a: [1, 2], b: 'x y', c: null })).toBe('a=1&a=2&b=x%20y&c=');
});

test('an address has parts, is put together of them, and leads on from another', () => {
  // Port 80 is kept because it is not the default of https; URL drops a default port.
  const parts = url.parse('https://shop.test:80/a/b?c=d#e', true);
  expect(parts).toMatchObject({
    protocol: 'https:',
    hostname: 'shop.test',
    port: '80',
    pathname: '/a/b',
    query: { c: 'd' },
  });
  expect(url.format(parts)).toBe('https://shop.test:80/a/b?c=d#e');
  expect(url.format({ hostname: 'shop.test', protocol: 'https', query: { c: 'd' } })).toBe(
    'https://shop.test?c=d',
  );
  expect(url.parse('/a?b=c')).toMatchObject({ pathname: '/a', query: 'b=c', href: '/a?b=c' });
  expect([url.resolve('/a/b', 'c'), url.resolve('https://a.test/b', '/c')]).toEqual([
    '/a/c',
    'https://a.test/c',
  ]);
});
