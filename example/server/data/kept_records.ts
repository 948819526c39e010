import type { DatabaseSync } from 'node:sqlite';
import type { MakeWriter } from './store.ts';

/** Records of one kind that are no things, each under its key. */
export interface Kept<T> {
  get(key: string): T | undefined;
  put(key: string, value: T): void;
  drop(key: string): void;
  /** Those that were put here before that time, in milliseconds since the epoch. */
  drop_before(time: number): void;
  /** Those whose keys begin with the text, in the order of their keys. */
  under(prefix: string): Array<[key: string, value: T]>;
}

export function kept_records(sqlite: DatabaseSync, writer: MakeWriter) {
  sqlite.exec(`
    CREATE TABLE IF NOT EXISTS kept (
      kind TEXT, key TEXT, value TEXT, put_at INTEGER, PRIMARY KEY (kind, key)
    );
    CREATE INDEX IF NOT EXISTS kept_by_age ON kept (kind, put_at);
  `);
  const by_key = sqlite.prepare('SELECT value FROM kept WHERE kind = ? AND key = ?');
  const with_prefix = sqlite.prepare(
    'SELECT key, value FROM kept WHERE kind = ? AND key >= ? AND key < ? || char(1114111) ORDER BY key',
  );
  const keep = writer('REPLACE INTO kept VALUES (?, ?, ?, ?)');
  const drop = writer('DELETE FROM kept WHERE kind = ? AND key = ?');
  const drop_before = writer('DELETE FROM kept WHERE kind = ? AND put_at < ?');

  return <T>(kind: string): Kept<T> => ({
    get(key) {
      const row = by_key.get(kind, key);
      return row && JSON.parse(String(row.value));
    },
    put: (key, value) => void keep.run(kind, key, JSON.stringify(value), Date.now()),
    drop: (key) => void drop.run(kind, key),
    drop_before: (time) => void drop_before.run(kind, time),
    under: (prefix) =>
      with_prefix
        .all(kind, prefix, prefix)
        .map(({ key, value }) => [String(key), JSON.parse(String(value))]),
  });
}
