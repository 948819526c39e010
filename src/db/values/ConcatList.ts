import type { DB } from '@/db/db';
import { rehydrate } from '@/db/hydrate';
import { combine } from './combined_lists';
import { ListWrapper } from './ListWrapper';

/** The lists of a list, one after another. */
export class ConcatList extends ListWrapper {
  constructor(list_of_lists: ListWrapper) {
    super(...combine('Concat', list_of_lists));
  }

  static override rehydrate(db: DB, payload: string): ListWrapper {
    return new ConcatList(rehydrate(db, payload));
  }
}
