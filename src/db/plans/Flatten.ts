/*
 * Opens each item of the input as a list and streams what that list's own query finds, one list
 * after another. The plan of a list is built only when its turn comes.
 */
import type { DB, QueryNode } from '@/db/db';
import { rehydrate_tree } from '@/db/hydrate';
import db_values from '@/db/values/db_values';
import { is_list, list_element_type } from '@/lang/ktype_ids';
import { UnexpectedError } from '@/u/shared/errors';
import { batches_of, gather } from './gather';
import type { PlanKind } from './plan_kind';

/** The items of the lists that the items are. */
export const Flatten: PlanKind = {
  preserves_context: { sorted_above: true },
  get_ret_ktype({ prev }) {
    // The input's type is that of one item, itself a list, so the element type of that is what
    // comes out.
    return list_element_type(this.get_plan_ret_ktype(prev as QueryNode));
  },
  validate(query) {
    if (is_list(this.get_plan_ret_ktype(query.prev as QueryNode))) return;
    throw new UnexpectedError('Flatten must be called on a plan that returns lists', { query });
  },
  fn({ prev }, from) {
    return gather(from, items_of_lists(this, prev as QueryNode));
  },
};

function* items_of_lists(db: DB, plan: QueryNode) {
  for (const batch of batches_of(db, plan)) {
    for (const item of batch) {
      const list = rehydrate_tree(db, item);
      // An item that does not turn out to be a list adds nothing, and the walk goes on with the
      // next.
      if (!db_values.registry.is(list, db_values.LIST_WRAPPER)) continue;
      yield* batches_of(db, db.build_query_plan(list.query));
    }
  }
}
