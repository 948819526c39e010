/*
 * Gives `with_edits` three small definitions, as they were before, with the authors' edits and as
 * the file has them now, and compares what it makes of them.
 */
import { expect, test } from 'vitest';
import { with_edits } from './unpublished_edits.ts';

const text = (words: string) => ({ '%x': 'TextExpression', '%e': { 0: words } });
/**
 * With its id a button is merged member by member in spite of its "%x", while `text` has no id and
 * is taken whole. So in the row below `w`, which the author left at 1, becomes the file's 2, and
 * `t` stays the author's.
 */
const button = (properties: object, more = {}) => ({
  id: 'b',
  '%x': 'Button',
  '%p': properties,
  ...more,
});
const step = (id: string) => ({ id, '%x': 'NewThing' });

test.each<[string, before: unknown, edited: unknown, now: unknown, made: unknown]>([
  [
    'what only the file has changed',
    { a: 1, b: 1 },
    { a: 2, b: 1 },
    { a: 1, b: 3 },
    { a: 2, b: 3 },
  ],
  ['what both have changed', { a: 1 }, { a: 2 }, { a: 3 }, { a: 2 }],
  ['what the author has deleted', { a: { b: 1 } }, {}, { a: { b: 2 } }, {}],
  ['what the file lacks', { a: { b: 1, c: 1 } }, { a: { b: 2, c: 1 } }, {}, { a: { b: 2, c: 1 } }],
  [
    'an expression, whose halves mean nothing',
    button({ t: text('a'), w: 1 }),
    button({ t: text('b'), w: 1 }),
    button({ t: { '%x': 'Search' }, w: 2 }, { name: 'New' }),
    button({ t: text('b'), w: 2 }, { name: 'New' }),
  ],
  [
    'the steps of a workflow',
    { actions: { 0: step('a') } },
    { actions: { 0: step('a'), 1: step('mine') } },
    { actions: { 0: step('theirs'), 1: step('a') } },
    { actions: { 0: step('theirs'), 1: step('a'), 2: step('mine') } },
  ],
])('an edit stays on top of a changed file: %s', (_, before, edited, now, made) => {
  expect(with_edits(before, edited, now)).toEqual(made);
});
