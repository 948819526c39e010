import { DONT_KNOW } from '@/constants/db';
import type { AuthorValue } from '@/lang/contracts/values';
import type { DB, QueryNode } from '../db';
import type { ResultRange } from './result_cache';

/*
 * A number that the server has worked out shows at once what is changed here. On the device it is kept
 * without what the server has yet to save, as things are: the next start finds those edits elsewhere,
 * and counts them again. So a number that shows edits has another one beside it, which doesn't.
 */

/** Before an edit shows in the number. */
export function set_aside(range: ResultRange): void {
  range.without_edits ??= { ...range };
}

/** The server has saved another state of the thing than the one that the kept number counts. */
export function count_saved(
  db: DB,
  plan: QueryNode,
  range: ResultRange,
  id: string,
  type: string,
  before: AuthorValue = DONT_KNOW,
  now: AuthorValue,
): boolean {
  const { local_change, is_summary } = db.plan_kind(plan);
  // Edits show in a number from an earlier run when somebody reads it.
  const is_kept = is_summary && range.result_cache.from_storage;
  const kept = range.without_edits ?? (is_kept ? range : undefined);
  const known = kept?.results;
  if (kept) local_change?.call(db, plan, kept, id, type, before, now);
  return kept?.results !== known;
}

/** The server has saved an edit, and its own data of the thing are still to come. */
export function count_saved_edit(db: DB, id: string): void {
  const local = db._local(id);
  const { saved_raw, raw, type = '' } = local;
  for (const entry of db.result_cache.values()) {
    for (const range of entry.ranges) {
      if (count_saved(db, entry.plan, range, id, type, saved_raw, raw)) entry.is_edited = true;
    }
  }
  local.saved_raw = raw;
}
