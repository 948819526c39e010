/*
 * Checks two savings of a search, without a server: `meets_all` prepares what it compares with
 * once per search, and `filter` skips the look at rights for things that can't match. The first is
 * measured in processor time, the second by the calls of `see`.
 */
import { expect, test, vi } from 'vitest';
import { reference } from '../references.ts';
import { at_once } from '../turns.ts';
import { filter, meets_all } from './search.ts';
import type { Fields, Thing } from './store.ts';

const many = Array.from({ length: 10_000 }, (_, at) => `word${at}`);

test.each([
  ['in', many],
  ['text contains', many.join(' ')],
  ['prefix_search', many.join(' ')],
])('"%s" reads what it compares with once, not for each thing', (constraint_type, value) => {
  /** In microseconds of the processor. */
  const cost = (searches: number, things: number) => {
    const begin = process.cpuUsage();
    for (let search = 0; search < searches; search++) {
      const meets = meets_all([{ key: 'name', constraint_type, value }]);
      for (let at = 0; at < things; at++) meets({ name: `a name ${at}` });
    }
    const { user, system } = process.cpuUsage(begin);
    return user + system;
  };
  // Warms up the code, so that its compilation weighs less in the comparison.
  cost(20, 1);
  // The left side reads the ten thousand words once and tests 2000 things, the right side reads
  // them 40 times. Reading them for each thing would make that 2000 against 40.
  expect(cost(1, 2000)).toBeLessThan(cost(40, 1));
});

const [ann, bob] = [reference('ann'), reference('bob')];
// The last column lists whose rights are looked up, not what is found: with 'secret', message 3 is
// looked at too, though its text is 'other'. Only a reference rules things out early.
test.each<[string, field: string, constraint_type: string, value: string, looked_at: string[]]>([
  ['his own', 'to', 'equals', ann, ['1', '3']],
  ['those in whose list he is', 'readers', 'contains', ann, ['1']],
  ['all, whatever their texts say', 'text', 'equals', 'secret', ['1', '2', '3']],
  ['none for a text that has the name of a thing', 'text', 'equals', reference('secret'), []],
])(
  'of messages to one user, rights are looked up for %s',
  (_, key, constraint_type, value, ids) => {
    const message = (id: string, data: Fields): Thing => {
      return { database: 'live', type: 'custom.message', version: 1, id, data };
    };
    const messages = [
      message('1', { to: ann, readers: [bob, ann], text: 'secret' }),
      message('2', { to: bob, readers: [bob], text: 'secret' }),
      message('3', { to: ann, text: 'other' }),
    ];
    const see = vi.fn(({ data }: Thing) => data ?? undefined);
    at_once(filter(messages, [{ key, constraint_type, value }], see));
    expect(see.mock.calls.map(([{ id }]) => id)).toEqual(ids);
  },
);
