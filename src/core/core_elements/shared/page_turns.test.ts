/*
 * Checks the starts that `page_turns` computes for pages of ten items, each case once with a
 * filled-up last page and once with stable pages.
 */
import { expect, test } from 'vitest';
import { page_turns } from './page_turns';

const turn = (name: string, start: number, length: number, argument?: number | boolean) =>
  [false, true].map((is_stable) =>
    page_turns[name]?.({ start, size: 10, length, is_stable }, argument),
  );

// The last two columns are the expected starts. From 10 of 25 the next start would be 20: stable
// pages keep it, the others fall back to 15 so that ten items still show.
test.each<[string, start: number, length: number, unknown, last_full: number, stable: number]>([
  ['show_next', 0, 25, false, 10, 10],
  ['show_next', 10, 25, false, 15, 20],
  ['show_next', 15, 25, false, 15, 15],
  ['show_next', 15, 25, true, 0, 0],
  ['show_next', 0, 0, false, 0, 0],
  ['show_previous', 5, 25, true, 0, 0],
  ['show_previous', 0, 25, false, 0, 0],
  ['show_previous', 0, 25, true, 15, 20],
  ['show_previous', 0, 30, true, 20, 20],
  ['show_previous', 0, 27, true, 17, 20],
  ['show_previous', 0, 0, true, 0, 0],
  ['go_to_page', 0, 25, 3, 15, 20],
  ['go_to_page', 0, 25, 5, 15, 40],
  ['go_to_page', 10, 25, 0, 0, 0],
  ['go_to_page', 10, 25, undefined, 0, 0],
])(
  '%s from %i of %i with %s shows %i, on stable pages %i',
  (name, start, length, argument, ...shown) => {
    expect(turn(name, start, length, argument as number)).toEqual(shown);
  },
);
