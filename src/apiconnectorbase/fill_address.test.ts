/*
 * Pins down which values fill_address accepts and which it refuses. The cases run as pairs of
 * template and value through one helper, and cover hosts, ports, paths and queries, since a value
 * is free in some of these places and bound in others.
 */
import { expect, test } from 'vitest';
import { fill_address } from './fill_address';

/**
 * Only [a] and [b] are known places; b is empty unless a test gives it a value.
 */
const fill = (template: string, value: string, other = '') =>
  fill_address(
    template,
    { a: { key: 'a' }, b: { key: 'b' } },
    (id) => (id === 'a' ? value : other),
    'Shop',
  );

// A value alone behind q= has its & and # encoded. In q=[a][b] it is not alone, so the & stays and
// starts a new parameter.
test.each([
  ['https://[a].example.com/x', 'books', 'https://books.example.com/x'],
  ['https://example.com[a]', '/books?page=1', 'https://example.com/books?page=1'],
  ['https://example.com[a]', '', 'https://example.com'],
  ['https://example.com/users/[a]/orders', '7/of/ann', 'https://example.com/users/7/of/ann/orders'],
  ['https://example.com/users/[a]', 'ann b?x=$&', 'https://example.com/users/ann b?x=$&'],
  ['https://example.com/find?q=[a]&b', '../#&c', 'https://example.com/find?q=../%23%26c&b'],
  ['https://example.com/find?[a]', 'q=1&b=2', 'https://example.com/find?q=1&b=2'],
  ['https://example.com/find?q=[a][b]', '1&b=2', 'https://example.com/find?q=1&b=2'],
  ['https://api.[a]/v1', 'example.com', 'https://api.example.com/v1'],
  ['https://example.com:[a]/v1', '8080', 'https://example.com:8080/v1'],
  ['[a]/books/[b]', 'http://any.test:81/v1', 'http://any.test:81/v1/books/'],
  ['https://[a]/books', 'any.test', 'https://any.test/books'],
  ['/books/[a]', '7', '/books/7'],
])('%s takes "%s"', (template, value, address) => {
  expect(fill(template, value)).toBe(address);
});

// With ../admin the path /users/../admin/orders resolves to /admin/orders, which no longer starts
// with /users/. The encoded dots resolve in the same way.
test.each([
  ['https://[a].example.com', 'evil.test/'],
  ['https://[a].example.com/x', 'evil.test?'],
  ['https://[a].example.com/x', 'evil.test\\'],
  ['https://example.com[a]', '@evil.test/'],
  ['https://example.com[a]', '.evil.test/'],
  ['https://example.com[a]', '.evil-example.com/'],
  ['https://example.com[a]', ':8080/'],
  ['https://example.com:[a]/v1', '@evil.test'],
  ['https://example.com/users/[a]/orders', '../admin'],
  ['https://example.com/users/[a]/orders', '%2e%2e/admin'],
  ['https://example.com/users/[a]/orders', '1/delete?'],
  ['https://example.com/users/[a]/orders', '1/delete#'],
  ['https://example.com/users/[a]', '..'],
  ['/books/[a]', '../keys'],
])('%s does not take "%s"', (template, value) => {
  expect(() => fill(template, value)).toThrow('Address is not correct');
});

// The first value may choose the host and /v1, but ../keys would turn /v1/books/ into /v1/keys.
test('behind an address that a value gives, the path stays the author’s', () => {
  expect(() => fill('[a]/books/[b]', 'https://any.test/v1', '../keys')).toThrow('not correct');
});
