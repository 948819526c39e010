import { setImmediate as others } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { in_turns, type Work } from './turns.ts';

let done = '';
beforeEach(() => {
  let now = 1000;
  vi.spyOn(performance, 'now').mockImplementation(() => {
    now += 20;
    return now;
  });
  done = '';
});
afterEach(() => vi.restoreAllMocks());

/** Each step takes a turn. */
function* work(name: string, steps: number): Work<void> {
  for (let at = 0; at < steps; at++) {
    yield;
    done += name;
  }
}

test('between two turns others are served, however many work; what is light passes what is heavy', async () => {
  const heavy = ['a', 'b', 'c', 'd', 'e', 'f'].map((name) => in_turns(work(name, 9)));
  // Each space is a moment in which the server does whatever else there is.
  for (let at = 0; at < 12; at++) {
    await others();
    done += ' ';
  }
  expect(done).toMatch(/^(\w? ){12}$/);
  done = '';
  await in_turns(work('!', 2));
  expect(done.length).toBeLessThanOrEqual(6);
  await Promise.all(heavy);
});

test('what is heavy comes to its end while light work never ends', async () => {
  let is_done = false;
  const heavy = in_turns(work('h', 10)).then(() => {
    is_done = true;
  });
  const someone = async () => {
    while (!is_done && done.length < 1000) await in_turns(work('.', 2));
  };
  await Promise.all([heavy, ...Array.from({ length: 5 }, someone)]);
  expect(done.length).toBeLessThan(200);
});
