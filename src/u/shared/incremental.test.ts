/*
 * Checks that the pausing versions of loops, JSON work and CSV give the expected results, and how
 * often they offer a pause. The fiber module is replaced by a counter of calls, so nothing really
 * waits. Calls are cleared before each test, but `optional_pause_ticks` is not.
 */
import { beforeEach, expect, test, vi } from 'vitest';

/**
 * `vi.mock` is moved above the imports, so what its factory reads has to be created by
 * `vi.hoisted`.
 */
const server = vi.hoisted(() => ({ fiber: { optional_pause_ticks: 0 }, optional_pause: vi.fn() }));
vi.mock('./async/k_fiber', () => ({
  Fiber: server.fiber,
  optional_pause: server.optional_pause,
}));

import {
  incremental_for_each,
  incremental_for_each_2,
  incremental_json_deep_copy,
  incremental_json_length,
  incremental_json_parse,
  incremental_map,
  json_to_csv,
  with_pause_tick,
} from './incremental';

beforeEach(() => server.optional_pause.mockClear());

test('loops pass every item in order and pause by their period', () => {
  const list = Array.from({ length: 120 }, (_, index) => index);
  expect(incremental_map(list, (item, index) => item + index)[119]).toBe(238);
  expect(server.optional_pause).toHaveBeenCalledTimes(2);
  incremental_for_each(5, list.slice(0, 10), () => {});
  // The calls add up within the test: ten items with a period of 5 bring two more, from 2 to 4.
  expect(server.optional_pause).toHaveBeenCalledTimes(4);
  const seen: number[] = [];
  incremental_for_each_2(2, [[1], [], [2, 3]], (item) => seen.push(item));
  expect(seen).toEqual([1, 2, 3]);
  expect(server.optional_pause).toHaveBeenCalledTimes(5);
});

test('small steps share a pause', () => {
  const step = with_pause_tick((value: number) => value * 2);
  const results = Array.from({ length: 250 }, (_, index) => step(index));
  expect(results[249]).toBe(498);
  expect(server.optional_pause).toHaveBeenCalledTimes(2);
  // 250 steps make two pauses and leave 50 ticks, which counts on the ticks standing at 0 when the
  // test begins.
  expect(server.fiber.optional_pause_ticks).toBe(50);
});

test('JSON is read and copied as it would be without pauses', () => {
  const value = { a: [1, 'x', null], b: undefined, c: new Date(0), d: Number.NaN };
  expect(incremental_json_deep_copy(value)).toEqual({ a: value.a, c: value.c.toJSON(), d: null });
  expect(incremental_json_parse('')).toBeUndefined();
  expect(incremental_json_parse('null')).toBeNull();
  expect(() => incremental_json_parse('{')).toThrow(SyntaxError);
});

test.each([
  ['abc'],
  [null],
  [-1.5],
  [[1, 'b', [], {}]],
  [{ a: 1, skipped: undefined, 'b c': { d: [true, null] } }],
])('the length of %j is that of its text', (value) => {
  expect(incremental_json_length(value)).toBe(JSON.stringify(value).length);
});

test('lengths of shared, cyclic and filtered data', () => {
  const list = [1, 2];
  // A list met a second time adds nothing, yet its key and colon still count. The expected texts
  // are therefore not valid JSON and serve only for their length.
  expect(incremental_json_length({ a: list, b: list })).toBe('{"a":[1,2],"b":}'.length);
  const cycle: Record<string, unknown> = {};
  cycle.a = cycle;
  expect(incremental_json_length(cycle)).toBe('{"a":}'.length);
  expect(incremental_json_length({ a: 1, b: 2 }, () => false)).toBe(2);
  // An instance of a class adds nothing either: 2 is the length of `[]`, where `JSON.stringify`
  // would write `[{"a":1}]`.
  expect(
    incremental_json_length([
      new (class {
        a = 1;
      })(),
    ]),
  ).toBe(2);
});

test('CSV', () => {
  const rows = [
    { a: 'x "y"', b: 1 },
    { a: null, b: 'p,q' },
  ];
  expect(json_to_csv(rows, ',', true, true)).toBe('"a","b"\n"x ""y""","1"\n"","p,q"\n');
  // Rows may also come as JSON text. Without quoting, inner quotes stay single and null leaves an
  // empty cell.
  expect(json_to_csv(JSON.stringify(rows), ';', false)).toBe('x "y";1\n;p,q\n');
  expect(json_to_csv([])).toBe('\n');
});
