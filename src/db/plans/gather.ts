import { coerce_to_integer } from '@/db/db_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import type { BatchFunction } from './plan_kind';

/**
 * For kinds that can't begin in the middle: works the items out from the first on, as far as the
 * reader needs, and gives those from `from` on. `next` gives some more items, or null at the end.
 */
export function gather(from: number, next: () => AuthorValue[] | null): BatchFunction {
  const held: AuthorValue[] = [];
  let position = from;
  let ended = false;
  return (count) => {
    const target = coerce_to_integer(position + (count ?? 1));
    while (held.length < target && !ended) {
      const more = next();
      ended = !more;
      // One by one: a call takes no list of any length as its arguments.
      for (const item of more ?? []) held.push(item);
    }
    const items = held.slice(position, count === undefined ? undefined : target);
    position += items.length;
    return items;
  };
}

/** The same item has the same text. */
export const text_of = (item: AuthorValue): string => JSON.stringify(item ?? null);
