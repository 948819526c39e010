import type { DB, QueryNode } from '@/db/db';
import { coerce_to_integer } from '@/db/db_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import type { BatchFunction } from './plan_kind';

/** All items of the plan, in the batches in which they come by themselves. */
export function* batches_of(db: DB, plan: QueryNode): Generator<AuthorValue[]> {
  const next = db.iterate(plan);
  for (let batch = next(); batch; batch = next()) yield batch;
}

/**
 * For kinds that can't begin in the middle: works the items out from the first on, as far as the
 * reader needs, and gives those from `from` on.
 */
export function gather(from: number, batches: Iterator<AuthorValue[]>): BatchFunction {
  const held: AuthorValue[] = [];
  let position = from;
  let ended = false;
  return (count) => {
    const target = coerce_to_integer(position + (count ?? 1));
    while (held.length < target && !ended) {
      const { value, done } = batches.next();
      ended = !!done;
      // One by one: a call takes no list of any length as its arguments.
      for (const item of value ?? []) held.push(item);
    }
    const items = held.slice(position, count === undefined ? undefined : target);
    position += items.length;
    return items;
  };
}
