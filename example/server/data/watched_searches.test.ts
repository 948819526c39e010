/*
 * Moves a faked clock over a watched search to check that renewing it keeps its id, while letting
 * it lapse drops it and gives the next watch a new one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { MINUTE_MS } from '../../../src/constants/time.ts';
import { privacy } from './privacy.ts';
import { open_store } from './store.ts';
import { watched_searches } from './watched_searches.ts';

afterEach(() => vi.useRealTimers());

test('who comes back after a break hears of changes again: his search has a new id, to which he subscribes', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const store = open_store();
  const definition = { _id: 'shop', app_version: 'live', user_types: { part: {} } };
  const searches = watched_searches({ store, privacy: privacy({ definition }, () => false) });
  const wish = { database: 'live', type: 'custom.part', constraints: [] };
  const watch = () => searches.watch(wish).search_ids[0] ?? '';
  /** Of whom others are told meanwhile. */
  const pass = (minutes: number) => {
    for (let at = 0; at < minutes; at++) {
      vi.setSystemTime(Date.now() + MINUTE_MS);
      // Even without writes, this call drops searches whose end has passed; subject itself drops
      // none.
      searches.concerned([]);
    }
  };
  const first = watch();
  pass(6);
  expect(watch()).toBe(first);
  // The renewal at minute 6 moved the end from 10 to 16, so minute 12 is still within it.
  pass(6);
  expect(searches.subject(first)).toMatchObject({ subject: first });
  pass(20);
  expect(searches.subject(first)).toBeUndefined();
  const second = watch();
  expect(second).not.toBe(first);
  expect([first, second].map((id) => searches.subject(id)?.subject)).toEqual([undefined, second]);
});
