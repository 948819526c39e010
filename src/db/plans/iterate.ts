import { MAX_SEARCH_CHUNK, range_states } from '@/constants/db';
import type { AuthorValue } from '@/lang/contracts/values';
import { create_with_original_eval_node } from '@/lang/evaluation/eval_node_state';
import { UnexpectedError } from '@/u/shared/errors';
import type { DB, QueryNode } from '../db';

/** Gives further items at each call, at most `n`; null at the end. */
export type Pull = (n?: number) => AuthorValue[] | null;

/** Late pulls, too, belong to the place in the app's definition that asks now. */
export function iterate(db: DB, plan: QueryNode, from: number): Pull {
  const under_node = create_with_original_eval_node();
  const { load, fn } = db.plan_kind(plan);
  if (load) {
    const pull = pull_ranges(db, plan, from);
    return (n) => under_node(() => pull(n));
  }
  if (!fn) throw new UnexpectedError('The database can not run this query', { plan });
  const batch = fn.call(db, plan, from);
  return (n) =>
    under_node(() => {
      const items = batch(n);
      return items.length ? items : null;
    });
}

function pull_ranges(db: DB, plan: QueryNode, from: number): Pull {
  let position = from;
  return (n) => {
    const to = n === undefined ? natural_end(db, plan, position) : position + n;
    if (to === undefined) return null;
    const items = db.execute_call_get_children(plan, position, to - position);
    if (!items.length) return null;
    position = to;
    return items;
  };
}

/** Of the range that is there, or of one that grows with what was read: 10, 10, 20, 40 … 400. */
function natural_end(db: DB, plan: QueryNode, position: number): number | undefined {
  const ranges = db.get_ranges(plan, position, position + 1);
  if (ranges === range_states.PAST_END) return undefined;
  const [first] = ranges;
  const is_there = first?.state === range_states.AVAILABLE || first?.state === range_states.LOADING;
  if (is_there && first.to > position) return first.to;
  return Math.min(position + MAX_SEARCH_CHUNK, Math.max(position + 10, 2 * position));
}
