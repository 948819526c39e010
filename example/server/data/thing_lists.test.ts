import { expect, test, vi } from 'vitest';
import { at_once } from '../turns.ts';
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
  expect(read.mock.calls.length).toBe(2 * asked);
});
