import { range_states } from '@/constants/db';
import { get_or_make } from '@/u/shared/get_or_make';
import type { DB, QueryNode } from '../db';
import type { Row } from '../in_memory/grouping';
import { GroupByBucketer } from '../plans/GroupByBucketer';
import type { Grouping } from '../plans/plan_kind';
import type { SearchConstraint } from '../search_constraints';

/** The cache keys of grouped lists, by type: among a thousand other lists they would take long to find. */
const grouped_lists = new WeakMap<DB, Map<string, Set<string>>>();

export function note_groups(db: DB, plan: QueryNode): void {
  const by_type = get_or_make(grouped_lists, db, () => new Map<string, Set<string>>());
  get_or_make(by_type, plan.type, () => new Set<string>()).add(db.get_cache_key(plan));
}

/**
 * A grouped list tells for which values the server has things: where it has none, all that a search
 * finds was made or changed here. So a list in sections shows a new section also without a connection.
 * Gives the server's version of the groups that tell so.
 */
export function version_without_any(db: DB, search: QueryNode): number | undefined {
  const keys = grouped_lists.get(db)?.get(search.type);
  for (const key of keys ?? []) {
    const entry = db.result_cache.get(key);
    if (!entry) {
      keys?.delete(key);
      continue;
    }
    const { plan, ranges } = entry;
    const [range, ...others] = ranges;
    const has_all = range?.state === range_states.AVAILABLE && !range.from && range.at_end;
    if (!has_all || others.length || plan.groupings.length > 1) continue;
    if (!is_within(search.constraints, plan.constraints)) continue;
    const bucket = bucket_of(search, plan);
    // What was changed here has its rows, too.
    const rows: Row[] = (range.without_edits ?? range).results;
    const is_new = bucket !== undefined && !rows.some(({ grouping0 }) => grouping0 === bucket);
    if (is_new && range.search_version !== undefined) return range.search_version;
  }
  return undefined;
}

function is_within(constraints: SearchConstraint[], wider: SearchConstraint[]): boolean {
  const known = new Set(constraints.map((one) => JSON.stringify(one)));
  return wider.every((one) => known.has(JSON.stringify(one)));
}

/** That of the one group to which the search keeps. */
function bucket_of({ constraints }: QueryNode, { type, groupings }: QueryNode): unknown {
  const [grouping]: Grouping[] = groupings;
  if (!grouping) return undefined;
  const limit = (wanted: string): unknown =>
    constraints.find(
      ({ key, constraint_type }: SearchConstraint) =>
        key === grouping.message && constraint_type === wanted,
    )?.value;
  if (!grouping.fn || grouping.fn === 'exact') return limit('equals');
  const [start, end] = [limit('gte'), limit('less than')];
  if (typeof start !== 'number' || start < Number(grouping.start)) return undefined;
  const bucketer = new GroupByBucketer(type, groupings, []);
  const is_bucket = bucketer.get_bucket_from_data(grouping, start) === start;
  return is_bucket && bucketer.next_bucket(grouping, start) === end ? start : undefined;
}
