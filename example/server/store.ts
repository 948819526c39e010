import { DatabaseSync } from 'node:sqlite';

export type Fields = Record<string, unknown>;

export interface Thing {
  id: string;
  /** As the phone names it: "custom.book", "user". */
  type: string;
  /** Of the last write that touched it: milliseconds since the epoch. */
  version: number;
  /** Null once the thing is deleted. */
  data: Fields | null;
}

export interface Change {
  id: string;
  type: string;
  /** The fields to set; null deletes the thing. */
  changes: Fields | null;
}

/** What one write did to one thing. */
export interface Written {
  database: string;
  before: Thing | undefined;
  after: Thing;
}

export type Store = ReturnType<typeof open_store>;

/**
 * The app's data, in a file or in memory. Each database ("live", "test", or a temporary one) is a
 * world of its own. Deleted things leave their version behind, for phones that still show them.
 */
export function open_store(file = ':memory:') {
  const sqlite = new DatabaseSync(file);
  sqlite.exec(`
    CREATE TABLE IF NOT EXISTS things (
      database TEXT, id TEXT, type TEXT, version INTEGER, data TEXT, PRIMARY KEY (database, id)
    );
    CREATE INDEX IF NOT EXISTS things_by_type ON things (database, type, id);
  `);
  const by_id = sqlite.prepare('SELECT * FROM things WHERE database = ? AND id = ?');
  const by_type = sqlite.prepare(
    'SELECT * FROM things WHERE database = ? AND type = ? AND data IS NOT NULL ORDER BY id',
  );
  const latest_of_type = sqlite.prepare(
    'SELECT max(version) AS version FROM things WHERE database = ? AND type = ?',
  );
  const put = sqlite.prepare('REPLACE INTO things VALUES (?, ?, ?, ?, ?)');

  const listeners: Array<(written: Written[]) => void> = [];
  let version = Number(sqlite.prepare('SELECT max(version) AS version FROM things').get()?.version);

  const thing = (database: string, id: string): Thing | undefined => {
    const row = by_id.get(database, id);
    return row && read(row);
  };

  function change({ id, type, changes }: Change, database: string): Written[] {
    const before = thing(database, id);
    if (before && before.type !== type) throw new Error(`${id} is a ${before.type}, no ${type}`);
    if (!changes && !before?.data) return [];
    const dates = { ...(!before?.data && { 'Created Date': version }), 'Modified Date': version };
    const data = changes && { ...before?.data, ...dates, ...changes, _id: id };
    put.run(database, id, type, version, data && JSON.stringify(data));
    return [{ database, before, after: thing(database, id) as Thing }];
  }

  return {
    /** Also gives what was deleted. */
    thing,
    /** In the order of their ids. */
    things: (database: string, type: string): Thing[] => by_type.all(database, type).map(read),
    /** Of the last write to any thing. */
    version: () => version,
    version_of_type: (database: string, type: string): number =>
      Number(latest_of_type.get(database, type)?.version),

    /** Makes, changes and deletes things, all or none, and gives the new version of each. */
    write(changes: Change[], database = 'live'): Record<string, number> {
      const last_version = version;
      version = Math.max(Date.now(), version + 1);
      let written: Written[];
      sqlite.exec('BEGIN IMMEDIATE');
      try {
        written = changes.flatMap((one) => change(one, database));
        sqlite.exec('COMMIT');
      } catch (error) {
        sqlite.exec('ROLLBACK');
        version = last_version;
        throw error;
      }
      for (const tell of listeners) tell(written);
      return Object.fromEntries(written.map(({ after }) => [after.id, after.version]));
    },
    on_write: (listener: (written: Written[]) => void) => void listeners.push(listener),
    close: () => sqlite.close(),
  };
}

const read = ({ id, type, version, data }: Record<string, unknown>): Thing => ({
  id: String(id),
  type: String(type),
  version: Number(version),
  data: data === null ? null : JSON.parse(String(data)),
});
