/*
 * Builds one `Intersect` query from several lists for `ListWrapper` to handle; as with
 * `ConcatList`, a payload holds lists, not a query.
 */
import type { DB } from '@/db/db';
import { rehydrate } from '@/db/hydrate';
import { combine, type Lists } from './combined_lists';
import { ListWrapper } from './ListWrapper';

/** What all lists of a list share. */
export class IntersectList extends ListWrapper {
  constructor(lists: Lists) {
    super(...combine('Intersect', lists));
  }

  static override rehydrate(db: DB, payload: string): ListWrapper {
    return new IntersectList(rehydrate(db, payload));
  }
}
