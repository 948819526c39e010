/*
 * Runs the host and origin checks over texts they must accept or refuse, then the naming of
 * referrers and dedicated hosts.
 */
import { expect, test } from 'vitest';
import { OLD_VANTOR_HOSTNAME, VANTOR_HOSTNAME } from '@/constants/domain';
import * as domain from './domain_utilities';

const a63 = 'a'.repeat(63);

// Edges covered: 63 characters fit in a label but 64 do not, 255 is the highest address part, and
// an origin needs https and at most one subdomain.
test.each<[(text: string) => unknown, accepted: string[], refused: string[]]>([
  [domain.is_appname_valid, ['a', a63, 'a-1'], [`${a63}a`, '-a', 'a-', 'A', 'a_b', '']],
  [domain.is_hostname_valid, ['a.bc', 'a.b.xn--x1'], ['a', 'a.b', 'a..bc', 'a_b.cd']],
  [domain.is_host_ip_address, ['1.2.3.255', '001.0.0.0'], ['1.2.3.256', '1.2.3', '1.2.3.4:80']],
  [domain.is_internal_request, ['localhost:80', '10.0.0.1'], ['', 'a.localhost']],
  [domain.is_host_on_kestro, [`https://a.${VANTOR_HOSTNAME}/b`], [`${VANTOR_HOSTNAME}.evil.com`]],
  [
    domain.is_origin_on_kestro,
    [`https://${VANTOR_HOSTNAME}`, `https://a.${OLD_VANTOR_HOSTNAME}`],
    [`http://${VANTOR_HOSTNAME}`, `https://a.b.${VANTOR_HOSTNAME}`, `https://x${VANTOR_HOSTNAME}`],
  ],
])('%o', (accepts, accepted, refused) => {
  // Comparing the filtered list with an empty one makes a failure show the offending texts.
  expect(accepted.filter((text) => !accepts(text))).toEqual([]);
  expect(refused.filter(accepts)).toEqual([]);
});

test.each([
  [undefined, 'direct'],
  ['', 'direct'],
  ['https://www.shop.com:8080/a', 'shop.com'],
  ['https://me@shop.com/a@b', 'shop.com'],
  [`https://${VANTOR_HOSTNAME}/blog/post`, `${VANTOR_HOSTNAME}/blog`],
])('a visitor from %s', (referer, source) => {
  expect(domain.get_domain_from_referer(referer)).toBe(source);
});

test('a dedicated host names its environment', () => {
  expect(domain.get_dedicated_env(`d12.${VANTOR_HOSTNAME}`)).toBe('d12');
  expect(domain.get_dedicated_env(`x12.${VANTOR_HOSTNAME}`)).toBeUndefined();
});
