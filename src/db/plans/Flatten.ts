import type { QueryNode } from '@/db/db';
import { rehydrate_tree } from '@/db/hydrate';
import db_values from '@/db/values/db_values';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list, list_element_type } from '@/lang/ktype_ids';
import { UnexpectedError } from '@/u/shared/errors';
import { gather } from './gather';
import type { BatchFunction, PlanKind } from './plan_kind';

/** The items of the lists that the items are. */
export const Flatten: PlanKind = {
  preserves_context: { sorted_above: true },
  get_ret_ktype({ prev }) {
    return list_element_type(this.get_plan_ret_ktype(prev as QueryNode));
  },
  validate(query) {
    if (is_list(this.get_plan_ret_ktype(query.prev as QueryNode))) return;
    throw new UnexpectedError('Flatten must be called on a plan that returns lists', { query });
  },
  fn({ prev }, from) {
    const outer = this.iterate(prev as QueryNode);
    let pending: AuthorValue[] = [];
    let inner: BatchFunction<AuthorValue> | ReturnType<typeof this.iterate> | undefined;
    return gather(from, () => {
      while (true) {
        const batch = inner?.();
        if (batch) return batch;
        inner = undefined;
        if (!pending.length) pending = [...(outer() ?? [])];
        if (!pending.length) return null;
        const list = rehydrate_tree(this, pending.shift());
        if (db_values.registry.is(list, db_values.LIST_WRAPPER)) {
          inner = this.iterate(this.build_query_plan(list.query));
        }
      }
    });
  },
};
