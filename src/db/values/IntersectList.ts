import type { DB } from '@/db/db';
import { rehydrate } from '@/db/hydrate';
import { combine } from './combined_lists';
import { ListWrapper } from './ListWrapper';

/** What all lists of a list share. */
export class IntersectList extends ListWrapper {
  constructor(list_of_lists: ListWrapper) {
    super(...combine('Intersect', list_of_lists));
  }

  static override rehydrate(db: DB, payload: string): ListWrapper {
    return new IntersectList(rehydrate(db, payload));
  }
}
