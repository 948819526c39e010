import { expect, test } from 'vitest';
import { get_domain_components } from './domain_components';

test.each([
  ['www.b.c', 'b.c', ''],
  ['a.b.c.d', 'c.d', 'a.b'],
  ['a.b.co.uk', 'b.co.uk', 'a'],
  ['co.uk', 'co.uk', ''],
  ['a.bco.uk', 'bco.uk', 'a'],
  ['WWW.b.c', 'b.c', 'WWW'],
  ['localhost', 'localhost', ''],
])('%s', (host, top_domain, subdomains) => {
  expect(get_domain_components(host)).toEqual({ top_domain, subdomains });
});
