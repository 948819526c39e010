import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import type { Work } from '../turns.ts';
import type { Thing } from './store.ts';

/** By their ids: those that were written since a list was read, deleted ones, too. */
type Written = Map<string, Thing>;

interface List {
  things: readonly Thing[];
  written: Written;
}

const by_id = (one: Thing, other: Thing): number => (one.id < other.id ? -1 : 1);

/** Things that are read in one go. */
const PIECE = 500;

/**
 * The things of each type, as most requests want them: to read them from the file takes ten times as
 * long. `read` gives so many of them whose ids come after that one.
 */
export function thing_lists(
  read: (database: string, type: string, after: string, most: number) => Thing[],
) {
  const lists = new Map<string, List>();
  /** Lists that are read at the moment, as far as they are. */
  const loading = new Map<string, { things: Thing[]; written: Written }>();
  const key_of = (database: string, type: string) => `${database} ${type}`;

  /** Reads them piece by piece, so that others have their turns. All who wait for a list go on with the same one. */
  function* load(database: string, type: string): Work<void> {
    const key = key_of(database, type);
    while (!lists.has(key)) {
      const { things, written } = get_or_make(loading, key, () => ({
        things: [],
        written: new Map(),
      }));
      const next = read(database, type, things.at(-1)?.id ?? '', PIECE);
      things.push(...next);
      if (next.length < PIECE) {
        keep(key, { things: things.sort(by_id), written });
        return;
      }
      yield;
    }
  }

  /** Anybody may ask for types that no app has. */
  function keep(key: string, list: List): void {
    loading.delete(key);
    if (list.things.length || list.written.size) lists.set(key, list);
  }

  return {
    load,
    /** In the order of their ids. Whoever holds the list goes on seeing it as it was. */
    things(database: string, type: string): readonly Thing[] {
      const key = key_of(database, type);
      let list = lists.get(key);
      if (!list) {
        const things = read(database, type, '', -1).sort(by_id);
        list = { things, written: new Map() };
        keep(key, list);
      }
      const { things, written } = list;
      if (written.size) {
        const others = things.filter(({ id }) => !written.has(id));
        const fresh = [...written.values()].filter(({ data }) => data);
        list.things = [...others, ...fresh].sort(by_id);
        written.clear();
      }
      return list.things;
    },
    note(thing: Thing): void {
      const key = key_of(thing.database, thing.type);
      lists.get(key)?.written.set(thing.id, thing);
      loading.get(key)?.written.set(thing.id, thing);
    },
    /** They are read anew. */
    forget(database: string, type: string): void {
      const key = key_of(database, type);
      lists.delete(key);
      loading.delete(key);
    },
  };
}
