/*
 * Runs the derived lists against an in-memory database with two books and checks type, items and
 * order. Each kind of list is built directly, then dehydrated and rehydrated, and must give the
 * same items both times. Separate tests cover stray values in a list of things, payloads with a
 * class prefix, and a list passed as an operator's argument.
 */
import '@/mobile/prelude';
import { beforeAll, expect, test } from 'vitest';
import { dehydrate_prefix, dehydrate_tree, rehydrate } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import { ConcatList } from './ConcatList';
import { IntersectList } from './IntersectList';
import type { ListWrapper } from './ListWrapper';
import { MinusList } from './MinusList';
import { NodeList } from './NodeList';
import { SortedList } from './SortedList';
import { TransformList } from './TransformList';
import { UniqueList } from './UniqueList';

const BOOK = 'custom.book';
const db = new MemoryDB();

beforeAll(() => {
  add_thing_types({
    book: { title: 'text', pages: 'number', tags: 'list.text' },
    shelf: { books: 'list.custom.book' },
  });
  // Code that asks the Lib for its database gets this same one, which the `toBe(db)` check below
  // relies on.
  open_world({ lib: { db_instance: () => db } });
  db.add(BOOK, {
    emma: { title: 'Emma', pages: 474, tags: ['irony', 'village'] },
    odes: { title: 'Odes', pages: 90 },
  });
});

test('what is no thing in a list of things is none of them, and keeps nobody from the others', () => {
  // Only 'emma' names a book that was added; the number, the empty text and the null have to drop
  // out without an error.
  db.add('custom.shelf', { first: { books: [3, 'emma', '', null] } });
  const books = new NodeList(db.get_node('first.books'));
  expect(books.all().map((book: AuthorValue) => book?._id())).toEqual(['emma']);
});

const texts = (...items: string[]) => db.static_list('text', items);
/**
 * Nulls are allowed because combine filters them out: the ConcatList case has one between two
 * lists and still expects b, a, b.
 */
const lists = (...items: (ListWrapper | null)[]) => db.static_list('list.text', items);
/**
 * The null entry stands for no sort and must be passed over; the second sorts by the item itself,
 * so b, c, a becomes c, b, a.
 */
const by_itself = { sorts_list: [null, { self: true, descending: true }] };
const title = { ktype_id: BOOK, message: 'title' };

test.each<[string, () => ListWrapper, string, unknown[]]>([
  ['TransformList', () => new TransformList(db.find(BOOK), title), 'text', ['Emma', 'Odes']],
  [
    'ConcatList',
    () => new ConcatList(lists(texts('b'), null, texts('a', 'b'))),
    'text',
    ['b', 'a', 'b'],
  ],
  ['ConcatList', () => new ConcatList(lists()), 'text', []],
  [
    'IntersectList',
    () => new IntersectList(lists(texts('b', 'a'), texts('a', 'b', 'c'))),
    'text',
    ['a', 'b'],
  ],
  [
    'MinusList',
    () => new MinusList(lists(texts('b', 'a', 'b', 'c'), texts('a'))),
    'text',
    ['b', 'b', 'c'],
  ],
  ['MinusList', () => new MinusList(lists(texts('b'))), 'text', ['b']],
  ['UniqueList', () => new UniqueList(texts('b', 'a', 'b')), 'text', ['b', 'a']],
  ['SortedList', () => new SortedList(texts('b', 'c', 'a'), by_itself), 'text', ['c', 'b', 'a']],
  ['NodeList', () => new NodeList(db.get_node('emma.tags')), 'text', ['irony', 'village']],
])('a %s is a list like any other', (_, make, ktype_id, items) => {
  const list = make();
  // Order counts here: the intersection of b, a with a, b, c is expected as a, b. The empty
  // ConcatList must still know its type, 'text'.
  expect([list.get_item_ktype_id(), list.all()]).toEqual([ktype_id, items]);
  expect(rehydrate(db, dehydrate_tree(list)).all()).toEqual(items);
  expect(list.db).toBe(db);
});

test('older forms of them are still read', () => {
  const source_list = dehydrate_tree(texts('b', 'a', 'b'));
  // A text payload follows the prefix as it is, such as a dehydrated list or the key 'emma.tags';
  // an object is turned into JSON first.
  const all = (class_name: string, payload: unknown) =>
    rehydrate(
      db,
      dehydrate_prefix(class_name) +
        (typeof payload === 'string' ? payload : JSON.stringify(payload)),
    ).all();
  expect(all('UniqueList', source_list)).toEqual(['b', 'a']);
  expect(all('ConcatList', dehydrate_tree(lists(texts('a'), texts('b'))))).toEqual(['a', 'b']);
  expect(all('MinusList', dehydrate_tree(lists(texts('a', 'b'), texts('b'))))).toEqual(['a']);
  // Sorting keeps repeats: b, a, b in descending order is b, b, a.
  expect(all('SortedList', { source_list, properties: by_itself })).toEqual(['b', 'b', 'a']);
  const transform_data = { ktype_id: 'text', message: 'to_uppercase' };
  expect(all('TransformList', { source_list, transform_data })).toEqual(['B', 'A', 'B']);
  expect(all('NodeList', 'emma.tags')).toEqual(['irony', 'village']);
});

test('an operator is given things as they were', () => {
  // The argument is itself a list, which the constructor dehydrates into the query. It has to work
  // as a list again when the operator runs: 'a' is not in b, c and 'b' is.
  const same = new TransformList(texts('a', 'b'), {
    ktype_id: 'text',
    message: 'is_contained_by_list',
    arg: texts('b', 'c'),
  });
  expect(ktypes.get(same.get_item_ktype_id()).id()).toBe('sys.bool');
  expect(same.all()).toEqual([false, true]);
});
