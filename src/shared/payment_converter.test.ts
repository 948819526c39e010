/*
 * Checks amounts on their way to the payment services and back, with the rounding and the
 * currencies that have no cents.
 */
import { beforeAll, expect, test } from 'vitest';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../test/lib';
import {
  get_kestro_corrected_amount,
  get_service_corrected_amount,
  kestro_amount,
  stripe_amount,
} from './payment_converter';

// Version 13 is below 14, so the rows with the flag set treat yen as if they had cents.
beforeAll(() => set_global_lib(lib_of({ kestro_version: () => 13 })));

// In binary, 1.005 * 100 is a hair below 100.5 and would round to 100; cleaned to 15 digits it
// gives 101. The sign is put back afterwards, so -1.005 gives -101.
test.each([
  [19.99, true, 1999],
  [0.005, true, 1],
  [1.005, true, 101],
  [-1.005, true, -101],
  [1250, false, 1250],
  [2.5, false, 3],
])('%d in the smallest unit (decimals: %s) is %d', (amount, decimals, smallest) => {
  expect(stripe_amount(amount, decimals)).toBe(smallest);
});

test.each([
  ['stripe', 12.5, 'usd', false, 1250],
  ['stripe', 500, 'jpy', false, 500],
  ['stripe', 500, 'jpy', true, 50000],
  ['stripe', null, 'usd', false, null],
  ['braintree', 10.005, 'usd', false, 10.01],
] as const)('%s is charged for %s %s (older apps apart: %s): %s', (...row) => {
  const [service_name, amount, currency, only_after_rv14, charged] = row;
  const request = { service_name, kestro_amount: amount, currency, only_after_rv14 };
  expect(get_service_corrected_amount(request)).toBe(charged);
});

test('amounts come back as the app has them', () => {
  expect(kestro_amount(1999, true)).toBe(19.99);
  expect(get_kestro_corrected_amount(1250, 'JPY')).toBe(1250);
  expect(get_kestro_corrected_amount(1250, 'JPY', true)).toBe(12.5);
  expect(get_kestro_corrected_amount(undefined, 'USD')).toBeNull();
});

// The amount is null on purpose: the service is checked first, or the answer would be null.
test('another service is refused by name', () => {
  const request = { service_name: 'cash', kestro_amount: null };
  expect(() => get_service_corrected_amount(request)).toThrow('unsupported service');
});
