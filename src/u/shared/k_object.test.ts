/*
 * Holds the object helpers to exact results, reaching them through the single module that gathers
 * them. Tables cover comparing, merging and making keys; the other tests take failures, key order,
 * emptiness and walking. Much of the weight lies on edges, such as null against absent or shared
 * against copied. The tests share no changing state, and spies are undone after each one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import * as k from './k_object';

afterEach(() => void vi.restoreAllMocks());

/**
 * A fresh object per call, so two of them can be equal only through their texts.
 */
const thing = (id: string) => ({ toUniqueString: () => id });
const record = { a: 1 };
const from_json = (text: string) => JSON.parse(text);

// Invalid dates differ because NaN never equals NaN. The last two rows swap the sides: only the
// first value's `is_equal_to` is called, so 3 in front gives false.
test.each([
  ['one record', record, record, true],
  ['records with one content', { a: 1 }, { a: 1 }, false],
  ['lists of such records', [{ a: 1 }], [{ a: 1 }], false],
  ['nested lists', [1, [2, 'x', null]], [1, [2, 'x', null]], true],
  ['lists of other lengths', [1], [1, undefined], false],
  ['dates', new Date(5), new Date(5), true],
  ['invalid dates', new Date(Number.NaN), new Date(Number.NaN), false],
  ['a date and its time', new Date(5), 5, false],
  ['not-a-number', Number.NaN, Number.NaN, false],
  ['both zeros', 0, -0, true],
  ['null and absent', null, undefined, false],
  ['things of one identity', thing('x'), thing('x'), true],
  ['things of two identities', thing('x'), thing('y'), false],
  ['a value that is asked', { is_equal_to: (other: unknown) => other === 3 }, 3, true],
  ['a value that is not asked', 3, { is_equal_to: () => true }, false],
])('compares %s', (_, a, b, equal) => {
  expect(k.compare(a, b)).toBe(equal);
});

test('extend: later sources win, null is copied, absent is not', () => {
  const target = { kept: 1 };
  const nested = {};
  const replaced: Record<string, unknown> = { a: 2, b: undefined };
  const result = k.extend(target, { a: 1, b: 1 }, null, replaced, { c: null, nested });
  expect(result).toBe(target);
  // `b` stays 1 because the undefined in `replaced` is skipped; the strict match would also notice
  // a member that is present but undefined.
  expect(result).toStrictEqual({ kept: 1, a: 2, b: 1, c: null, nested });
  expect(result.nested).toBe(nested);
});

test('extend refuses a fifth source before it changes anything', () => {
  // The refusal prints the fifth source before it throws; this keeps it out of the test output.
  vi.spyOn(console, 'log').mockReturnValue();
  const target = {};
  expect(() => k.extend(target, { a: 1 }, null, null, null, { b: 1 })).toThrow('more than 4 args');
  expect(target).toEqual({});
});

// Lists merge by index: 3 lands on place 0 of [1, 2] and the 2 stays. A date has no keys of its
// own, so its copy is {}.
test.each([
  ['fills records in', { x: { y: 1 } }, [{ x: { z: 2 } }], { x: { y: 1, z: 2 } }],
  ['fills lists in', { x: [1, 2] }, [{ x: [3] }], { x: [3, 2] }],
  ['later sources win', {}, [{ a: 1 }, null, { a: null }], { a: null }],
  ['absent changes nothing', { a: 1 }, [{ a: undefined }], { a: 1 }],
  ['a record takes the place of a scalar', { a: 1 }, [{ a: { b: 2 } }], { a: { b: 2 } }],
  ['a date arrives as an empty record', {}, [{ a: new Date() }], { a: {} }],
])('deep_copy: %s', (_, destination, sources, expected) => {
  expect(k.deep_copy(destination, ...sources)).toStrictEqual(expected);
});

test('deep_copy shares nothing with its sources and refuses what it can not merge', () => {
  const source = { list: [{ a: 1 }] };
  const copy = k.deep_copy({}, source);
  copy.list[0].a = 2;
  expect(source).toEqual({ list: [{ a: 1 }] });
  expect(() => k.deep_copy([], {})).toThrow('can only extend an array with another array');
  expect(() => k.deep_copy(null as unknown as object, {})).toThrow(
    'Trying to dc onto mising value',
  );
});

test('keys of a JSON text never reach a prototype', () => {
  // The text has to be parsed: in a literal, `__proto__` would set the prototype instead of making
  // a member.
  const hostile = from_json('{"__proto__":{"bad":1},"constructor":{"prototype":{"bad":1}}}');
  // The double source matters: on the second pass both names are already own members, so
  // `deep_copy` merges into them instead of copying.
  const results = [
    k.extend({}, hostile),
    k.deep_copy({}, hostile),
    k.deep_copy({}, hostile, hostile),
    k.stableSort(hostile),
    k.map_values(hostile, (value) => value),
  ];
  for (const result of results) {
    expect(JSON.parse(JSON.stringify(result))).toEqual(hostile);
    expect(Object.getPrototypeOf(result)).toBe(Object.prototype);
  }
  expect('bad' in {}).toBe(false);
  expect(k.extract_from_object({}, ['constructor', 'name'])).toBeNull();
});

// A nested list is smushed on its own first, which is why its quotes arrive escaped. Undefined
// becomes null in a JSON list, so both give one key.
test.each([
  [['a', 1], '["a",1]'],
  [['a', ['b', 1]], '["a","[\\"b\\",1]"]'],
  [[], '[]'],
  [[undefined, new Date(0), thing('id')], '[null,"1970-01-01T00:00:00.000Z","id"]'],
])('smushes %j', (values, key) => {
  expect(k.smush(...values)).toBe(key);
});

test.each([true, {}, thing('')])('refuses to smush %j', (value) => {
  expect(() => k.smush(value)).toThrow(`bad smush: ${value}`);
});

test('JSON texts: failures name the data', () => {
  const circular: Record<string, unknown> = { first: 1 };
  circular.self = circular;
  // Only the ending is matched, as the reason in front is the engine's own wording.
  expect(() => k.json_stringify(circular)).toThrow(
    /\. {2}Data was Object, with fields: first, self$/,
  );
  expect(k.json_stringify(circular, null, true)).toContain('circular');
  expect(k.is_json(circular)).toBe(false);
  expect(k.json_parse('{"a":', true)).toBe('{"a":');
  expect(() => k.json_parse('{"a":')).toThrow(
    expect.objectContaining({
      message: expect.stringMatching(/^json_parse failure: ./),
      args: { string: '{"a":' },
    }),
  );
});

test('remove_circular_references keeps the first of two references', () => {
  const child = { a: 1 };
  expect(k.remove_circular_references({ x: child, y: child })).toEqual({ x: child, y: null });
  expect(k.remove_circular_references(1n)).toBe('failed to remove circular references');
});

test('orders members', () => {
  const keys = (value: object) => Object.keys(value);
  // `A` and `a` share one lower-cased form and the later key stays; 7 leads because whole-number
  // keys always do.
  expect(keys(k.sort_obj({ b: 1, A: 2, a: 3, 7: 4 }))).toEqual(['7', 'a', 'b']);
  const by_value = { n: null, x: 'b', y: 'A', z: 3 };
  expect(keys(k.get_sorted_object_by_values(by_value))).toEqual(['y', 'x', 'z', 'n']);
  const data = { b: [{ d: 1, c: 2 }], B: 1 };
  // Plain string order puts capitals first, unlike `sort_obj`.
  expect(JSON.stringify(k.stableSort(data))).toBe('{"B":1,"b":[{"c":2,"d":1}]}');
  expect(JSON.stringify(k.stableSortLanguages(data))).toBe('{"B":1,"b":[{"d":1,"c":2}]}');
  const fields = ['Slug', 'b', '_id', 'A'].map((value) => ({ value, display: value }));
  expect(k.sort_data_fields(fields).map((field) => field.value)).toEqual(['A', 'b', 'Slug', '_id']);
});

test('what counts as empty', () => {
  const values = ['', null, 0, [], {}, new Date(), { a: 0 }];
  expect(values.map(k.is_empty)).toEqual([false, false, false, true, true, true, false]);
  // Truthiness is judged before the inside is stripped, so `c` stays as {}. The list turns into a
  // record: 1 keeps its key 1 and the 0 is gone.
  expect(k.stripFalsy({ a: 0, b: [0, 1], c: { d: '' } }, true)).toEqual({ b: { 1: 1 }, c: {} });
  expect(k.extract_from_object({ a: { b: 0 } }, ['a', 'b'])).toBe(0);
  expect(k.extract_from_object({ a: { b: 0 } }, ['a', 'c'])).toBeNull();
});

test('walks parents first', () => {
  const paths: string[] = [];
  k.walk({ a: [{ b: 1 }] }, (_, path) => paths.push(path));
  expect(paths).toEqual(['', '.a', '.a.0', '.a.0.b']);
});

test('all_keys names hidden members and those of the base classes', () => {
  class Base {
    shared() {}
  }
  class Derived extends Base {
    field = 1;
    shared() {}
  }
  const names = ['field', 'constructor', 'shared', 'constructor', 'shared'];
  expect(k.all_keys(new Derived())).toEqual(names);
  // `stop` itself is left out, so the last two names, those of `Base.prototype`, fall away.
  expect(k.all_keys(new Derived(), Base.prototype)).toEqual(names.slice(0, 3));
  expect(k.all_keys(null)).toEqual([]);
});
