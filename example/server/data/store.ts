import { DatabaseSync, type SQLInputValue } from 'node:sqlite';
import { DAY_MS, MINUTE_MS } from '../../../src/constants/time.ts';
import { with_files_at } from '../files/file_addresses.ts';
import { Refusal } from '../refusal.ts';
import { kept_records } from './kept_records.ts';
import { stored_files } from './stored_files.ts';
import { take_data } from './take_data.ts';
import { thing_lists } from './thing_lists.ts';

/** For so long a phone that asks again gets the answer that it has missed. */
export const A_MONTH = 30 * DAY_MS;

export type Fields = Record<string, unknown>;

export interface Thing {
  database: string;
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

/** In whose name something is written, and why. */
export interface Writer {
  user_id?: string;
  timezone?: string;
  language?: string;
  /** The data triggers whose workflows write it, each started by what the one before it has written. */
  because_of?: string[];
}

/** Adds to each write what has to stay with it, or not at all. */
export interface Follower {
  /** Others are passed over. */
  follows(type: string, database: string): boolean;
  follow(written: Written[], writer: Writer): void;
}

/** Many things of a type, which came together. */
export interface Arrival {
  database: string;
  type: string;
  version: number;
}

/** Of SQLite: busy, may only be read (as systems leave a disk that fails), a failure of the device, full, can't open. */
const OF_DISK = [5, 8, 10, 13, 14];
/** In milliseconds. Somebody may look at the file with another program. */
const LONGEST_WAIT = 2000;

/** The disk is full, can only be read, or does not answer. What was to be written is not to blame: it may come again. */
export class DiskFault extends Refusal {
  constructor(cause: unknown) {
    super(503, 'UnexpectedError', `The app's data can't be written: ${cause}`);
  }
}

/** A phone loads them before its workflow goes on. It hears of the others as everybody does. */
const MOST_TOLD = 100;

/** Prepares a statement that writes. */
export type MakeWriter = (sql: string) => { run(...values: SQLInputValue[]): void };

export type Store = ReturnType<typeof open_store>;

/**
 * The app's data, in a file or in memory. Each database ("live", "test", or a temporary one) is a
 * world of its own. Deleted things leave their version behind, for phones that still show them. `url` is where
 * everybody finds the server, and so the files that users have uploaded, whatever it was when they did.
 */
export function open_store(file = ':memory:', url = 'http://localhost') {
  const sqlite = new DatabaseSync(file, { timeout: LONGEST_WAIT });
  const give_data_back = file === ':memory:' ? () => {} : take_data(file);
  // A write is as safe as in the other modes, and holds up the server for a seventh of the time.
  sqlite.exec('PRAGMA journal_mode = WAL');
  sqlite.exec(`
    CREATE TABLE IF NOT EXISTS things (
      database TEXT, id TEXT, type TEXT, version INTEGER, data TEXT, PRIMARY KEY (database, id)
    );
    CREATE INDEX IF NOT EXISTS things_by_type ON things (database, type, id);
  `);
  /** Why nothing of the open transaction can stay. */
  let fault: DiskFault | undefined;
  function attempt<T>(write: () => T): T {
    try {
      return write();
    } catch (error) {
      const { errcode } = error as { errcode?: number };
      if (errcode === undefined || !OF_DISK.includes(errcode & 0xff)) throw error;
      fault = new DiskFault(error);
      throw fault;
    }
  }
  const writer: MakeWriter = (sql) => {
    const statement = sqlite.prepare(sql);
    return { run: (...values) => attempt(() => statement.run(...values)) };
  };

  const kept = kept_records(sqlite, writer);
  const with_files = with_files_at(url, kept('file'));
  const read = ({ database, id, type, version, data }: Record<string, unknown>): Thing => ({
    database: String(database),
    id: String(id),
    type: String(type),
    version: Number(version),
    data: data === null ? null : JSON.parse(with_files(String(data))),
  });

  const by_id = sqlite.prepare('SELECT * FROM things WHERE database = ? AND id = ?');
  const version_by_id = sqlite.prepare('SELECT version FROM things WHERE database = ? AND id = ?');
  const by_type = sqlite.prepare(
    'SELECT * FROM things WHERE database = ? AND type = ? AND data IS NOT NULL AND id > ? ORDER BY id LIMIT ?',
  );
  const lists = thing_lists((...asked) => by_type.all(...asked).map(read));
  const latest_of_type = sqlite.prepare(
    'SELECT max(version) AS version FROM things WHERE database = ? AND type = ?',
  );
  const put = writer('REPLACE INTO things VALUES (?, ?, ?, ?, ?)');

  // Of this connection: what a server that has ended left here is gone.
  sqlite.exec('CREATE TEMP TABLE staged (batch TEXT, id TEXT, type TEXT, data TEXT)');
  const stage = writer('INSERT INTO staged VALUES (?, ?, ?, ?)');
  const take_staged = writer(
    'INSERT INTO things SELECT ?, id, type, ?, data FROM staged WHERE batch = ? ORDER BY id',
  );
  const first_staged = sqlite.prepare('SELECT id, type FROM staged WHERE batch = ? LIMIT ?');
  const staged_ids = sqlite.prepare('SELECT id FROM staged WHERE batch = ? ORDER BY id');
  const drop_staged = writer('DELETE FROM staged WHERE batch = ?');

  const listeners: Array<(written: Written[]) => void> = [];
  const arrival_listeners: Array<(arrival: Arrival) => void> = [];
  const followers: Follower[] = [];
  /** What the open transaction has written. */
  let untold: Written[] | undefined;
  /** What has to be done when that stays, and what when it doesn't. */
  let later: Array<() => void> = [];
  let undo: Array<() => void> = [];
  let version = Number(sqlite.prepare('SELECT max(version) AS version FROM things').get()?.version);

  const thing = (database: string, id: string): Thing | undefined => {
    const row = by_id.get(database, id);
    return row && read(row);
  };

  function change({ id, type, changes }: Change, database: string): Written[] {
    const before = thing(database, id);
    if (before && before.type !== type) throw new Error(`${id} is a ${before.type}, no ${type}`);
    if (!changes && !before?.data) return [];
    const now = Date.now();
    // A clock that was ahead leaves versions that are so, too.
    const date = version > now + MINUTE_MS ? now : version;
    const dates = { ...(!before?.data && { 'Created Date': date }), 'Modified Date': date };
    const data = changes && { ...before?.data, ...dates, ...changes, _id: id };
    put.run(database, id, type, version, data && JSON.stringify(data));
    const after = thing(database, id) as Thing;
    lists.note(after);
    undo.push(() => lists.note(before ?? { ...after, data: null }));
    return [{ database, before, after }];
  }

  function tell_followers(written: Written[], writer: Writer): void {
    for (const { follows, follow } of followers) {
      const followed = written.filter(({ database, after }) => follows(after.type, database));
      if (followed.length) follow(followed, writer);
    }
  }

  /** Whatever the function writes and keeps stays, or nothing of it. Listeners hear when it stays. */
  function together<T>(fn: () => T): T {
    if (untold) return fn();
    const last_version = version;
    const written: Written[] = [];
    attempt(() => sqlite.exec('BEGIN IMMEDIATE'));
    untold = written;
    fault = undefined;
    let result: T;
    try {
      result = fn();
      // Somebody may have caught it.
      if (fault) throw fault;
      attempt(() => sqlite.exec('COMMIT'));
    } catch (error) {
      // After some faults SQLite has done so by itself.
      if (sqlite.isTransaction) sqlite.exec('ROLLBACK');
      // Nobody takes what he has read meanwhile for what the next write makes.
      if (version !== last_version) version++;
      later = [];
      for (const take_back of undo.reverse()) take_back();
      throw fault ?? error;
    } finally {
      undo = [];
      untold = undefined;
    }
    if (written.length) for (const tell of listeners) tell(written);
    for (const go_on of later.splice(0)) go_on();
    return result;
  }

  return {
    /** Also gives what was deleted. */
    thing,
    /** In the order of their ids. */
    things: lists.things,
    /** Who can wait has them read before, while others have their turns. */
    load_things: lists.load,
    /** Of the last write to any thing. */
    version: () => version,
    version_of: (database: string, id: string): number =>
      Number(version_by_id.get(database, id)?.version ?? 0),
    version_of_type: (database: string, type: string): number =>
      Number(latest_of_type.get(database, type)?.version),

    /** Makes, changes and deletes things, all or none, and gives the new version of each. */
    write: (changes: Change[], database = 'live', writer: Writer = {}): Record<string, number> =>
      together(() => {
        version = Math.max(Date.now(), version + 1);
        const written = changes.flatMap((one) => change(one, database));
        untold?.push(...written);
        tell_followers(written, writer);
        return Object.fromEntries(written.map(({ after }) => [after.id, after.version]));
      }),
    /** Keeps new things where nobody sees them. Each has its id among its fields. */
    stage: (batch: string, type: string, things: Fields[]): void =>
      together(() => {
        for (const data of things) stage.run(batch, String(data._id), type, JSON.stringify(data));
      }),
    drop_staged: (batch: string): void => void drop_staged.run(batch),
    /** All of them are there at once, however many. Gives the versions of the first. */
    take_staged: (batch: string, database: string, writer: Writer = {}): Record<string, number> =>
      together(() => {
        const first = first_staged.all(batch, MOST_TOLD);
        if (!first[0]) return {};
        version = Math.max(Date.now(), version + 1);
        take_staged.run(database, version, batch);
        const arrival = { database, type: String(first[0].type), version };
        if (followers.some(({ follows }) => follows(arrival.type, database))) {
          const arrived = staged_ids
            .all(batch)
            .map(({ id }) => thing(database, String(id)) as Thing);
          tell_followers(
            arrived.map((after) => ({ database, before: undefined, after })),
            writer,
          );
        }
        drop_staged.run(batch);
        lists.forget(database, arrival.type);
        undo.push(() => lists.forget(database, arrival.type));
        later.push(() => {
          for (const tell of arrival_listeners) tell(arrival);
        });
        return Object.fromEntries(first.map(({ id }) => [String(id), arrival.version]));
      }),
    together,
    /** Runs the function as soon as all that is being written stays. */
    when_it_stays(fn: () => void): void {
      if (untold) later.push(fn);
      else fn();
    },
    kept,
    with_files,
    ...stored_files(sqlite, writer),
    /** Many new things of a type. Of these no other listener hears. */
    on_arrival: (listener: (arrival: Arrival) => void) => void arrival_listeners.push(listener),
    /** Whether one of the databases has it: the published app and its test version share accounts. */
    is_anywhere: (id: string): boolean =>
      ['live', 'test'].some((database) => !!thing(database, id)?.data),
    on_write: (listener: (written: Written[]) => void) => void listeners.push(listener),
    follow_writes: (follower: Follower) => void followers.push(follower),
    close(): void {
      sqlite.close();
      give_data_back();
    },
  };
}
