/*
 * Checks how geocoding replies, retries and logs for each way the maps' script may behave. The
 * script's loading is mocked as done, a fake `Geocoder` gives the listed statuses one by one, and
 * fake timers run through the waits at once. Each case states how long the answer takes, what it
 * holds and which error is told.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { register_logger } from '@/logger';
import { MakeKey } from '@/u/shared/async/k_async';
import { open_world } from '../../test/world';

vi.hoisted(() => vi.stubGlobal('window', {}));
// The key is turned already, so `ask_places` has nothing to load.
vi.mock('./map_script', () => {
  const loaded = MakeKey(null, 'loaded');
  loaded.turn();
  return { load_google_map_api: () => loaded };
});

import { ask_places } from './map_services';

const log = vi.fn();
beforeEach(() => {
  vi.useFakeTimers();
  register_logger({ log });
  open_world({
    lib: { appname: () => 'small', app: () => ({ get_public_setting: () => 'the-key' }) },
  });
});
afterEach(() => {
  vi.useRealTimers();
  log.mockClear();
});

const busy = 'OVER_QUERY_LIMIT';
const found = [{ place_id: 'a' }];

// The seconds are the sum of the pauses between attempts, which grow as squares. Six busy answers
// are the first attempt and five retries: 1 + 4 + 9 + 16 + 25 = 55 seconds, after which the busy
// status itself is the reply.
test.each<[string, answers: string[], seconds: number, reply: object, told?: string]>([
  ['answers', ['OK'], 0, { status: 'OK', results: found }],
  ['is busy for a while', [busy, busy, 'OK'], 1 + 4, { status: 'OK', results: found }],
  ['stays busy', Array(6).fill(busy), 1 + 4 + 9 + 16 + 25, { status: busy, results: found }],
  [
    'knows no such app',
    ['REQUEST_DENIED'],
    0,
    { status: 'REQUEST_DENIED', results: found },
    'Unauthorized Geocoding API key',
  ],
  ['reaches no server', ['ERROR'], 0, { status: 'ERROR', results: found, unanswered: true }],
  [
    'reaches one that fails',
    ['UNKNOWN_ERROR'],
    0,
    { status: 'UNKNOWN_ERROR', results: found, unanswered: true },
  ],
  [
    'never answers',
    [],
    5,
    { status: 'REQUEST_DENIED', unanswered: true },
    'Probably invalid Geocoding API key',
  ],
])("when the maps' script %s", async (_, answers, seconds, reply, told) => {
  const statuses = [...answers];
  const asked: AuthorValue[] = [];
  class Geocoder {
    geocode(request: AuthorValue, answer: (results: object[], status: string) => void) {
      asked.push(request);
      // When the list is used up, the callback isn't called: that is how a silent service is
      // played.
      const status = statuses.shift();
      if (status) answer(found, status);
    }
  }
  vi.stubGlobal('google', { maps: { Geocoder } });
  const answer = vi.fn();
  ask_places({ request_type: 'geocode', address: 'Amsterdam' }, answer);
  if (seconds) {
    // One millisecond before the expected time there must be no answer yet.
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
    expect(answer).not.toHaveBeenCalled();
  }
  // Goes on well past the end, so that a second answer or a needless retry would show up.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(answer.mock.calls).toEqual([[reply]]);
  // The silent case lists no answers but is still asked once, hence the minimum of 1.
  expect(asked).toEqual(Array(Math.max(answers.length, 1)).fill({ address: 'Amsterdam' }));
  // Each text contains the empty one, so for cases without an error it is the count of calls below
  // that proves the silence.
  expect(log.mock.calls.map((call) => JSON.stringify(call)).join()).toContain(told ?? '');
  expect(log).toHaveBeenCalledTimes(told ? 1 : 0);
});
