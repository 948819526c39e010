import { randomUUID } from 'node:crypto';
import type { Subject } from '../messages/notices.ts';
import type { Privacy } from './privacy.ts';
import { type Constraint, meets } from './search.ts';
import type { Arrival, Store, Thing, Written } from './store.ts';

interface WatchedSearch {
  id: string;
  database: string;
  user_id?: string;
  type: string;
  constraints: Constraint[];
  /** Of the last write that may have changed what the search finds. */
  version: number;
  expires: number;
}

export type WatchedSearches = ReturnType<typeof watched_searches>;

const WATCH_MS = 5 * 60_000;

/** The searches that phones want to hear of, for as long as they renew their wish. */
export function watched_searches({ store, privacy }: { store: Store; privacy: Privacy }) {
  const searches = new Map<string, WatchedSearch>();
  const ids = new Map<string, string>();

  /** Whether the search finds the thing, as its user sees it. */
  function found(thing: Thing | undefined, { user_id, constraints }: WatchedSearch): boolean {
    try {
      const seen = privacy.searched(thing, user_id);
      return !!seen && constraints.every((constraint) => meets(seen, constraint));
    } catch {
      // Whoever writes has nothing to do with it. The phone finds out when it searches again.
      return true;
    }
  }

  return {
    watch(wish: Pick<WatchedSearch, 'database' | 'user_id' | 'type' | 'constraints'>) {
      const { database, user_id, type, constraints } = wish;
      const key = JSON.stringify([database, user_id, type, constraints]);
      const id = ids.get(key) ?? randomUUID();
      ids.set(key, id);
      const version = searches.get(id)?.version ?? store.version_of_type(database, type);
      const expires = Date.now() + WATCH_MS;
      searches.set(id, { id, database, user_id, type, constraints, version, expires });
      return { search_ids: [id], expires };
    },

    /** Nothing once the watch has expired, and after a restart. */
    subject(id: string): Subject | undefined {
      const version = searches.get(id)?.version;
      return version === undefined ? undefined : { subject: id, version };
    },

    /** Which searches may find some of many new things: to look at each would take long. */
    concerned_by: ({ database, type, version }: Arrival): Subject[] =>
      [...searches.values()]
        .filter((search) => search.database === database && search.type === type)
        .map((search) => {
          search.version = version;
          return { subject: search.id, version };
        }),

    /** Which searches a write concerns, and the things for which it does. */
    concerned(written: Written[]): Array<[search: Subject, thing_ids: string[]]> {
      for (const [key, id] of ids) {
        if ((searches.get(id)?.expires ?? 0) > Date.now() - WATCH_MS) continue;
        ids.delete(key);
        searches.delete(id);
      }
      return [...searches.values()].flatMap((search) => {
        const things = written
          .filter(
            ({ database, after }) => database === search.database && after.type === search.type,
          )
          .filter(({ before, after }) => found(before, search) || found(after, search))
          .map(({ after }) => after);
        if (!things[0]) return [];
        search.version = things[0].version;
        return [[{ subject: search.id, version: search.version }, things.map(({ id }) => id)]];
      });
    },
  };
}
