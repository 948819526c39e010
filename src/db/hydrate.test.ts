/*
 * Takes values to their plain forms and back, mostly against one in-memory database whose `get` is
 * replaced, so that a reference resolves to a record of the id it asked for. The cases cover
 * references, literal values, lists, JSON forms and names that every object inherits.
 */
import { beforeAll, expect, test } from 'vitest';
import { HYDRATE_STRING } from '@/constants/hydration';
import { plugins } from '@/core/core_ktypes/registry';
import type { AuthorValue } from '@/lang/contracts/values';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../test/lib';
import { MemoryDB } from '../../test/memory_db';
import {
  dehydrate_tree,
  dehydrate_tree_to_string_safe,
  dehydrated_array_index_of,
  from_json,
  is_json_class,
  rehydrate_tree,
} from './hydrate';
import { register_values } from './values/register_values';
import { StaticNode } from './values/StaticNode';
import { StaticObject } from './values/StaticObject';

const db = new MemoryDB();
/**
 * Having a `dehydrate` function is enough for `dehydrate_tree`; the text it returns passes through
 * unchanged.
 */
const thing = { dehydrate: () => `${HYDRATE_STRING}1702900000000x1` };

beforeAll(() => {
  set_global_lib(lib_of({ db_instance: () => db }));
  register_values();
  const plugin = { get_message_names: () => [], get_message: () => null, display: () => '' };
  for (const name of ['text', 'number', 'any']) plugins.add(name, plugin);
  db.get = (id) => ({ found: id });
});

// The last column is the expected form. The "__proto__" row needs JSON.parse, since an object
// literal would set the prototype instead of making a key.
test.each<[string, AuthorValue, AuthorValue]>([
  ['texts that look like JSON', '{"a":1}', '{"a":1}'],
  ['dates', new Date(1000), 1000],
  ['things inside records', { a: [thing, 3, null] }, { a: [thing.dehydrate(), 3, null] }],
  ['a key "__proto__"', JSON.parse('{"__proto__":1}'), JSON.parse('{"__proto__":1}')],
])('dehydrates %s', (_, value, form) => {
  // Comparing JSON texts makes the order of keys count as well.
  expect(JSON.stringify(dehydrate_tree(value))).toBe(JSON.stringify(form));
});

test('references are read back as things of the database', () => {
  expect(rehydrate_tree(db, { a: [thing.dehydrate(), 3] })).toEqual({
    a: [{ found: '1702900000000x1' }, 3],
  });
});

test('a literal value is rebuilt as the very same object', () => {
  const object = new StaticObject({ b: [1] }, db, 'any');
  const node = new StaticNode([1], db, 'number');
  expect(rehydrate_tree(db, dehydrate_tree([object, node]))).toEqual([object, node]);
  // Within one database the identity must hold, not just equality; another database need only give
  // an equal object with the same id.
  expect(rehydrate_tree(db, object.dehydrate())).toBe(object);
  const other = rehydrate_tree(new MemoryDB(), object.dehydrate());
  expect([other._id(), other.is_equal_to(object)]).toEqual([object._id(), true]);
});

test('lists and values of every kind come back from their texts', () => {
  const list = db.static_list('text', ['a', 'b']);
  expect(rehydrate_tree(db, list.dehydrate()).all()).toEqual(['a', 'b']);
  // 'a' is its own text, while 5 becomes the "OuterStringified" prefix followed by 5.
  for (const value of ['a', 5, null, { a: [true] }]) {
    expect(rehydrate_tree(db, dehydrate_tree_to_string_safe(value))).toEqual(value);
  }
  // Classes are looked up as own keys, so an inherited name finds none.
  expect(() => rehydrate_tree(db, `${HYDRATE_STRING}<constructor>1`)).toThrow('unknown class');
});

test('JSON forms name their class', () => {
  const json = new StaticObject({ a: 1 }, db, 'any').to_json();
  expect(is_json_class(json)).toBe(true);
  expect(from_json(db, json).data).toEqual({ a: 1 });
  expect([{ _class: 'toString' }, { a: 1 }, 'text', null].map(is_json_class)).toEqual([
    false,
    false,
    false,
    false,
  ]);
});

test('a stored list is searched by the stored form', () => {
  expect(dehydrated_array_index_of([thing.dehydrate(), 3], thing)).toBe(0);
  // The form of a list is an object, which gives -1 without a search, even though an equal list is
  // stored.
  expect(dehydrated_array_index_of([[1, 2]], [1, 2])).toBe(-1);
});

test('members of literal data', () => {
  const child = (data: AuthorValue, name: string) => new StaticNode(data, db).child(name).get();
  // A key that contains a dot is found whole; otherwise the dot leads a level down.
  expect([child({ 'a.b': 1 }, 'a.b'), child({ a: { b: 2 } }, 'a.b'), child(null, 'a')]).toEqual([
    1,
    2,
    null,
  ]);
  expect(child({}, 'constructor')).toBeNull();
});
