import { createHmac, randomBytes } from 'node:crypto';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import type { Subject } from '../messages/notices.ts';
import type { Privacy } from './privacy.ts';
import { type Constraint, meets } from './search.ts';
import type { Arrival, Fields, Store, Thing, Written } from './store.ts';

interface Wish {
  database: string;
  user_id?: string;
  type: string;
  constraints: Constraint[];
}

interface WatchedSearch extends Wish {
  id: string;
  /** Of the last write that may have changed what the search finds. */
  version: number;
}

export type WatchedSearches = ReturnType<typeof watched_searches>;

const WATCH_MS = 5 * 60_000;
/** In characters: of one user, or of all visitors from one address. Each write looks at all of them. */
const MOST_WATCHED = 2_000_000;

/** The searches that phones want to hear of, for as long as they renew their wish. */
export function watched_searches({ store, privacy }: { store: Store; privacy: Privacy }) {
  const secret = randomBytes(32);
  /** By their ids: what nobody wishes for anew is old after a while, and then forgotten. */
  let searches = new Map<string, WatchedSearch>();
  let old = new Map<string, WatchedSearch>();
  /** Of what each has wished for since `began`. */
  let lengths = new Map<string, number>();
  let began = Date.now();

  function forget(): void {
    if (Date.now() < began + 2 * WATCH_MS) return;
    [old, searches, lengths] = [searches, new Map(), new Map()];
    began = Date.now();
  }
  const all = (): WatchedSearch[] => [...old.values(), ...searches.values()];

  /** What is told of a search that may find something else since. */
  function news_of(search: WatchedSearch, version: number): Subject {
    search.version = version;
    return { subject: search.id, version };
  }

  /** Things as users see them, who watch many searches. */
  type Seen = Map<string | undefined, Map<Thing | undefined, Fields | null>>;

  /** Whether the search finds the thing, as its user sees it. */
  function found(thing: Thing | undefined, search: WatchedSearch, all_seen: Seen): boolean {
    const { user_id, constraints } = search;
    try {
      const of_user = get_or_make(all_seen, user_id, () => new Map());
      const seen = get_or_make(of_user, thing, () => privacy.searched(thing, user_id) ?? null);
      return !!seen && constraints.every((constraint) => meets(seen, constraint));
    } catch {
      // Whoever writes has nothing to do with it. The phone finds out when it searches again.
      return true;
    }
  }

  return {
    /** Who watches too much hears of nothing more. `from` is the address of the client. */
    watch(wish: Wish, from = '') {
      forget();
      const { database, user_id = from, type } = wish;
      const text = JSON.stringify(wish);
      const id = createHmac('sha256', secret).update(text).digest('hex');
      const expires = Date.now() + WATCH_MS;
      if (!searches.has(id)) {
        const length = (lengths.get(user_id) ?? 0) + text.length;
        if (length > MOST_WATCHED) return { search_ids: [], expires };
        lengths.set(user_id, length);
        const version = old.get(id)?.version ?? store.version_of_type(database, type);
        searches.set(id, { ...wish, id, version });
        old.delete(id);
      }
      return { search_ids: [id], expires };
    },

    /** Nothing once the watch has expired, and after a restart. */
    subject(id: string): Subject | undefined {
      const version = (searches.get(id) ?? old.get(id))?.version;
      return version === undefined ? undefined : { subject: id, version };
    },

    /** Which searches may find some of many new things: to look at each would take long. */
    concerned_by: ({ database, type, version }: Arrival): Subject[] =>
      all()
        .filter((search) => search.database === database && search.type === type)
        .map((search) => news_of(search, version)),

    /** Which searches a write concerns, and the things for which it does. */
    concerned(written: Written[]): Array<[search: Subject, thing_ids: string[]]> {
      forget();
      const seen: Seen = new Map();
      return all().flatMap((search) => {
        const things = written
          .filter(
            ({ database, after }) => database === search.database && after.type === search.type,
          )
          .filter(({ before, after }) => found(before, search, seen) || found(after, search, seen))
          .map(({ after }) => after);
        const [first] = things;
        return first ? [[news_of(search, first.version), things.map(({ id }) => id)]] : [];
      });
    },
  };
}
