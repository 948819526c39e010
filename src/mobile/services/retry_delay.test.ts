/*
 * Checks how a Retry-After header becomes a wait, and where doubling stops.
 */
import { expect, test, vi } from 'vitest';
import { doubled, get_retry_after_millisecond } from './retry_delay';

test.each([
  [null, 700],
  ['2', 2000],
  [' 1.5 ', 1500],
  ['0', 100],
  ['86400', 86_400_000],
  ['soon', 700],
  ['Thu, 01 Jan 2026 00:00:30 GMT', 30_000],
  ['Wed, 31 Dec 2025 23:59:59 GMT', 700],
])('Retry-After %s', (header, delay) => {
  // The clock stands at midnight, so the date half a minute later gives 30000, and the one a
  // second earlier gives the fallback of 700.
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
  const reply = { getResponseHeader: () => header } as unknown as XMLHttpRequest;
  expect(get_retry_after_millisecond(reply, 700)).toBe(delay);
  vi.useRealTimers();
});

test('doubled waits stay within five minutes', () => {
  expect([doubled(500), doubled(86_400_000)]).toEqual([1000, 300_000]);
});
