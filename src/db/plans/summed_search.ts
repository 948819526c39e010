import { DONT_KNOW } from '@/constants/db';
import type { DB, QueryNode } from '@/db/db';
import { can_execute_in_memory } from '@/db/query_planner';
import { local_constrain } from '@/db/query_utils';
import type { ResultRange } from '@/db/results/result_cache';
import type { SearchConstraint } from '@/db/search_constraints';
import { StaticObject } from '@/db/values/StaticObject';
import type { AuthorValue } from '@/lang/contracts/values';
import { log } from '@/logger';
import { NotReadyError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';

/*
 * Results that the server worked out of all things of a search, without sending them: what an edit
 * on the device means for them.
 */

export interface Change {
  id: string;
  ktype_id: string;
  /** Before and after; null where there was, or is, no thing. */
  old_data: AuthorValue;
  new_data: AuthorValue;
}

/** Where the thing was and is, when that matters: it came, it left, or one of the fields changed. */
export function judge_change(
  db: DB,
  plan: QueryNode,
  range: ResultRange,
  { id, ktype_id, old_data, new_data }: Change,
  fields: Array<string | null | undefined>,
): false | typeof DONT_KNOW | { was: boolean; now: boolean } {
  if (ktype_id !== plan.type) return false;
  if (old_data === DONT_KNOW) {
    // Nobody can tell what part the thing has in the results, now or later.
    range._unknown_ids = { ...range._unknown_ids, [id]: true };
    return DONT_KNOW;
  }
  if (own(range._unknown_ids, id)) return DONT_KNOW;
  const was = is_in_search(db, plan, id, old_data);
  const now = is_in_search(db, plan, id, new_data);
  if (was === DONT_KNOW || now === DONT_KNOW) return DONT_KNOW;
  const has_changed = (field?: string | null) =>
    !!field && JSON.stringify(own(old_data, field)) !== JSON.stringify(own(new_data, field));
  return was !== now || (was && fields.some(has_changed)) ? { was, now } : false;
}

function is_in_search(
  db: DB,
  { type, constraints }: QueryNode,
  id: string,
  data: AuthorValue,
): boolean | typeof DONT_KNOW {
  if (!data) return false;
  const thing = new StaticObject(data, db, type, true, id);
  let is_sure = true;
  for (const constraint of constraints as SearchConstraint[]) {
    try {
      if (!can_judge(constraint)) is_sure = false;
      else if (!local_constrain(thing, constraint, type)) return false;
    } catch (error) {
      // Whoever edits the thing has nothing to do with this search.
      if (!(error instanceof NotReadyError)) log(error);
      is_sure = false;
    }
  }
  return is_sure || DONT_KNOW;
}

const can_judge = (constraint: SearchConstraint): boolean =>
  can_execute_in_memory(constraint) ||
  constraint.constraint_type === 'email_equals' ||
  constraint.constraint_type === 'email_contains_string';
