/*
 * Checks that a value counts as fixed only when computing it read no box or watcher and didn't
 * fail.
 */
import { expect, test } from 'vitest';
import { Box, fixed_value, Watcher } from './autorun';

test('only what read nothing that can change is fixed', () => {
  const box = Box(1);
  const loading = Box(1, true);
  const watcher = Watcher(() => box());
  expect(fixed_value(() => ({ a: 1 }))).toEqual({ value: { a: 1 } });
  // The record around the value tells a fixed undefined from the answer "not fixed".
  expect(fixed_value(() => undefined)).toEqual({ value: undefined });
  expect(fixed_value(() => box())).toBe(undefined);
  expect(fixed_value(() => loading() ?? 2)).toBe(undefined);
  expect(fixed_value(() => watcher.get())).toBe(undefined);
  const fail = () => {
    throw new Error('failed');
  };
  expect(fixed_value(fail)).toBe(undefined);
});
