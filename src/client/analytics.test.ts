/*
 * Checks that the page's analytics are looked up at each call, so they may come and go after
 * loading.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { format_campaign_data, package_utm_data, track } from './analytics';

afterEach(() => vi.unstubAllGlobals());

test('calls reach the analytics that the page has at that moment', () => {
  expect([track('seen'), package_utm_data()]).toEqual([undefined, '']);
  // The fallback object is made once, and callers get the same one each time.
  expect(format_campaign_data()).toBe(format_campaign_data());

  const host = { sent: [] as unknown[], track: (...call: unknown[]) => host.sent.push(call) };
  vi.stubGlobal('vantor_analytics', host);
  // `push` returns the new length, which shows that the host's answer is passed on.
  expect(track('seen', { page: 1 }, undefined)).toBe(1);
  expect(host.sent).toEqual([['seen', { page: 1 }, undefined]]);

  vi.unstubAllGlobals();
  track('seen');
  expect(host.sent).toHaveLength(1);
});
