import { hash, randomUUID } from 'node:crypto';
import { MINUTE_MS } from '../../../src/constants/time.ts';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import type { Subject } from '../messages/notices.ts';
import type { Privacy } from './privacy.ts';
import { type Constraint, meets_all, type ThingTest } from './search.ts';
import type { Arrival, Fields, Store, Thing, Written } from './store.ts';

interface Wish {
  database: string;
  user_id?: string;
  type: string;
  constraints: Constraint[];
}

interface WatchedSearch extends Omit<Wish, 'constraints'> {
  id: string;
  meets: ThingTest;
  /** Whoever's it is, and how much of his share it takes. */
  owner: string;
  length: number;
  /** When it is forgotten, in milliseconds since the epoch. */
  end: number;
  /** Of the last write that may have changed what the search finds. */
  version: number;
}

export type WatchedSearches = ReturnType<typeof watched_searches>;

const WATCH_MS = 5 * MINUTE_MS;
/** In characters: of one user, or of all visitors from one address. Each write looks at all of them. */
const MOST_WATCHED = 2_000_000;

/** The searches that phones want to hear of, for as long as they renew their wish. */
export function watched_searches({ store, privacy }: { store: Store; privacy: Privacy }) {
  /** By their wishes, in the order in which these were renewed. */
  const searches = new Map<string, WatchedSearch>();
  /** Of all that each owner watches. */
  const lengths = new Map<string, number>();

  function forget_old(): void {
    for (const [key, { end, owner, length }] of searches) {
      if (end > Date.now()) return;
      searches.delete(key);
      const rest = (lengths.get(owner) ?? 0) - length;
      if (rest) lengths.set(owner, rest);
      else lengths.delete(owner);
    }
  }

  /** One that was forgotten has another id when it comes back: only to new ones do phones subscribe. */
  function begin(
    { constraints, ...wish }: Wish,
    key: string,
    owner: string,
    length: number,
  ): WatchedSearch | undefined {
    const watched = (lengths.get(owner) ?? 0) + length;
    if (watched > MOST_WATCHED) return undefined;
    lengths.set(owner, watched);
    return {
      ...wish,
      id: `${key}.${randomUUID()}`,
      meets: meets_all(constraints),
      owner,
      length,
      end: 0,
      version: store.version_of_type(wish.database, wish.type),
    };
  }

  /** What is told of a search that may find something else since. */
  function news_of(search: WatchedSearch, version: number): Subject {
    search.version = version;
    return { subject: search.id, version };
  }

  /** Things as users see them, who watch many searches. */
  type Seen = Map<string | undefined, Map<Thing | undefined, Fields | null>>;

  /** Whether the search finds the thing, as its user sees it. */
  function found(thing: Thing | undefined, { user_id, meets }: WatchedSearch, all_seen: Seen) {
    try {
      const of_user = get_or_make(all_seen, user_id, () => new Map());
      const seen = get_or_make(of_user, thing, () => privacy.searched(thing, user_id) ?? null);
      return !!seen && meets(seen);
    } catch {
      // Whoever writes has nothing to do with it. The phone finds out when it searches again.
      return true;
    }
  }

  return {
    /** Who watches too much hears of nothing more. `from` is the address of the client. */
    watch(wish: Wish, from = '') {
      forget_old();
      const text = JSON.stringify(wish);
      const key = hash('sha256', text);
      const known = searches.get(key) ?? begin(wish, key, wish.user_id ?? from, text.length);
      const expires = Date.now() + WATCH_MS;
      if (!known) return { search_ids: [], expires };
      known.end = expires + WATCH_MS;
      searches.delete(key);
      searches.set(key, known);
      return { search_ids: [known.id], expires };
    },

    /** Nothing once the watch has expired, and after a restart. */
    subject(id: string): Subject | undefined {
      const known = searches.get(id.split('.', 1)[0] ?? '');
      return known?.id === id ? { subject: id, version: known.version } : undefined;
    },

    /** Which searches may find some of many new things: to look at each would take long. */
    concerned_by: ({ database, type, version }: Arrival): Subject[] =>
      [...searches.values()]
        .filter((search) => search.database === database && search.type === type)
        .map((search) => news_of(search, version)),

    /** Which searches a write concerns, and the things for which it does. */
    concerned(written: Written[]): Array<[search: Subject, thing_ids: string[]]> {
      forget_old();
      const seen: Seen = new Map();
      return [...searches.values()].flatMap((search) => {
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
