/*
 * Checks the list helpers with small literal cases, many of them chosen for an edge such as an
 * empty list, a duplicate or a fractional bound. The expiring queue runs on fake timers, so its
 * times are exact; real timers return after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import * as arrays from './arrays';

afterEach(() => void vi.useRealTimers());

test.each([
  [[], ''],
  [['a'], 'a'],
  [['a', 'b'], 'a and b'],
  [['a', null, 'c'], 'a,  and c'],
])('%j in words', (list, text) => {
  expect(arrays.join_into_human_readable_list(list)).toBe(text);
});

test('ranges, halves and orders', () => {
  expect(arrays.range(3)).toEqual([0, 1, 2]);
  expect(arrays.range(2, 2)).toEqual([]);
  expect(arrays.range_right(3)).toEqual([2, 1, 0]);
  // Counting starts at 2.5 - 1 and stops before -0.5, so the bounds needn't be whole.
  expect(arrays.range_right(0, 2.5)).toEqual([1.5, 0.5]);
  expect(arrays.partition([1, 2, 3, 4, 5])).toEqual([
    [1, 2, 3],
    [4, 5],
  ]);
  // The number 1 replaces the text '1', as both have the same text form. Integer-like keys come
  // first in a record, in rising order, then the others as they were added.
  expect(arrays.unique(['b', '2', 'a', '1', 1])).toEqual([1, '2', 'b', 'a']);
  // x isn't in the list and is dropped, b comes as often as the order names it, and the second a
  // disappears.
  expect(arrays.sort_array(['c', 'a', 'b', 'a'], ['b', 'x', 'b'])).toEqual(['b', 'b', 'c', 'a']);
  // The order is random, so only the loss or doubling of elements can be tested.
  expect(arrays.shuffle_array(arrays.range(50)).sort((a, b) => a - b)).toEqual(arrays.range(50));
  expect(() => arrays.zip([1], [], () => 0)).toThrow('zip: left array size 1; right array size 0');
});

test('array_remove works in place', () => {
  const list = [1, 2, 1];
  arrays.array_remove(list, 1);
  expect(list).toEqual([2]);
});

test('groups may have any name', () => {
  // Assigning to `__proto__` on a plain object would set its prototype; the groups are collected
  // in a Map and become own properties.
  const groups = arrays.groupBy(['__proto__', 'constructor', '__proto__'], (name) => name);
  expect(Object.entries(groups)).toEqual([
    ['__proto__', ['__proto__', '__proto__']],
    ['constructor', ['constructor']],
  ]);
});

test.each([
  [{ 0: 'a', 1: 'b' }, true],
  [{}, true],
  [{ 1: 'a' }, false],
  [['a'], false],
  ['a', false],
  [new Date(), false],
])('%j has the keys of a list: %s', (value, expected) => {
  expect(arrays.isArrayLike(value)).toBe(expected);
});

test('a linked list is a queue', () => {
  const list = new arrays.LinkedList<number>();
  expect([list.shift(), list.length]).toEqual([undefined, 0]);
  for (const item of [1, 2, 3]) list.push(item);
  const taken: number[] = [];
  list.shift_while(
    (item) => item < 3,
    (item) => taken.push(item),
  );
  expect([taken, list.peek(), list.length]).toEqual([[1, 2], 3, 1]);
  list.shift();
  // Pushing after the list has run empty must start a new chain, not extend the old one.
  list.push(4);
  expect([list.shift(), list.links]).toEqual([4, null]);
});

test('items expire in turn, with one timer at a time', () => {
  vi.useFakeTimers();
  const expired: string[] = [];
  const queue = new arrays.TimeoutLinkedList<string>(100, (item) => {
    expired.push(`${item} at ${performance.now()}`);
    if (item === 'b') queue.push('d');
  });
  queue.push('taken');
  vi.advanceTimersByTime(10);
  queue.push('a');
  // Takes out the first item before its time, so it must never be reported.
  queue.shift();
  vi.advanceTimersByTime(40);
  queue.push('b');
  queue.push('c');
  expect(vi.getTimerCount()).toBe(1);
  // The clock is now at 150: a, pushed at 10, and b and c, pushed at 50, have expired. The one
  // timer left is for d, pushed while b expired and due at 250.
  vi.advanceTimersByTime(100);
  expect(vi.getTimerCount()).toBe(1);
  vi.advanceTimersByTime(1000);
  expect(expired).toEqual(['a at 110', 'b at 150', 'c at 150', 'd at 250']);
  expect(vi.getTimerCount()).toBe(0);
});
