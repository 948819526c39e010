import type { StoredJSON } from '@/lang/contracts/values';
import { with_value_at } from './editor_json_values';

/** What the server tells of a change, whoever made it. */
export interface Entry {
  /** Stored keys, from the root down. */
  path: readonly string[];
  /** The new value; null where something was removed. */
  data: StoredJSON;
  last_change: number | string;
  last_change_date?: number;
  /** "overwrite" when another definition has taken the place of the whole. */
  action?: string;
}

type Change = Pick<Entry, 'path' | 'data'>;

export interface Settled {
  /** To be made in this order. */
  changes: Change[];
  /** Those that can't be applied yet. */
  waiting: Entry[];
}

/** All that has become of one place. */
interface Folded extends Change {
  /** It held something meanwhile: then what lies on the way to it has become a record for good. */
  has_been: boolean;
}

const holds = (outer: string, inner: string) => outer === '' || inner.startsWith(`${outer}.`);
/** Whether a change at one of the places may be seen at the other. */
export const meet = (one: string, other: string) =>
  one === other || holds(one, other) || holds(other, one);

/**
 * Entries come in the order in which the server took them. One that touches an edit of ours which the
 * feed has not reached yet has to wait: the edit may be newer. Whatever touches an entry that waits
 * waits, too, so that none overtakes another.
 */
export function settle(entries: readonly Entry[], open_edits: Iterable<string>): Settled {
  const held = new Set(open_edits);
  const waiting: Entry[] = [];
  const places = new Map<string, Folded>();
  for (const entry of entries) {
    const name = entry.path.join('.');
    if ([...held].some((path) => meet(path, name))) {
      held.add(name);
      waiting.push(entry);
    } else fold(places, name, entry);
  }
  const changes = [...places.values()].flatMap(({ path, data, has_been }): Change[] => {
    const change = { path, data };
    return has_been && data === null ? [{ path, data: {} }, change] : [change];
  });
  return { changes, waiting };
}

/** Of several changes at one place the last is all that counts. */
function fold(places: Map<string, Folded>, name: string, { path, data }: Entry): void {
  let has_been = data !== null;
  for (const [known, place] of places) {
    if (holds(known, name)) {
      place.data = with_value_at(place.data, path.slice(place.path.length), data);
      place.has_been ||= place.data !== null;
      return;
    }
    if (known !== name && !holds(name, known)) continue;
    has_been ||= place.has_been;
    places.delete(known);
  }
  places.set(name, { path, data, has_been });
}
