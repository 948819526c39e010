/*
 * Runs a table of cases through `settle`: each row gives entries in arrival order and the paths of
 * open edits, then the changes and the waiting entries that must come out. Rows are written as
 * short pairs of dotted path and data, turned into full entries before the call and back into
 * pairs after it.
 */
import { expect, test } from 'vitest';
import { settle } from './changes';

type Change = [path: string, data: unknown];

test.each<[string, entries: Change[], open: string[], changes: Change[], waiting: Change[]]>([
  [
    'a change replaces those below it',
    [
      ['a.b', 1],
      ['a', 2],
    ],
    [],
    [['a', 2]],
    [],
  ],
  [
    'a change goes into one above it',
    [
      ['a', {}],
      ['a.b.c', 1],
    ],
    [],
    [['a', { b: { c: 1 } }]],
    [],
  ],
  ['an entry waits for an edit above it', [['a.b', 1]], ['a'], [], [['a.b', 1]]],
  [
    'an entry waits for an edit below it',
    [
      ['a', 1],
      ['ab', 2],
    ],
    ['a.b'],
    [['ab', 2]],
    [['a', 1]],
  ],
  [
    'none overtakes one that waits',
    [
      ['a', 1],
      ['a.c', 2],
    ],
    ['a.b'],
    [],
    [
      ['a', 1],
      ['a.c', 2],
    ],
  ],
  ['the whole definition waits for any edit', [['', {}]], ['a.b'], [], [['', {}]]],
  [
    'what came and went has left a way to it',
    [
      ['a.b', 1],
      ['a.b', null],
    ],
    [],
    [
      ['a.b', {}],
      ['a.b', null],
    ],
    [],
  ],
])('%s', (_, entries, open, changes, waiting) => {
  // The empty path splits into one empty key, which the filter drops, so '' becomes [], the whole
  // definition.
  const told = entries.map(([path, data], at) => ({
    path: path.split('.').filter(Boolean),
    data,
    last_change: at,
  }));
  const short = ({ path, data }: { path: readonly string[]; data: unknown }) => [
    path.join('.'),
    data,
  ];
  const settled = settle(told, open);
  // Order counts in both lists: a removal, for example, must come after the {} that precedes it.
  expect([settled.changes.map(short), settled.waiting.map(short)]).toEqual([changes, waiting]);
});
