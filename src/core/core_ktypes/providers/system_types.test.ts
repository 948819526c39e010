/*
 * Checks the types made by providers: the identifier, error and JSON types under "sys", structs
 * and lists. Types are fetched by id from ktypes, so the lookup by namespace is exercised along
 * with the plugins. Operators run through operate, which unwraps list results into arrays. The
 * test library has to be installed first, and its French locale decides how numbers are shown.
 */
import { beforeAll, expect, test } from 'vitest';
import type { DB } from '@/db/db';
import { StaticObject } from '@/db/values/StaticObject';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { base64 } from '@/u/client/buffer';
import { install_test_lib, type OperatorCase, operate } from '../../../../test/data_types';

let db: DB;
beforeAll(() => {
  db = install_test_lib();
});

const struct = (caption: string, definition: AuthorValue) =>
  ktypes.get(`struct.${base64(JSON.stringify({ caption, definition }))}`);
/**
 * A function, so that the type is looked up inside a test, after beforeAll has run. The "ö" and
 * "ß" also show that letters beyond ASCII survive the Base64 of the id.
 */
const row = () => struct('Grouping', { grouping0: ['Größe', 'text'], agg0: ['count', 'number'] });

// The edges of cutting: 0 leaves the text whole, while a negative count or one that isn't a number
// gives an empty text.
test.each<OperatorCase>([
  ['truncated', 'abcdef', 3, 'abc'],
  ['truncated', 'abcdef', 0, 'abcdef'],
  ['truncated', 'abcdef', 'x', ''],
  ['truncated', null, 3, ''],
  ['truncated_right', 'abcdef', -1, ''],
  ['length', null, null, 0],
  ['is_contained_by_list', 'a', ['a'], true],
])('identifier: %s of %j with %j', (operator, value, given, result) => {
  expect(operate('sys.uid', operator, value, given)).toEqual(result);
});

test('errors show their code and message', () => {
  const error = new StaticObject({ code: 'BAD', message: 'It broke' }, db, 'sys.error');
  expect(operate('sys.error', 'code', error)).toBe('BAD');
  expect(ktypes.get('sys.error').runmode_display(error)).toBe('It broke');
  expect(operate('sys.error', 'message', null)).toBe('');
  // The very same object is in the list, yet the answer is false, because errors never compare as
  // equal.
  expect(operate('sys.error', 'is_contained_by_list', error, [error])).toBe(false);
});

test('raw JSON is compared by its text', () => {
  const json = ktypes.get('sys.json');
  expect([json.equals({ a: 1 }, { a: 1 }), json.equals({ a: 1, b: 2 }, { b: 2, a: 1 })]).toEqual([
    true,
    false,
  ]);
  expect(operate('sys.json', 'is_contained_by_list', { a: 1 }, [{ a: 1 }])).toBe(true);
  expect(ktypes.get('sys.date').is_missing()).toBe(true);
});

test('a struct has the fields that its id defines', () => {
  const type = row();
  const value = type.cast({ grouping0: 'L', agg0: 3 });
  expect(type.get_messages().map((message) => message.name())).toEqual(['grouping0', 'agg0']);
  expect(operate(type.id(), 'agg0', value)).toBe(3);
  expect(type.get_message('grouping0').description(null, true)).toBe('Größe');
  // An unknown field gives a message of type null instead of throwing.
  expect(type.get_message('other').ret_ktype_id()).toBe('null');
  expect([type.is_aggregate(), struct('Other', null).is_aggregate()]).toEqual([true, false]);
  expect(type.equals(value, type.cast({ grouping0: 'L', agg0: 3 }))).toBe(true);
  expect(type.equals(value, type.cast({ grouping0: 'L', agg0: 4 }))).toBe(false);
  expect([type.cast(value), type.cast('text'), type.cast(null)]).toEqual([value, null, null]);
});

test('a struct keeps its fields where others call them by other words', () => {
  const renamed = struct('Grouping', { grouping0: ['Size', 'text'], agg0: ['count', 'number'] });
  // Another word in the definition makes another id, so this cast wraps the row again under the
  // new type. The values are still found because both definitions use the keys grouping0 and agg0.
  const value = renamed.cast(row().cast({ grouping0: 'L', agg0: 3 }));
  expect(['grouping0', 'agg0'].map((name) => operate(renamed.id(), name, value))).toEqual(['L', 3]);
});

test('plugin code reads a struct by its words and writes it by its keys', () => {
  const type = row();
  expect(type.get_JS_object(type.cast({ grouping0: 'L', agg0: 3 }))).toEqual({
    Größe: 'L',
    count: 3,
  });
  expect(type.JS_to_kestro({ agg0: '3' }).data).toEqual({ agg0: 3 });
  // "count" is the shown word of agg0 and not its key, so writing with it is refused.
  expect(() => type.JS_to_kestro({ count: 3 })).toThrow(
    'the key count is not part of the ktype definition',
  );
  expect(() => type.JS_to_kestro(3)).toThrow('Expected a Grouping, but got a number');
  expect(() => struct('Bad', 'text')).toThrow('Bad struct val: ');
});

test('a list shows and converts its items', () => {
  const list = ktypes.get('list.number');
  expect(list.display()).toBe('List of numbers');
  // The comma inside "1,5" is the French decimal sign; the one after it separates the items.
  expect(list.runmode_display([1.5, 2])).toBe('1,5, 2');
  expect(list.JS_to_kestro(['1', null]).all()).toEqual([1]);
  expect(list.get_JS_object(list.cast([1, 2]))).toEqual([1, 2]);
  // A list of texts isn't converted item by item, and a single value isn't wrapped into a list:
  // both casts give null.
  expect([list.cast(db.static_list('text', ['1'])), list.cast('1')]).toEqual([null, null]);
  expect(ktypes.get('list.date_range').has_runmode_display()).toBe(false);
});
