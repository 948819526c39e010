/*
 * Finds the JSON text of the place that asks for a plan, and keeps it by target and plan so that
 * later requests reuse it. Forgetting a plan removes its texts for all targets.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import { get_current_eval_node } from '@/lang/evaluation/eval_node_state';
import { warn } from '@/logger';
import type { DB, QueryNode } from './db';

/** Kinds of plans without a place that were reported. */
const reported = new Set<string>();

/** Names the place in the app's definition that asks, for the server; as JSON. */
export function build_search_path(db: DB, plan: QueryNode, to: number | string): string {
  const key = `${to} ${db.get_cache_key(plan)}`;
  const known = db._search_path_cache.get(key);
  if (known) return known;
  const path = db.get_current_search_path_for_plan(plan);
  if (path != null) {
    const text = JSON.stringify(path);
    db._search_path_cache.set(key, text);
    return text;
  }
  if (!reported.has(plan.t)) {
    reported.add(plan.t);
    const display = `No search path found for ${plan.t}`;
    warn('No search path found', { display, key });
  }
  // Not cached, so a later call can still find a path; only the warning is limited to one for each
  // kind of plan.
  return 'null';
}

export function forget_search_paths(db: DB, cache_key: string): void {
  for (const key of db._search_path_cache.keys()) {
    // The cache key is all that follows the first space, so it may hold spaces itself, but `to`
    // must not.
    if (key.slice(key.indexOf(' ') + 1) === cache_key) db._search_path_cache.delete(key);
  }
}

export const get_current_search_path_for_plan = (plan: QueryNode): AuthorValue =>
  plan.metadata?.serialized_eval_node ?? get_current_eval_node()?.serialize() ?? null;
