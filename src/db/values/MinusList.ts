import type { DB } from '@/db/db';
import { rehydrate } from '@/db/hydrate';
import { combine, type Lists } from './combined_lists';
import { ListWrapper } from './ListWrapper';

/** What the first of two lists has and the second lacks. */
export class MinusList extends ListWrapper {
  constructor(two_lists: Lists) {
    super(...combine('Difference', two_lists, 2));
  }

  static override rehydrate(db: DB, payload: string): ListWrapper {
    return new MinusList(rehydrate(db, payload));
  }
}
