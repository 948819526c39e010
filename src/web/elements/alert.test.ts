/*
 * Checks what is left of each phase when an alert is drawn late. The fake timers hold Date.now()
 * too, so advancing them decides how much time has passed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { _convert_pending_alert } from './alert';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const usual = { fade_in: 500, hold: 2000, fade_out: 500 };
const at_once = { fade_in: 0, hold: 1000, fade_out: 0 };

// At 2700 the alert is 200 into a fade-out of 500: 0.4 is gone, so opacity is 0.6 with 300 left.
test.each([
  ['comes', usual, 100, [0.2, 400, 2000, 1, 500]],
  ['stays', usual, 1000, [1, 0, 1500, 1, 500]],
  ['goes', usual, 2700, [1, 0, 0, 0.6, 300]],
  ['would be gone', usual, 4000, [1, 0, 0, 0, 0]],
  ['comes at once', at_once, 0, [1, 0, 1000, 0, 0]],
])('an alert that is drawn while it %s goes on from there', (_, pace, late, expected) => {
  const pending = { orig_props: { message: 'Saved', ...pace }, start_time: Date.now() };
  vi.advanceTimersByTime(late);
  const { fin_starting_opacity, fade_in, hold, fout_starting_opacity, fade_out } =
    _convert_pending_alert(pending);
  const left = [fin_starting_opacity, fade_in, hold, fout_starting_opacity, fade_out];
  // A missing opacity becomes NaN and fails the comparison.
  expect(left.map((value = Number.NaN) => Math.round(value * 1000) / 1000)).toEqual(expected);
});
