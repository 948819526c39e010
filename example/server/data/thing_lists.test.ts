/*
 * Runs the cached lists by hand, with a counted reader or a real store, to check what is kept,
 * what is merged in during a read and how often the source is read.
 */
import { expect, test, vi } from 'vitest';
import { at_once } from '../turns.ts';
import { open_store } from './store.ts';
import { thing_lists } from './thing_lists.ts';

test('of types that nobody has written, nothing is kept', () => {
  const read = vi.fn(() => []);
  const lists = thing_lists(read);
  const ask = () => {
    at_once(lists.load('live', 'x'));
    return lists.things('live', 'x');
  };
  expect(ask()).toEqual([]);
  const asked = read.mock.calls.length;
  ask();
  // An empty list isn't kept, so each round reads once in load and once in things: 2 calls, then
  // 4.
  expect(read.mock.calls.length).toBe(2 * asked);
});

test('a file of things that arrives while their list is read stands in it', () => {
  const store = open_store();
  const type = 'custom.note';
  store.write([{ id: 'known', type, changes: {} }]);
  const reading = store.load_things('live', type);
  reading.next();
  store.stage('file', type, [{ _id: 'arrived' }]);
  store.take_staged('file', 'live');
  at_once(reading);
  expect(store.things('live', type).map(({ id }) => id)).toEqual(['arrived', 'known']);
  store.close();
});

test('however many wait for a list, it is read once', () => {
  const thing = { database: 'live', type: 'x', version: 1, data: {} };
  const all = Array.from({ length: 1200 }, (_, at) => ({ ...thing, id: `${10_000 + at}` }));
  const read = vi.fn((_database, _type, after: string, most: number) =>
    all.filter(({ id }) => id > after).slice(0, most),
  );
  const lists = thing_lists(read);
  let waiting = Array.from({ length: 5 }, () => lists.load('live', 'x'));
  // Each step reads one piece for all five: 500, 500, then 200, which is short and ends the list.
  // The fourth and fifth find it kept.
  while (waiting.length) waiting = waiting.filter((one) => !one.next().done);
  expect(lists.things('live', 'x')).toEqual(all);
  expect(read).toHaveBeenCalledTimes(3);
});
