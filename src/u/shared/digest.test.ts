/*
 * Compares the hashing with Node's own MD5. For whole values the table spells out the exact text
 * that the walk feeds to the hasher, so a changed separator shows.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { digest, incremental_digest } from './digest';

const md5 = (text: string) => createHash('md5').update(text, 'utf8').digest('hex');

test.each(['', 'abc', 'é😀\ud83d!', 'x'.repeat(1000)])('digest of %j', (text) => {
  expect(digest(text)).toBe(md5(text));
});

const shared = { x: 1 };
const cycle: Record<string, unknown> = { a: 'b' };
cycle.self = cycle;
const date = new Date(0);

// An object met again leaves only its key: `two|` runs straight into `end|`, and `self|` into the
// closing `|oe`.
test.each<[unknown, string]>([
  ['a|b', 's|a||b'],
  [12, 'r|12'],
  [Number.NaN, 'r|NaN'],
  [undefined, 'r|undefined'],
  [['x', 1], 'os|0|s|x1|r|1|oe'],
  [{ k: null, 'a|': true }, 'os|k|r|nulla||r|true|oe'],
  [{ b: 1, 2: 1 }, 'os|2|r|1b|r|1|oe'],
  [{ one: shared, two: shared, end: '' }, 'os|one|os|x|r|1|oetwo|end|s||oe'],
  [cycle, 'os|a|s|bself||oe'],
  [date, `os|d|${date}|oe`],
])('the walk of %j', (value, pieces) => {
  expect(incremental_digest(value)).toBe(md5(pieces));
});
