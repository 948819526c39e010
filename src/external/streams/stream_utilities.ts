import {
  STREAM_FIELD_KTYPE_MAP,
  STREAM_KTYPE_STATES,
  StreamStatus,
  TEXT_STREAM_KTYPE,
} from '@/constants/streams';
import { StaticObject } from '@/db/values/StaticObject';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import type { Box } from '@/u/shared/async/autorun';
import { is_record, own } from '@/u/shared/k_object';

/** Most texts tell by their first letter that they are none, which is cheaper than a failure. */
const JSON_BEGINS = /^\s*[[{"\d\-tfn]/;

/** The value of a JSON text; nothing for another text. */
export function tryParse(text: string): AuthorValue {
  if (!JSON_BEGINS.test(text)) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function ensureStr(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value instanceof Uint8Array) return new TextDecoder().decode(value);
  return JSON.stringify(value) ?? '';
}

/** Where the way ends early, the value that it has reached. */
export function getNestedVal(value: AuthorValue, path: ReadonlyArray<string | number>) {
  if (!is_record(value)) return undefined;
  let found: AuthorValue = value;
  for (const step of path) {
    if (!is_record(found)) break;
    found = own<AuthorValue>(found, String(step));
  }
  return found;
}

/** Whether the value is of the kind that a field of the type holds. */
export function is_of_stream_ktype(value: unknown, ktype_id: string): boolean {
  if (ktype_id === TEXT_STREAM_KTYPE) return false;
  return typeof value === own(STREAM_FIELD_KTYPE_MAP, ktype_id)?.jsType;
}

type StreamStates = Record<(typeof STREAM_KTYPE_STATES)[number], () => boolean>;

/** Reactive. */
export const getStreamStates = (status: Box<StreamStatus>): StreamStates => ({
  is_waiting: () => status() === StreamStatus.Waiting,
  is_streaming: () => status() === StreamStatus.Active,
  is_done: () => status() === StreamStatus.Done,
});

/** What can be asked of every value that streams, and still of the text or record that it becomes. */
export const getStreamKtypeStates = (): Record<string, MessageSpec> =>
  Object.fromEntries(
    STREAM_KTYPE_STATES.map((name) => [
      name,
      {
        description: ` ${name.replaceAll('_', ' ')}`,
        section: 'States',
        ret_ktype: 'sys.bool',
        no_frozen_state: true,
        fn(value) {
          if (typeof value === 'string' || value instanceof StaticObject) return name === 'is_done';
          return value?.states?.[name]() ?? false;
        },
      },
    ]),
  );

/**
 * Writes the newer value over the older one: records and lists member by member, where what has no
 * newer value stays.
 */
export function merge(older: AuthorValue, newer: AuthorValue): AuthorValue {
  if (newer === undefined) return older;
  const both_lists = Array.isArray(older) && Array.isArray(newer);
  const both_records =
    is_record(older) && is_record(newer) && !Array.isArray(older) && !Array.isArray(newer);
  if (both_lists) {
    const length = Math.max(older.length, newer.length);
    return Array.from({ length }, (_, at) => merge(older[at], newer[at]));
  }
  if (!both_records) return newer;
  const merged = new Map(Object.entries(older));
  for (const [key, value] of Object.entries(newer)) merged.set(key, merge(merged.get(key), value));
  return Object.fromEntries(merged);
}
