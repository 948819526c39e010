/*
 * Tests how things and their fields are read, written, turned into text and loaded, with a
 * MemoryDB as the database. The book type is declared once, and a new db with two books is made
 * before each test, so that writes don't reach the next one. Tests reach fields through book() and
 * child(), and stored() gives the raw value that a write has left. Tests of loading hold the db,
 * act, and then release it.
 */
import '@/mobile/prelude';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import client_config from '@/client_config';
import { HYDRATE_STRING } from '@/constants/hydration';
import { register_logger } from '@/logger';
import { autorun, wait_for_updates } from '@/u/shared/async/autorun';
import { NotReadyError } from '@/u/shared/errors';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import { rehydrate_tree } from '../hydrate';

const BOOK = 'custom.book';
const here = { lat: 1, lng: 2, address: 'Here' };
const there = { lat: 5, lng: 6, address: 'There' };
const logged: unknown[] = [];
register_logger({ log: (_level, message) => logged.push(message) });

let db: MemoryDB;
const book = (id = 'emma') => db.get(id);
const stored = (field: string) => book().child(field).raw();

beforeAll(() => {
  add_thing_types({
    book: {
      title: 'text',
      author: 'custom.book',
      tags: 'list.text',
      sequels: 'list.custom.book',
      place: 'geographic_address',
      open: 'date_range',
    },
  });
  // The function reads the variable at each call, so the world opened once follows the new db of
  // every test.
  open_world({ lib: { db_instance: () => db } });
});
beforeEach(() => {
  // The logger was registered once and pushes to this very array, so it is emptied in place.
  logged.length = 0;
  db = new MemoryDB();
  // This has the form of a dehydrated value. Stored in fields typed as text, it has to come back
  // unchanged, while the same marker in the author field of emma is a real reference to odes.
  const marked = `${HYDRATE_STRING}<ListWrapper>{"t":"All","type":"user"}`;
  db.add(BOOK, {
    emma: {
      title: 'Emma',
      author: `${HYDRATE_STRING}odes`,
      sequels: [`${HYDRATE_STRING}odes`],
      tags: ['a', 'b', 'a'],
      place: here,
      about: { size: { pages: 3 } },
    },
    odes: { title: marked, tags: [marked, `${HYDRATE_STRING}emma`] },
  });
});

test('a field is read by its type', () => {
  const emma = book();
  expect(emma.child('author').get().child('title').raw()).toContain('ListWrapper');
  expect(emma.child('sequels').get().all().map(String)).toEqual(['DBNode<odes>']);
  expect(emma.child('place').get()).toEqual(here);
  // about is not among the declared fields of the type, yet its content can be read, also by a
  // path with a dot.
  expect(emma.child('about').get().child('size.pages').get()).toBe(3);
  // Plain objects inherit constructor, so null shows that a lookup stops at the fields of the
  // thing itself.
  expect([emma.child('constructor').get(), emma._type(), emma.exists()]).toEqual([
    null,
    BOOK,
    true,
  ]);
  expect(book('nobody').exists()).toBe(false);
});

test('a text that looks like a reference is the text that somebody typed', () => {
  const odes = book('odes');
  expect(odes.child('title').get()).toBe(odes.child('title').raw());
  expect(odes.child('tags').get().all()).toEqual(odes.child('tags').raw());
});

test('things and fields come back from their texts', () => {
  const field = book().child('about').child('size.pages');
  // The field was reached in two steps, and its text has to lead back through both of them.
  expect(rehydrate_tree(db, field.dehydrate()).get()).toBe(3);
  expect(rehydrate_tree(db, book().dehydrate()).is_equal_to(book())).toBe(true);
  expect(book().is_equal_to(book('odes'))).toBe(false);
});

test('who reads a thing that loads runs again when it is there, and when it changes', async () => {
  const updates = () => new Promise<void>((resolve) => wait_for_updates(resolve));
  const titles: unknown[] = [];
  db.hold();
  const reader = autorun(() => titles.push(book().child('title').get()));
  // With false, raw throws while the thing loads. The reader's run during the hold adds no title
  // either, which is why the list below starts with Emma.
  expect(() => book().child('title').raw(false)).toThrow(NotReadyError);
  db.release();
  await updates();
  book().child('title').set('Emma!');
  await updates();
  reader.destroy();
  expect(titles).toEqual(['Emma', 'Emma!']);
  // The reader and the direct read both need the thing, yet it is asked for once, and the write
  // causes no second get.
  expect(db.asked.map(([command]) => command)).toEqual(['get']);
});

// Duplicates that are stored already stay. tags holds a, b, a, and of the added b, c, c only the
// first c is new, which gives a, b, a, c. In the last row the two [2] are equal by content and the
// two places by their coordinates, so one of each is added.
test.each<[string, string, unknown[], unknown]>([
  ['what it has already is not added', 'tags', ['b', 'c', 'c'], ['a', 'b', 'a', 'c']],
  ['nothing is added to a field without a list', 'title', ['x'], 'Emma'],
  ['a list begins with the first item', 'new', [1, [2], [2], here, here], [1, [2], here]],
])('adding to a list: %s', (_, field, added, expected) => {
  book().exists();
  book().child(field).push_list(added);
  expect(stored(field)).toEqual(expected);
});

test('a list takes as many items as fit, and says that it is full', () => {
  // Three items are stored and four are allowed: c still fits, d does not. What fitted is kept
  // although push_list throws.
  vi.spyOn(client_config, 'MAX_LIST_LENGTH', 'get').mockReturnValue(4);
  book().exists();
  expect(() => book().child('tags').push_list(['c', 'd'])).toThrow('List at maximum length (4)');
  expect(stored('tags')).toEqual(['a', 'b', 'a', 'c']);
  vi.restoreAllMocks();
});

test('removing takes the first equal text, and every equal place', () => {
  // tags starts as a, b, a and loses only its first a. places loses both copies of here in one
  // call, and there stays because its coordinates differ. A reference is removed by passing the
  // thing it leads to.
  book().child('places').set([here, there, here]);
  book().child('tags').remove('a');
  book().child('places').remove(here);
  book().child('sequels').remove(book('odes'));
  expect([stored('tags'), stored('places'), stored('sequels')]).toEqual([['b', 'a'], [there], []]);
});

test('lists that are changed before the thing is there keep what it has', () => {
  // The changes made during the hold have to be applied to the loaded a, b, a and not to an empty
  // list: c and d go to the end and b goes out, which gives a, a, c, d. title holds a text, so its
  // push ends in a logged error.
  db.hold();
  book().child('tags').push('c');
  book().child('tags').push('d');
  book().child('tags').remove('b');
  book().child('title').push('x');
  db.release();
  expect(stored('tags')).toEqual(['a', 'a', 'c', 'd']);
  expect(logged).toContain('path is not array');
});

test('a write changes the thing and nothing else', () => {
  // Following __proto__ as an ordinary property would reach Object.prototype, and polluted would
  // then show on the empty object tested below. It has to become an own key of the stored value
  // instead.
  book().child('about.size').child('__proto__.polluted').set(1);
  book().child('deep.er.est').set(2);
  expect(stored('deep.er')).toEqual({ est: 2 });
  expect(Object.keys(stored('about.size'))).toEqual(['pages', '__proto__']);
  expect(({} as { polluted?: number }).polluted).toBeUndefined();
  // The record in the MemoryDB keeps its content, so a write may not change the loaded data in
  // place.
  expect(db.things.get('emma')?.data.about).toEqual({ size: { pages: 3 } });
});

test('a deleted thing is gone at once', () => {
  expect(book().exists()).toBe(true);
  // Nothing is awaited between the delete and the reads that follow.
  book().delete();
  expect([book().exists(), book().child('title').get()]).toEqual([false, null]);
});

test('samples answer as things, and are led back to by their ids', () => {
  const sample = db.get(`sample:${BOOK}`);
  expect([sample._type(), sample.exists(), db.get(sample._id()).is_equal_to(sample)]).toEqual([
    BOOK,
    false,
    true,
  ]);
  expect(sample.child('title').get()).toBe('Lorem ipsum...');
  expect(rehydrate_tree(db, sample.child('title').dehydrate()).get()).toBe('Lorem ipsum...');
  // No type belongs to this id, and the sample still has to answer with the id of some type.
  expect(db.get('sample:custom.unknown.')._type()).toBeTypeOf('string');
});
