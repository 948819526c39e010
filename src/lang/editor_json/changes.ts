import type { StoredJSON } from '@/lang/contracts/values';
import { with_value_at } from './values';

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

/** The whole definition, and so on down to the place itself. */
function line_to(name: string): string[] {
  const line = [''];
  for (let end = name.indexOf('.'); end >= 0; end = name.indexOf('.', end + 1)) {
    line.push(name.slice(0, end));
  }
  return name ? [...line, name] : line;
}

/** A set of places that knows what lies above and below them: after a night there may be thousands. */
export class Places {
  private readonly names = new Set<string>();
  private readonly lines = new Set<string>();

  constructor(names: Iterable<string> = []) {
    for (const name of names) this.add(name);
  }
  add(name: string): void {
    this.names.add(name);
    for (const place of line_to(name)) this.lines.add(place);
  }
  /** Whether a change at the place may be seen at one of these. */
  meet(name: string): boolean {
    return this.lines.has(name) || line_to(name).some((place) => this.names.has(place));
  }
}

/**
 * Those that touch an edit of ours which the feed has not reached yet: the edit may be newer. Whatever
 * touches an entry that waits waits, too. A later one must not overtake it, and an earlier one may be ours
 * and would show what the author has changed since.
 */
function held_back(entries: readonly Entry[], open_edits: Iterable<string>): Set<Entry> {
  const held = new Places(open_edits);
  const waiting = new Set<Entry>();
  for (let count = -1; count !== waiting.size; ) {
    count = waiting.size;
    for (const entry of entries) {
      const name = entry.path.join('.');
      if (waiting.has(entry) || !held.meet(name)) continue;
      held.add(name);
      waiting.add(entry);
    }
  }
  return waiting;
}

/** Entries come in the order in which the server took them. */
export function settle(entries: readonly Entry[], open_edits: Iterable<string>): Settled {
  const held = held_back(entries, open_edits);
  const waiting = entries.filter((entry) => held.has(entry));
  const folded = new Map<string, Folded>();
  const known = new Places();
  for (const entry of entries) {
    if (held.has(entry)) continue;
    const name = entry.path.join('.');
    fold(folded, name, entry, known.meet(name));
    known.add(name);
  }
  const changes = [...folded.values()].flatMap(({ path, data, has_been }): Change[] => {
    const change = { path, data };
    return has_been && data === null ? [{ path, data: {} }, change] : [change];
  });
  return { changes, waiting };
}

/** Of several changes at one place the last is all that counts. */
function fold(
  folded: Map<string, Folded>,
  name: string,
  { path, data }: Entry,
  meets_others: boolean,
): void {
  let has_been = data !== null;
  if (meets_others) {
    const holder = line_to(name).find((place) => folded.has(place));
    const above = holder === undefined ? undefined : folded.get(holder);
    if (above) {
      above.data = with_value_at(above.data, path.slice(above.path.length), data);
      above.has_been ||= above.data !== null;
      return;
    }
    for (const [place, below] of folded) {
      if (name && !place.startsWith(`${name}.`)) continue;
      has_been ||= below.has_been;
      folded.delete(place);
    }
  }
  folded.set(name, { path, data, has_been });
}
