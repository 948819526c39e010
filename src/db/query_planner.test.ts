/*
 * Feeds a planner with statistics as loads would report them, then checks which remembered search
 * it picks and what filtering is left to the phone. The later tests cover the bookkeeping behind
 * that choice: merged ranges, the one order of constraints, and the list of orders left to the
 * server. That last list belongs to the module, not to a planner, so entries outlive the test that
 * adds them.
 */
import { expect, test } from 'vitest';
import {
  add_bad_in_memory_sort,
  can_sort_locally,
  QueryPlanner,
  sort_constraints,
} from './query_planner';
import type { SearchConstraint } from './search_constraints';

const TYPE = 'custom.book';
const novel: SearchConstraint = { key: 'genre', constraint_type: 'equals', value: 'novel' };
const long: SearchConstraint = { key: 'pages', constraint_type: 'greater than', value: 200 };
/**
 * The phone can't test this type, unlike the two above, so a search that lacks it can't stand in.
 */
const about_love: SearchConstraint = {
  key: 'title',
  constraint_type: 'text contains',
  value: 'love',
};
const by_title = [{ sort_field: 'title', descending: false }];
const by_pages = [{ sort_field: 'pages', descending: true }];
const shuffled = [{ sort_field: '_random_sorting' }];

interface Loaded {
  of?: SearchConstraint[];
  length?: number;
  loaded?: number;
  loading_to?: number;
}
/**
 * The length belongs to the list of constraints, the rest to its search by title. `loading_to`
 * defaults to `loaded`, which means that no load is under way.
 */
function planner_with({ of = [], length, loaded, loading_to = loaded }: Loaded): QueryPlanner {
  const planner = new QueryPlanner();
  if (length !== undefined) planner.update(TYPE, of, null, { length });
  if (loaded !== undefined) planner.update(TYPE, of, by_title, { from: 0, loaded, loading_to });
  return planner;
}

// A list of novels, sorted by title unless said otherwise, is served by the search of all books, or not.
test.each<[Loaded, { n?: number; sorts?: typeof shuffled; with?: SearchConstraint }, boolean]>([
  [{ length: 50, loaded: 50 }, {}, true],
  [{ length: 50, loaded: 50 }, { sorts: by_pages }, true],
  [{ length: 50, loaded: 50 }, { sorts: shuffled }, false],
  [{ length: 50, loaded: 50 }, { with: about_love }, false],
  [{ length: 50 }, { sorts: shuffled }, true],
  [{ length: 1000, loaded: 900 }, {}, true],
  [{ length: 1000, loaded: 900 }, { n: 10 }, false],
  [{ length: 1100, loaded: 100 }, {}, false],
  [{ length: 1100, loaded: 100, loading_to: 600 }, {}, true],
  [{ loaded: 20 }, {}, true],
  [{ loaded: 20 }, { n: 400 }, true],
  [{ loaded: 20 }, { n: 10 }, false],
  [{ loaded: 120 }, {}, false],
])('%j serves %j: %s', (loaded, { n, sorts = by_title, with: other }, serves) => {
  // With 900 of 1000 loaded, 100 remain: below 200, so a reader of all is served, but above 1.5 *
  // 10, so a reader of 10 is not. With 100 of 1100 loaded, 1000 remain, and it takes a load under
  // way to 600, past half the length, to serve.
  const wanted = other ? [novel, other] : [novel];
  // Sorts `wanted` in place, so the expected list below has the planner's order as well.
  const { search, leftover } = planner_with(loaded).pick_search(TYPE, wanted, sorts, n);
  expect({ constraints: search.constraints, leftover }).toEqual(
    serves ? { constraints: [], leftover: [novel] } : { constraints: wanted, leftover: [] },
  );
});

test('the loaded search that leaves the least to the phone serves', () => {
  // This search would do as well, with 100 items remaining, but leaves two constraints to the
  // phone; the one under `long` leaves one.
  const planner = planner_with({ length: 1000, loaded: 900 });
  planner.update(TYPE, [long], null, { length: 500 });
  planner.update(TYPE, [long], by_title, { from: 0, loaded: 400, loading_to: 400 });
  const { search, leftover } = planner.pick_search(TYPE, [long, novel], by_title);
  expect([search.constraints, leftover]).toEqual([[long], [novel]]);
});

test('statistics tell of gaps, and keep the greater where asked to', () => {
  const planner = planner_with({ loaded: 400 });
  const stats = () => planner.get_stats(TYPE, [], by_title);
  planner.update(TYPE, [], by_title, { from: 400, loaded: 800 });
  // 100 is below the known 400, so the flag makes this call change nothing.
  planner.update(TYPE, [], by_title, { loading_to: 100 }, true);
  expect(stats()).toMatchObject({ from: 0, loaded: 800, loading_to: 400, has_gaps: false });
  // The range before ended at 800, so 1200 leaves a hole. The next range joins on at 1600, yet the
  // gap stays noted.
  planner.update(TYPE, [], by_title, { from: 1200, loaded: 1600 });
  planner.update(TYPE, [], by_title, { from: 1600, loaded: 2000 });
  expect(stats()?.has_gaps).toBe(true);
});

test('constraints have one order, those for the server first', () => {
  const either = (...opts: SearchConstraint[]) => ({ constraint_type: 'or', opts });
  const ordered = [about_love, either(long), either(novel), novel, long];
  // Sorting works in place, hence the copy.
  const texts = (list: SearchConstraint[]) =>
    sort_constraints([...list]).map((one) => JSON.stringify(one));
  expect(texts(ordered.toReversed())).toEqual(texts(ordered));
  expect(texts(ordered)[0]).toBe(JSON.stringify(about_love));
});

test('an order that the server sees otherwise is left to the server', () => {
  // Has to come before the entry is added, since nothing removes it again.
  expect(can_sort_locally(TYPE, by_title, [novel])).toBe(true);
  // Entries are matched as text, so the properties must stand in the order type, sorts_list,
  // constraints.
  add_bad_in_memory_sort(
    JSON.stringify({ type: TYPE, sorts_list: by_title, constraints: [novel] }),
  );
  expect(can_sort_locally(TYPE, by_title, [novel])).toBe(false);
  expect(can_sort_locally(TYPE, by_title, [])).toBe(true);
});
