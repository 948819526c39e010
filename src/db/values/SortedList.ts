/*
 * Puts a 'Sort' node over the query of the source list, on that list's database. The dehydrated
 * payload is JSON that holds the dehydrated source list and, as `properties`, the constructor's
 * second argument.
 */
import type { DB } from '@/db/db';
import { rehydrate } from '@/db/hydrate';
import type { SortSpec } from '@/db/in_memory/sorting';
import { incremental_json_parse } from '@/u/shared/incremental';
import { ListWrapper } from './ListWrapper';

/** A list in another order. */
export class SortedList extends ListWrapper {
  constructor(list: ListWrapper, { sorts_list }: { sorts_list: (SortSpec | null)[] }) {
    super(list.db, { t: 'Sort', sorts_list, prev: list.query });
  }

  static override rehydrate(db: DB, payload: string): ListWrapper {
    const { source_list, properties } = incremental_json_parse(payload);
    return new SortedList(rehydrate(db, source_list), properties);
  }
}
