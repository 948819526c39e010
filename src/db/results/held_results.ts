import { range_states } from '@/constants/db';
import type { DB, QueryNode } from '../db';
import type { SearchPlan } from '../query_planner';
import { get_cache_key } from './result_cache';

/*
 * What the planner knows of a search is what was asked for: of its results some may be gone, or only
 * single fields may have come. Here the results themselves are looked at.
 */

const ranges_of = (db: DB, plan: QueryNode) => db.result_cache.get(get_cache_key(plan))?.ranges;

export function holds_all(db: DB, search: SearchPlan): boolean {
  const [range, ...others] = ranges_of(db, search) ?? [];
  if (!range || others.length) return false;
  return range.state === range_states.AVAILABLE && range.from === 0 && !!range.at_end;
}

export const holds_some = (db: DB, plan: QueryNode): boolean =>
  !!ranges_of(db, plan)?.some(({ state }) => state === range_states.AVAILABLE);
