/*
 * Checks that a cached function computes once for each combination of arguments and receiver,
 * keeps its value up to date, and refuses arguments it can't tell apart.
 */
import { expect, test, vi } from 'vitest';
import { Box } from './autorun';
import { autorun_cache } from './autorun_cache';

test('calls with the same arguments share one value, which follows what it was made of', () => {
  const box = Box(1);
  const fn = vi.fn((name: string) => `${name} ${box()}`);
  const cached = autorun_cache(fn);
  expect([cached('a'), cached('a'), cached('b')]).toEqual(['a 1', 'a 1', 'b 1']);
  expect(fn).toHaveBeenCalledTimes(2);
  box(2);
  // No flush is needed: the cached call reads its watcher, which pulls the new value.
  expect(cached('a')).toBe('a 2');
});

test('what differs in any argument never shares an entry, and what is absent counts as null', () => {
  const thing = (text: string) => ({ toUniqueString: () => text });
  const calls: unknown[][] = [
    ['1'],
    [1],
    ['a', 1],
    ['a 1'],
    ['a', '1'],
    ['a" 1'],
    [true],
    ['true'],
    [thing('x'), 'y'],
    ['y', thing('x')],
    [],
  ];
  // Returns a new array for each entry, so identity shows whether two calls shared one.
  const cached = autorun_cache((...args: unknown[]) => args);
  for (const args of calls) expect(cached(...args)).toBe(cached(...args));
  expect(new Set(calls.map((args) => cached(...args))).size).toBe(calls.length);
  expect(cached(null)).toBe(cached());
  expect(cached(undefined, null)).toBe(cached());

  expect(() => cached(1, 2, 3, 4)).toThrow('autorun_cache only supports 3 args right now');
  expect(() => cached({})).toThrow('passed in object to autorun_cache');
});

test('a method has an entry for each object that identifies itself', () => {
  class Service {
    readonly name: string;
    constructor(name: string) {
      this.name = name;
    }
    toUniqueString(): string {
      return this.name;
    }
    /**
     * The constant is defined further down, which works because a field is initialised only when
     * an object is made, after the module has loaded.
     */
    describe = autorun_cache_method;
  }
  const [a, b] = [new Service('a'), new Service('b')];
  expect([a.describe('x'), b.describe('x'), a.describe('x')]).toEqual(['a x', 'b x', 'a x']);
});

/**
 * An arrow function would ignore the receiver that the cache passes on.
 */
const autorun_cache_method = autorun_cache(function (this: { name: string }, argument: string) {
  return `${this.name} ${argument}`;
});
