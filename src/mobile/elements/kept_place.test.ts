import { expect, test } from 'vitest';
import { moved_by } from './kept_place';

const HEIGHT = 10;
const in_sight = (items: string, from: number) =>
  [...items].map((item, index) => ({ item, place: index * HEIGHT })).slice(from);

test.each([
  ['abcdef', 'xyabcdef', 20],
  ['abcdef', 'bcdef', -10],
  ['abcdef', 'abcdefgh', 0],
  // The first that is seen went to the start; the others stand as they did.
  ['abcdef', 'cabdef', 0],
  // It has gone.
  ['abcdef', 'abdef', -10],
  ['abcdef', 'uvwxyz', 0],
])('of %s, scrolled to "c", the rows have moved in %s by %i', (before, after, distance) => {
  const items = [...after];
  expect(moved_by(in_sight(before, 2), items, (index) => index * HEIGHT)).toBe(distance);
});
