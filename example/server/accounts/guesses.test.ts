/*
 * Drives the queue of checks on fake time, so that turns and pauses can be counted in exact
 * milliseconds. Claims pile up without being awaited, the clock moves on, and the order in which
 * checks began, or a promise that must be settled by then, shows who was let in.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { guesses, place_of } from './guesses.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Checks take a tenth of a second. Tells whose have begun. */
function line() {
  const guess = guesses();
  const begun: string[] = [];
  const check = (account: string, from: string, is_right = false, is_known = false) =>
    guess({ account, from, is_known }, async () => {
      begun.push(from);
      await new Promise((resolve) => setTimeout(resolve, 100));
      // Wrong has to be undefined: `guess` would take false for a right answer and skip the pause.
      return is_right || undefined;
    });
  return { begun, check };
}

test('passwords of one account are guessed once a second, and its owner waits for his turn only', async () => {
  const { begun, check } = line();
  for (let at = 0; at < 50; at++) void check('ann', 'thief');
  await vi.advanceTimersByTimeAsync(2500);
  // Each wrong guess takes 100 ms and closes the account for 1000 more, so they begin at 0, 1100
  // and 2200.
  expect(begun).toEqual(['thief', 'thief', 'thief']);

  // Another account is no part of it.
  const other = check('bob', 'thief', true);
  await vi.advanceTimersByTimeAsync(100);
  expect(await other).toBe(true);
  const [first, second] = [check('ann', 'ann', true), check('ann', 'ann', true)];
  await vi.advanceTimersByTimeAsync(900);
  expect(await first).toBe(true);
  await vi.advanceTimersByTimeAsync(1300);
  expect(await second).toBe(true);
});

test('guesses from many addresses hold up nobody at a place from which he has come in before', async () => {
  const { begun, check } = line();
  for (let at = 0; at < 25; at++) void check('ann', `192.0.2.${at}`);
  await vi.advanceTimersByTimeAsync(500);
  // The account is closed until 1100. Then this claim hides the strangers' claims on it, and goes
  // before the café's because "home" has had no turn yet.
  const owner = check('ann', 'home', true, true);
  // Who has an account of his own and floods the server from there keeps out nobody either.
  for (let at = 0; at < 50; at++) void check(`own ${at}`, 'café', true, true);
  await vi.advanceTimersByTimeAsync(2500);
  expect(await owner).toBe(true);
  void check('cara', 'elsewhere');
  await vi.advanceTimersByTimeAsync(200);
  expect(begun.slice(-4)).toContain('elsewhere');
});

test('two passwords are checked at once, for unknown addresses too, and places take turns', async () => {
  const { begun, check } = line();
  for (let at = 0; at < 2000; at++) void check(`nobody ${at}`, '2001:db8::1');
  await vi.advanceTimersByTimeAsync(0);
  expect(begun).toHaveLength(2);
  // Its first 64 bits differ, so it counts as a place without a turn and gets the next free slot,
  // at 100 ms.
  const other = check('ann', '2001:db9::1', true);
  await vi.advanceTimersByTimeAsync(200);
  expect(await other).toBe(true);
});

test.each([
  ['192.0.2.7', '192.0.2.7'],
  ['::ffff:192.0.2.7', '192.0.2.7'],
  ['2001:db8:0:5:aaaa:bbbb:cccc:dddd', '2001:db8:0:5'],
  ['2001:0db8:0:5::1', '2001:db8:0:5'],
  ['2001:db8::5:0:0:1', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
  ['', ''],
])('%s is a part of the place %s', (address, place) => {
  expect(place_of(address)).toBe(place);
});
