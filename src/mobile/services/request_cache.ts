import { ensure_ready, type Key, MakeKey } from '@/u/shared/async/k_async';
import { json_stringify } from '@/u/shared/k_object';

interface Entry {
  state: 'invalidated' | 'pending' | 'complete';
  /** Rises with each reply and each wipe: a reply to an older question is dropped. */
  version: number;
  key?: Key;
  response?: unknown;
  error?: unknown;
}

type Send = (callback: (error: unknown, response?: unknown) => void) => void;

/** Replies for reactive computations, which read them as if they were there. */
const entries = new Map<string, Entry>();

const key_of = (uri: string, method: string, data: unknown): string =>
  json_stringify({ uri, method, data });

/** Gives the reply, throws its error, or signals that it is not there yet. */
export function read_reply(uri: string, method: string, data: unknown, send: Send): unknown {
  const id = key_of(uri, method, data);
  const entry: Entry = entries.get(id) ?? { state: 'invalidated', version: 0 };
  entries.set(id, entry);

  if (entry.state === 'invalidated') {
    const { version } = entry;
    const key = MakeKey(null, `request_synchronous ${uri}`);
    entry.state = 'pending';
    entry.key = key;
    send((error, response) => {
      if (entry.version !== version) return;
      Object.assign(entry, { error, response, version: version + 1, state: 'complete' });
      key.turn();
    });
  }
  if (entry.key) ensure_ready(entry.key);
  if (entry.error) throw entry.error;
  return entry.response;
}

/** The next reader asks the server again, and so do those who still wait. */
export function wipe_reply(uri: string, method: string, data: unknown): void {
  const entry = entries.get(key_of(uri, method, data));
  if (!entry) return;
  entry.state = 'invalidated';
  entry.version += 1;
  entry.response = undefined;
  entry.error = undefined;
  entry.key?.turn();
}
