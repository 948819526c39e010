import type { QueryNode } from '@/db/db';
import { UnexpectedError } from '@/u/shared/errors';
import { all_keys, key_of } from './combined';
import { gather } from './gather';
import type { PlanKind } from './plan_kind';

/** The items of the first list that the second lacks. */
export const Difference: PlanKind = {
  preserves_context: { sorted_above: true },
  get_ret_ktype({ prevs = [] }) {
    return this.get_plan_ret_ktype(prevs[0] as QueryNode);
  },
  validate(query) {
    if (query.prevs?.length === 2) return;
    throw new UnexpectedError('Difference must be called with a prevs list of size 2', { query });
  },
  fn({ prevs = [] }, from) {
    const [list, removed] = prevs as [QueryNode, QueryNode];
    const input = this.iterate(list);
    let keys: Set<unknown> | undefined;
    return gather(from, () => {
      keys ??= all_keys(this, removed);
      return input()?.filter((item) => !keys?.has(key_of(item))) ?? null;
    });
  },
};
