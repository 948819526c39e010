import { NotificationTopic } from '@/constants/notifier_topics';
import type { AuthorValue } from '@/lang/contracts/values';
import { Dependency } from '@/u/shared/async/dependency';
import { type Key, MakeKey, type PromiseClass } from '@/u/shared/async/k_async';
import type { DB } from '../db';

/** Who told of the newest version. */
export const LatestVersionSource = { NOTIFIER: 'NOTIFIER', EXTERNAL: 'EXTERNAL' } as const;
type Source = keyof typeof LatestVersionSource;

/** In place of a version: an edit that the server has not saved yet. */
export const LOCAL_VERSION = 'local';
export type Version = number | typeof LOCAL_VERSION;

/** What a database holds of one thing. */
export class Local {
  readonly db: DB;
  readonly id: string;
  /** The data; null for a thing that does not exist. */
  raw?: Record<string, AuthorValue> | null;
  type?: string;
  /** Of the server's data that came last; edits leave it. */
  version?: number;
  latest_version?: number;
  latest_version_source?: Source;
  /** Told by the answer to a change, while another one was on its way. */
  private version_between?: number;
  /** The first version that followed that of the data; 0 when nobody can tell. */
  next_version?: number;
  /** Turned while the data are here, and no answer has told of newer ones. */
  ready_key: Key;
  readonly dependency = Dependency();
  /** Kept on the device from an earlier run: loaded anew when it is first read. */
  from_storage = false;
  /** The same, until somebody has changed it or the server has sent it again. */
  is_unconfirmed = false;
  /** How often the data were dropped. */
  flushes = 0;
  /** What the server had when the thing was first edited here, or has saved since; null for no thing. */
  saved_raw?: Record<string, AuthorValue> | null;
  /** What was dropped: the old data of the change that comes next. */
  flushed_raw?: Record<string, AuthorValue> | null;
  /** Readers get it until data arrive. */
  error: unknown = null;
  _is_loading = false;
  /** Made here; the server may not know it yet. */
  just_created = false;
  /** What was changed here was taken back, and the server's data are on their way. */
  was_undone = false;
  /** Settled by the data that replace outdated ones. */
  _outstanding_set_data_promise?: PromiseClass<void>;
  private _unwatch?: () => void;
  private _old_keys: Key[] = [];
  private _poll_timeout?: ReturnType<typeof setTimeout>;

  constructor(db: DB, id: string) {
    this.db = db;
    this.id = id;
    this.ready_key = MakeKey(null, () => `initial data for ${id}`);
  }

  is_watching(): boolean {
    return !!this._unwatch;
  }
  /** Nothing is on its way, from the server or to it. */
  is_settled(): boolean {
    const { ready_key, _is_loading, just_created, was_undone, _outstanding_set_data_promise } =
      this;
    const waits = _is_loading || just_created || was_undone || _outstanding_set_data_promise;
    return ready_key.is_turned() && !waits;
  }
  /** The server has told of a newer version. */
  is_outdated(): boolean {
    return (this.latest_version ?? 0) > (this.version ?? 0);
  }
  /** What was changed here has most likely reached the server, all of it. */
  is_saved(): boolean {
    return this.is_outdated() && this.latest_version !== this.version_between;
  }
  /** A change is answered while another one of the thing is not: that may have been told of before. */
  note_version_between(version: number): void {
    if (!this.is_saved() || this.latest_version === version) this.version_between = version;
  }

  /** Drops the data; whoever reads the thing next loads it. */
  flush(silent = false): void {
    this.flushes++;
    this.wait_again(MakeKey(null, 'reloading item after stale'));
    this.flushed_raw = this.raw ?? this.flushed_raw;
    this.raw = undefined;
    this.version = undefined;
    if (!silent) this.dependency.invalidate();
  }
  /** While nothing is answered, what was dropped is the newest that there is; not so a change that was taken back. */
  go_on_with_dropped(): void {
    if (this.raw === undefined && !this.was_undone) this.raw = this.flushed_raw;
    if (this.raw !== undefined) this.mark_ready();
  }
  /** Who waits for the old key is told with those who wait for the new one. */
  wait_again(key: Key): void {
    this._old_keys.push(this.ready_key);
    this.ready_key = key;
  }
  mark_ready(): void {
    const keys = [this.ready_key, ...this._old_keys];
    this._old_keys = [];
    for (const key of keys) key.turn();
  }

  /** The server tells of each new version from now on. */
  watch(): void {
    const { db, id } = this;
    if (this._unwatch || !db.can_watch) return;
    this._unwatch = db.watch_topic(
      [NotificationTopic, db.name_in_topics(), id],
      () => this.latest_version ?? this.version ?? 0,
      ({ stale, version, has_gap }) => {
        if (stale) this.flush();
        else if (version) {
          if (has_gap) this.next_version = 0;
          this.set_latest_version(version, LatestVersionSource.NOTIFIER);
        }
      },
    );
  }
  /** The database has forgotten it: whoever reads it, or waits for it, asks there again. */
  end(): void {
    this.flushes++;
    this._unwatch?.();
    this.stop_polling();
    this.dependency.invalidate();
    this.mark_ready();
  }
  set_latest_version(version: number | undefined, source: Source): void {
    const { db, id, latest_version = 0 } = this;
    const latest = Math.max(version ?? 0, latest_version);
    if (latest > latest_version) {
      this.latest_version = latest;
      this.latest_version_source = source;
    }
    const held = this.version ?? 0;
    if (latest <= held) return;
    // News may overtake each other.
    const told = version && version > held ? version : latest;
    this.next_version = Math.min(told, this.next_version ?? told);
    db._wait_for_process_updates(id, latest, () => db._reload(id));
  }

  /** Loads the thing again, after each pause in milliseconds. */
  poll(interval: number, count: number): void {
    if (count <= 0) return;
    this.stop_polling();
    this._poll_timeout = setTimeout(() => {
      this.db._reload(this.id);
      this.poll(interval, count - 1);
    }, interval);
  }
  stop_polling(): void {
    clearTimeout(this._poll_timeout);
  }

  dump(): string {
    const { raw, type, version, ready_key } = this;
    return JSON.stringify({ raw, type, version, ready: ready_key.is_turned() }, null, 4);
  }
}
