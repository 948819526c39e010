/*
 * Joins several lists into one `Concat` query that `ListWrapper` then handles; the payload to
 * rehydrate holds the lists, not a query.
 */
import type { DB } from '@/db/db';
import { rehydrate } from '@/db/hydrate';
import { combine, type Lists } from './combined_lists';
import { ListWrapper } from './ListWrapper';

/** The lists of a list, one after another. */
export class ConcatList extends ListWrapper {
  constructor(lists: Lists) {
    super(...combine('Concat', lists));
  }

  static override rehydrate(db: DB, payload: string): ListWrapper {
    return new ConcatList(rehydrate(db, payload));
  }
}
