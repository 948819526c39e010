/*
 * Keeps in memory what is known of outside records, one `CachedRecord` per type name and id. A
 * read registers the caller with that record's dependency, and a write or a clear invalidates it
 * so that readers run again. The `is_full` switch runs beside the entry and lets callers wait
 * until a complete record or an error is there. A change of user empties the records.
 */
import { when_user_changes } from '@/db/current_uid';
import type { AuthorValue } from '@/lang/contracts/values';
import { Dependency } from '@/u/shared/async/dependency';
import { ensure_ready, MakeSwitch, type Switch } from '@/u/shared/async/k_async';
import { get_or_make } from '@/u/shared/get_or_make';
import { is_record } from '@/u/shared/k_object';

/** What is known of a record that lives at an outside service. */
export type APIValueEntry =
  /** `partial` when it has only some of its fields. */
  | { data: Record<string, AuthorValue>; partial?: boolean; err?: undefined }
  /** Why it couldn't be fetched. */
  | { err: unknown; data?: undefined; partial?: undefined };

class CachedRecord {
  entry: APIValueEntry | undefined;
  /** In milliseconds since the epoch. */
  expiry = 0;
  readonly dependency = Dependency();
  /** On while a complete record, or an error, is there. */
  readonly is_full: Switch;

  constructor(key: string) {
    this.is_full = MakeSwitch(null, `api data loaded for ${key}`);
  }
  clear(): void {
    // The object itself stays in the map, so whoever holds its switch or dependency still hears of
    // the next entry.
    this.entry = undefined;
    this.dependency.invalidate();
    this.is_full.turn_off();
  }
}

const records = new Map<string, CachedRecord>();

// A service may show each user something else.
when_user_changes(() => {
  for (const record of records.values()) record.clear();
});

function record_of(type_name: string, id: string): CachedRecord {
  const key = `${type_name}_${id}`;
  return get_or_make(records, key, () => new CachedRecord(key));
}

/** Reactive. Throws what has failed. */
export function api_value_get(type_name: string, id: string): APIValueEntry | undefined {
  const record = record_of(type_name, id);
  record.dependency.register();
  if (record.entry && record.expiry < Date.now()) {
    record.entry = undefined;
    record.is_full.turn_off();
  }
  if (record.entry && 'err' in record.entry) throw record.entry.err;
  return record.entry;
}

/** Waits for all fields. */
export function api_value_ensure_full(type_name: string, id: string): APIValueEntry | undefined {
  // Reading comes first: it drops an expired entry and turns the switch off, so the wait below
  // can't pass on stale data. It also throws a stored error at once.
  const entry = api_value_get(type_name, id);
  ensure_ready(api_value_get_key(type_name, id));
  return entry;
}

export const api_value_get_key = (type_name: string, id: string): Switch =>
  record_of(type_name, id).is_full;

export function api_value_set(
  type_name: string,
  id: string,
  entry: APIValueEntry,
  expiry: number,
): void {
  const record = record_of(type_name, id);
  // A list that brings { id: 7, name: 'Jane' } must not demote a complete, unexpired record that
  // already has both values. With another name, the partial entry replaces the whole record and
  // turns the switch off.
  if (entry.partial && tells_nothing_new(record, entry.data)) return;
  record.entry = entry;
  record.expiry = expiry;
  record.dependency.invalidate();
  if (entry.partial) record.is_full.turn_off();
  else record.is_full.turn_on();
}

function tells_nothing_new({ entry, expiry }: CachedRecord, data: AuthorValue): boolean {
  const is_complete = !!entry?.data && !entry.partial && expiry >= Date.now();
  return is_complete && contains(entry.data, data);
}

function contains(held: AuthorValue, part: AuthorValue): boolean {
  if (!is_record(held) || !is_record(part)) return held === part;
  // Fields that `part` lacks don't matter, but a field it has must exist in `held`, even when its
  // value is undefined.
  return Object.entries(part).every(
    ([name, value]) => Object.hasOwn(held, name) && contains(held[name], value),
  );
}

export function api_value_clear(type_name: string, id: string): void {
  record_of(type_name, id).clear();
}
