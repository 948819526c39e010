/*
 * Runs a search over many things while other callbacks write to the same store, and checks that
 * the answer holds the state from before those writes. A second search then has to find them. At
 * the end a refused group of writes must leave the list of things as it was.
 */
import { expect, test } from 'vitest';
import { open_database } from './database.ts';
import { privacy } from './privacy.ts';
import { open_store } from './store.ts';
import { watched_searches } from './watched_searches.ts';

const MANY = 30_000;

test('others have their turns while many things are searched, and the answer tells of one moment', async () => {
  const store = open_store();
  const definition = { _id: 'shop', app_version: 'live', user_types: { part: {} } };
  const world = { store, privacy: privacy({ definition }, () => false) };
  const { ask, ask_in_turns } = open_database({ ...world, searches: watched_searches(world) });
  const part = (id: number, name_text: string) => ({
    id: `part ${String(id).padStart(9, '0')}`,
    type: 'custom.part',
    changes: { name_text },
  });
  // 7 and 30,000 share no divisor, so each number from 0 to 29,999 is given once, but not in the
  // order of the ids: part 4286 gets 30,002 % 30,000 = 2.
  store.write(Array.from({ length: MANY }, (_, id) => part(id, `part ${(id * 7) % MANY}`)));
  store.things('live', 'custom.part');
  const before = store.version();
  const wanted = {
    type: 'custom.part',
    constraints: [{ key: 'name_text', constraint_type: 'text contains', value: 'part' }],
    sorts_list: [{ sort_field: 'name_text', descending: true }],
    n: 2,
  };
  const names = ({ hits: { hits } }: { hits: { hits: { _source: { name_text: string } }[] } }) =>
    hits.map(({ _source }) => _source.name_text);

  let turns = 0;
  let is_done = false;
  const others = () => {
    turns++;
    // One write changes a thing that the search already has in its list, and adds one that it
    // hasn't. Both names would come first if they got in.
    if (turns === 2) store.write([part(MANY - 1, 'part of the last moment'), part(MANY, 'part z')]);
    if (!is_done) setImmediate(others);
  };
  setImmediate(others);
  const asker = { database: 'live' };
  const found = (await ask_in_turns('search', wanted, asker)) as never;
  is_done = true;
  // Shows that the write in the second turn came before the search had ended; otherwise the next
  // checks would prove nothing.
  expect(turns).toBeGreaterThan(2);
  // Names are ordered as text, so 9999 comes before 29999 when descending.
  expect(names(found)).toEqual(['part 9999', 'part 9998']);
  expect(found).toMatchObject({ search_version: before, at_end: false });
  expect(names(ask('search', wanted, asker) as never)).toEqual([
    'part z',
    'part of the last moment',
  ]);

  expect(() =>
    store.together(() => {
      store.write([part(MANY + 1, 'part zz')]);
      // Inside the group its own write is seen: 30,000, the one added during the search and this
      // one. The throw takes back just the last.
      expect(store.things('live', 'custom.part')).toHaveLength(MANY + 2);
      throw new Error('refused');
    }),
  ).toThrow('refused');
  expect(store.things('live', 'custom.part')).toHaveLength(MANY + 1);
});
