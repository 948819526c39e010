/*
 * Wraps the query of a list in a 'Unique' node on the same database; its payload is simply the
 * dehydrated source list.
 */
import type { DB } from '@/db/db';
import { rehydrate } from '@/db/hydrate';
import { ListWrapper } from './ListWrapper';

/** A list without its repeats. */
export class UniqueList extends ListWrapper {
  constructor(list: ListWrapper) {
    super(list.db, { t: 'Unique', prev: list.query });
  }

  static override rehydrate(db: DB, payload: string): ListWrapper {
    return new UniqueList(rehydrate(db, payload));
  }
}
