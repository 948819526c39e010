import { setImmediate as others } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { in_turns, type Work } from './turns.ts';

afterEach(() => vi.restoreAllMocks());

test('between two turns others are served, however many work; who has had the fewest comes first', async () => {
  let now = 1000;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  let done = '';
  function* work(name: string, steps: number): Work<void> {
    for (let at = 0; at < steps; at++) {
      yield;
      done += name;
      now += 20;
    }
  }
  const heavy = ['a', 'b', 'c'].map((name) => in_turns(work(name, 5)));
  // Each space is a moment in which the server does whatever else there is.
  for (let at = 0; at < 6; at++) {
    await others();
    done += ' ';
  }
  const light = in_turns(work('d', 2)).then(() => {
    done += '!';
  });
  await Promise.all([...heavy, light]);
  expect(done).toBe('aa b c a b c dd!abcabcbc');
});
