import type { DB, QueryNode } from '@/db/db';
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null } from '@/lang/ktype_ids';
import { UnexpectedError } from '@/u/shared/errors';
import { batches_of } from './gather';
import type { PlanKind } from './plan_kind';

/** The same item has the same key. Texts stand for themselves; lists and records are told apart by a mark. */
export const key_of = (item: AuthorValue): unknown =>
  typeof item === 'object' && item ? `\0${JSON.stringify(item)}` : (item ?? null);

/** The keys of all items of the plan. */
export function all_keys(db: DB, plan: QueryNode): Set<unknown> {
  const keys = new Set<unknown>();
  for (const batch of batches_of(db, plan)) {
    for (const item of batch) keys.add(key_of(item));
  }
  return keys;
}

/** Each item where it first stands. */
export function* without_repeats(batches: Iterable<AuthorValue[]>): Generator<AuthorValue[]> {
  const given = new Set<unknown>();
  for (const batch of batches) {
    yield batch.filter((item) => {
      const known = given.size;
      return given.add(key_of(item)).size > known;
    });
  }
}

/** What kinds with several inputs have in common. */
export const of_several_inputs: Pick<PlanKind, 'get_ret_ktype' | 'validate' | 'preserves_context'> =
  {
    preserves_context: { sorted_above: true },
    get_ret_ktype({ prevs = [] }) {
      for (const prev of prevs) {
        const ktype_id = this.get_plan_ret_ktype(prev);
        if (ktype_id && ktype_id !== kestro_null) return ktype_id;
      }
      return kestro_null;
    },
    validate(query) {
      if (Array.isArray(query.prevs)) return;
      throw new UnexpectedError(`${query.t} must have prevs array`, { query });
    },
  };

/** The inputs of inputs of the same kind take their places. */
export function merge_nested(plan: QueryNode): QueryNode | null {
  const { t, prevs = [] } = plan;
  if (!prevs.some((prev) => prev.t === t)) return null;
  return { ...plan, prevs: prevs.flatMap((prev) => (prev.t === t ? (prev.prevs ?? []) : [prev])) };
}

const WITHOUT_REPEATS: ReadonlySet<string> = new Set(['All', 'Unique', 'Intersect']);

/** Whether the node surely gives no item twice. */
export function has_no_repeats({ t, prev }: QueryNode): boolean {
  if ((t === 'Filter' || t === 'Sort') && prev) return has_no_repeats(prev);
  return WITHOUT_REPEATS.has(t);
}
