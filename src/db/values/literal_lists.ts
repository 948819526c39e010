import type { QueryNode } from '@/db/db';
import type { AuthorValue } from '@/lang/contracts/values';
import type { ListWrapper } from './ListWrapper';

/** What these give hangs on the items of their inputs alone, not on what things hold. */
const FIXED: ReadonlySet<string> = new Set([
  'Static',
  'Cap',
  'Offset',
  'Concat',
  'Unique',
  'Intersect',
  'Difference',
]);

function is_fixed({ t, prev, prevs = [] }: QueryNode): boolean {
  return FIXED.has(t) && (!prev || is_fixed(prev)) && prevs.every(is_fixed);
}

/**
 * A list made of literal lists alone, as one literal list. Authors collect items in a state, one at
 * every tap: a query in a query in a query would soon take longer to read than its items.
 */
export function as_literal(list: ListWrapper): ListWrapper {
  const { db, query } = list;
  if (query.t === 'Static' || !is_fixed(query)) return list;
  return db.static_list_from_ids(list.get_item_ktype_id(), db.all(query));
}

/** The literal list without the items that fail the test; nothing for any other list. */
export function filter_literal(
  list: ListWrapper,
  passes: (item: AuthorValue) => boolean,
): ListWrapper | undefined {
  const { db, query } = as_literal(list);
  if (query.t !== 'Static') return undefined;
  const stored = db.all(query);
  const items = db.array_to_objects(query, stored);
  const kept = stored.filter((_, index) => passes(items[index]));
  return db.static_list_from_ids(list.get_item_ktype_id(), kept);
}
