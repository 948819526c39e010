/*
 * Checks that held results answer later searches without the server. Each question is put to a
 * list found anew by `db.find`, and `db.asked` tells whether the server was needed: its length is
 * noted after the first answers and must not grow after that. The tests share `db`, which each
 * replaces before it searches.
 */
import { beforeAll, expect, test } from 'vitest';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import type { SearchConstraint } from '../search_constraints';
import type { ListWrapper } from '../values/ListWrapper';

const JOB = 'custom.job';
const ANNS: SearchConstraint = { key: 'worker', constraint_type: 'equals', value: 'Ann' };
const LONG: SearchConstraint = { key: 'hours', constraint_type: 'greater than', value: 1 };
let db: MemoryDB;

beforeAll(() => {
  add_thing_types({ job: { worker: 'text', hours: 'number' } });
  open_world({ lib: { db_instance: () => db } });
});

type Question = [
  constraints: SearchConstraint[],
  order: 'up' | 'down',
  ask: (list: ListWrapper) => unknown,
];
const ids = (from: number, n: number) => (list: ListWrapper) =>
  list.get_children(from, n).map((job) => job._id());
/**
 * No test here has more than five jobs, so this window reaches past the end of the list.
 */
const all = ids(0, 1000);
const count = (list: ListWrapper) => list.length();
const has_two = (list: ListWrapper) => list.length_equals(2);
const has_none = (list: ListWrapper) => list.length_equals(0);
const has_more_than = (n: number) => (list: ListWrapper) => list.length_greater_than(n);

// The order within a row matters: each question meets what those before it have left behind. Of
// five jobs, 1 and 3 are Ann's, with 7 and 21 hours, so `has_two` holds in the first row.
test.each<[name: string, size: number, ...Question[]]>([
  ['a compared count and a wider one', 5, [[LONG, ANNS], 'up', has_two], [[LONG], 'up', count]],
  [
    'counts, each wider than the one before',
    3,
    [[ANNS], 'up', has_more_than(1)],
    [[ANNS, LONG], 'up', count],
    [[], 'up', count],
  ],
  [
    'some of a whole list, and that in another order',
    5,
    [[], 'up', all],
    [[ANNS, LONG], 'down', ids(0, 3)],
    [[], 'down', ids(0, 1)],
  ],
  [
    'an emptiness test in another order',
    0,
    [[], 'down', all],
    [[LONG], 'up', all],
    [[], 'up', has_none],
  ],
  [
    'a list that was counted before, and a later row',
    0,
    [[ANNS], 'down', has_two],
    [[ANNS, LONG], 'up', all],
    [[LONG], 'down', ids(1, 1)],
  ],
])('what was answered once needs no server again: %s', (_, size, ...questions) => {
  db = new MemoryDB();
  // Multiples of 7 modulo 31 don't repeat within 31 jobs, so none tie when sorted by hours: five
  // jobs have 0, 7, 14, 21 and 28.
  const jobs = Array.from({ length: size }, (_, at) => [
    `job ${at}`,
    { worker: at % 2 ? 'Ann' : 'Bob', hours: (at * 7) % 31 },
  ]);
  db.add(JOB, Object.fromEntries(jobs));
  const answers = () =>
    questions.map(([constraints, order, ask]) =>
      ask(db.find(JOB, constraints, [{ sort_field: 'hours', descending: order === 'down' }])),
    );
  const first = answers();
  const { length } = db.asked;
  expect(answers()).toEqual(first);
  expect(db.asked.slice(length)).toEqual([]);
});

test('rows of equal value stand as the server has them, whichever list they come from', () => {
  db = new MemoryDB();
  db.add(JOB, { a: { worker: 'Ann', hours: 1 }, b: { worker: 'Ann', hours: 2 } });
  expect(all(db.find(JOB, [], [{ sort_field: 'hours', descending: true }]))).toEqual(['b', 'a']);
  const { length } = db.asked;
  // Both jobs are Ann's, so the worker doesn't order them. Taking over the order of the list read
  // before would give b, then a.
  expect(all(db.find(JOB, [], [{ sort_field: 'worker', descending: false }]))).toEqual(['a', 'b']);
  expect(db.asked).toHaveLength(length);
});
