/*
 * Checks sorting with nulls, with a key and with a comparison of one's own, and which values
 * `object_keys` finds keys in.
 */
import { expect, test } from 'vitest';
import * as sorting from './compare';
import { create_sort_function, filterNulls } from './compare';
import { object_keys } from './decaf';

test('null sorts first, texts by code units', () => {
  expect([3, null, 1].sort(sorting.compare)).toEqual([null, 1, 3]);
  // By code units 'B' (66) stands before 'a' (97).
  expect(['a', 'B', 'b', null].sort(sorting.compare)).toEqual([null, 'B', 'a', 'b']);
  const by_id = create_sort_function((item: { id: number }) => item.id);
  expect([{ id: 2 }, { id: 1 }].sort(by_id)).toEqual([{ id: 1 }, { id: 2 }]);
});

test('a comparison is kept from nulls', () => {
  const down = (a: number, b: number) => b - a;
  // `down` reverses the numbers but not the place of null, which filterNulls settles without
  // calling it.
  expect([1, null, 2].sort(filterNulls(down))).toEqual([2, 1, null]);
  expect([1, null, 2].sort(filterNulls(down, 'first'))).toEqual([null, 2, 1]);
});

test('only records, lists and functions have keys', () => {
  expect([0, '', 'text', null, undefined].flatMap(object_keys)).toEqual([]);
  expect(object_keys(['a'])).toEqual(['0']);
});
