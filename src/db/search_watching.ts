import { type Notice, watch } from '@/client/notifier_client';
import { range_states } from '@/constants/db';
import { SearchNotificationTopic } from '@/constants/notifier_topics';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { wait_for_updates } from '@/u/shared/async/autorun';
import { type Key, WaitFor } from '@/u/shared/async/k_async';
import { LONGEST_TIMER } from '@/u/shared/async/keys';
import { OfflineError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import type { QueryNode } from './db';
import type { WatchSearchCall } from './plans/plan_kind';
import { report_search_update, type SearchUpdate } from './report_search_update';
import type { ReplyCallback } from './server_channel';

/** What the watching asks of its database. */
export interface WatchedDatabase {
  readonly result_cache: ReadonlyMap<string, WatchedPlan>;
  get_cache_key(plan: QueryNode): string;
  get_plan_version(cache_key: string): number | null;
  invalidate_plan(cache_key: string): void;
  forget_plan(cache_key: string): void;
  /** Calls back when the server can work out the plan with all that was changed here. */
  once_answerable(cache_key: string, callback: () => void): void;
  /** Whether somebody still wants the results of the plan. */
  is_read(cache_key: string): boolean;
  build_search_path(plan: QueryNode, to: string): string;
  /** How many things the search found, if that is known. */
  known_length(search: WatchSearchCall): number | null | undefined;
  /** Whether the thing has news of its own. */
  is_watching(id: string): boolean;
  elasticsearch(command: string, data: object, cb: ReplyCallback): void;
}

interface WatchedPlan {
  /** Something was changed here, and what that means for the results is still to be found out. */
  is_doubtful?: boolean;
  ranges: Array<{ state: string; loading_key?: Key }>;
}

interface WatchStatus {
  search: WatchSearchCall;
  /** Cache keys of the plans that rest on the search. */
  plans: Set<string>;
  search_path: string;
  /** It is about to be watched, or is watched until it expires. */
  scheduled: boolean;
  expiry?: ReturnType<typeof setTimeout>;
  /** The server's ids of the search. */
  perc_ids: Set<string>;
}

const BATCH_MS = 200;
/** Of the server's clocks, none may make a watch end at once, again and again. */
const SHORTEST_WATCH = 10_000;
const PAUSE_AFTER_FAILURE = 30_000;

const key_of = (search: WatchSearchCall) => JSON.stringify(search);
const server_time = () => Date.now() + globalThis.server_time_offset;
const when_online = (callback: () => void) => or_throw().location.once_online(callback);

/**
 * Keeps lists up to date. The server is asked to watch the searches that shown lists rest on; when
 * something changes in one, its plans are invalidated, and whoever reads them loads them again.
 */
export class SearchWatching {
  private readonly db: WatchedDatabase;
  private readonly statuses = new Map<string, WatchStatus>();
  private readonly searches_by_id = new Map<string, Set<WatchStatus>>();
  /** End the subscriptions to these ids. */
  private readonly unwatch = new Map<string, () => void>();
  private readonly versions = new Map<string, number>();
  /** The versions after which the server was asked to tell of changes. */
  private readonly begun = new Map<string, number>();
  private to_watch = new Set<WatchStatus>();
  /** Cache keys of plans that are about to be invalidated, and whether only changes made here ask for it. */
  private readonly outdated = new Map<string, boolean>();
  private readonly invalidations = new Invalidations((...wish) => this.invalidate(...wish));

  constructor(db: WatchedDatabase) {
    this.db = db;
  }

  /** The search is watched from now on, for as long as somebody reads one of its plans. */
  ensure_watching(plan: QueryNode, search: WatchSearchCall): void {
    const status = get_or_make(this.statuses, key_of(search), () => ({
      search,
      plans: new Set<string>(),
      search_path: this.db.build_search_path(plan, 'watch'),
      scheduled: false,
      perc_ids: new Set<string>(),
    }));
    const cache_key = this.db.get_cache_key(plan);
    const is_new = !status.plans.has(cache_key);
    status.plans.add(cache_key);
    if (status.scheduled) {
      if (is_new) this.check_age(status, cache_key);
      return;
    }
    status.scheduled = true;
    // The server tells of all that is newer than the results, so these come first.
    this.when_loaded(cache_key, () => this.watch(status));
  }

  /** What was on its way when the watch began may lack things of which the server has told others. */
  private check_age({ search, perc_ids }: WatchStatus, cache_key: string): void {
    this.when_loaded(cache_key, () => {
      const version = this.db.get_plan_version(cache_key) ?? Number.POSITIVE_INFINITY;
      const told = [...perc_ids].flatMap((id) => [
        this.begun.get(id) ?? 0,
        this.versions.get(id) ?? 0,
      ]);
      if (version < Math.max(...told)) this.notify_maybe_invalid(search, false);
    });
  }

  /** Something changed in the search: on this device, or elsewhere. */
  notify_maybe_invalid(search: WatchSearchCall, local: boolean, report?: SearchUpdate): void {
    this.invalidations.ask(search, local, () => this.db.known_length(search), report);
  }

  /** The server tells each user of what he may see: another one needs watches of his own. */
  change_user(): void {
    this.watch_again(this.statuses.values());
  }
  private watch_again(statuses: Iterable<WatchStatus>): void {
    for (const status of statuses) if (status.scheduled) this.watch(status);
  }

  private watch(status: WatchStatus): void {
    status.scheduled = true;
    clearTimeout(status.expiry);
    if (!this.to_watch.size) setTimeout(() => this.bulk_watch(), BATCH_MS);
    this.to_watch.add(status);
  }

  private bulk_watch(): void {
    const asked = [...this.to_watch];
    this.to_watch.clear();
    const searches = asked.map(({ search: { type, constraints }, search_path }) => ({
      type,
      constraints,
      search_path,
    }));
    this.db.elasticsearch('bulk_watch', { searches }, (error, reply) => {
      if (error instanceof OfflineError) {
        when_online(() => {
          for (const status of asked) this.watch(status);
        });
        return;
      }
      if (error) log(error);
      for (const [index, status] of asked.entries()) {
        if (error) this.expire(status, server_time() + PAUSE_AFTER_FAILURE);
        else this.watched(status, reply?.[index]);
      }
    });
  }

  private watched(status: WatchStatus, reply?: { search_ids?: string[]; expires: number }): void {
    if (!reply?.search_ids) return;
    this.expire(status, reply.expires);
    for (const id of reply.search_ids) {
      if (status.perc_ids.has(id)) continue;
      status.perc_ids.add(id);
      const is_new = !this.searches_by_id.has(id);
      // Before the subscription, which tells the version of the plans.
      get_or_make(this.searches_by_id, id, () => new Set()).add(status);
      if (!is_new) {
        // Groups and lists of the same things are one search to the server, whose news the others have had.
        for (const key of status.plans) this.check_age(status, key);
        continue;
      }
      const version = () => {
        const begin = this.version(id);
        this.begun.set(id, begin);
        return begin;
      };
      const hear = (notice: Notice) => this.hear(id, notice);
      this.unwatch.set(id, watch([SearchNotificationTopic, id], version, hear));
    }
  }

  /** A search that is still read when its watch expires is watched anew. */
  private expire(status: WatchStatus, expires: number): void {
    const rest = Math.max(SHORTEST_WATCH, expires - server_time());
    clearTimeout(status.expiry);
    status.expiry = setTimeout(
      () =>
        // A list that nobody looks at may be looked at again without a connection.
        when_online(() => {
          if (this.still_needed(status)) this.watch(status);
          else this.forget(status);
        }),
      Math.min(rest, LONGEST_TIMER),
    );
  }

  /** Forgets the plans that nobody reads. */
  private still_needed({ plans }: WatchStatus): boolean {
    for (const key of plans) {
      if (this.db.is_read(key) || this.loading_keys(key).length) continue;
      plans.delete(key);
      this.db.forget_plan(key);
    }
    return plans.size > 0;
  }
  /** A search that compares with the time of day is another one each time: an app runs for months. */
  private forget(status: WatchStatus): void {
    const key = key_of(status.search);
    this.statuses.delete(key);
    this.invalidations.forget(key);
    for (const id of status.perc_ids) {
      const served = this.searches_by_id.get(id);
      served?.delete(status);
      if (served?.size) continue;
      this.unwatch.get(id)?.();
      this.unwatch.delete(id);
      this.searches_by_id.delete(id);
      this.versions.delete(id);
      this.begun.delete(id);
    }
  }

  /** The last version heard, or that of the oldest results which rest on the search. */
  private version(id: string): number {
    const plans = [...(this.searches_by_id.get(id) ?? [])].flatMap((status) => [...status.plans]);
    const versions = plans.flatMap((key) => this.db.get_plan_version(key) ?? []);
    return this.versions.get(id) ?? (versions.length ? Math.min(...versions) : 0);
  }

  private hear(id: string, { stale, version, message, topic }: Notice): void {
    const received_timestamp = Date.now();
    if (stale) {
      // The new watch finds out whether anything was missed.
      this.watch_again(this.searches_by_id.get(id) ?? []);
      return;
    }
    if (version != null) this.versions.set(id, version);
    if (this.is_watching_all(message)) return;
    for (const { search } of this.searches_by_id.get(id) ?? []) {
      this.notify_maybe_invalid(search, false, {
        topic,
        received_timestamp,
        commit_timestamp: version,
      });
    }
  }

  /** Things that have news of their own change the lists by themselves. */
  private is_watching_all(message?: string): boolean {
    if (!message) return false;
    let ids: unknown = message;
    try {
      ids = JSON.parse(message);
    } catch {
      // The text itself is an id.
    }
    return [ids].flat().every((id) => this.db.is_watching(String(id)));
  }

  /**
   * Until the server can tell more, a number goes on following what is changed here. Whoever needed it
   * may have asked anew meanwhile: then it is right.
   */
  private invalidate(search: WatchSearchCall, local: boolean): void {
    for (const key of this.statuses.get(key_of(search))?.plans ?? []) {
      const known = this.outdated.get(key);
      this.outdated.set(key, local && known !== false);
      if (known !== undefined) continue;
      const drop = () => {
        const is_local = this.outdated.get(key);
        this.outdated.delete(key);
        if (is_local && !this.db.result_cache.get(key)?.is_doubtful) return;
        this.db.invalidate_plan(key);
      };
      this.db.once_answerable(key, () => this.when_loaded(key, drop));
    }
  }

  private loading_keys(cache_key: string): Key[] {
    return (this.db.result_cache.get(cache_key)?.ranges ?? []).flatMap((range) =>
      range.state === range_states.LOADING && range.loading_key ? [range.loading_key] : [],
    );
  }
  private when_loaded(cache_key: string, callback: () => void): void {
    const keys = this.loading_keys(cache_key);
    if (!keys.length) {
      callback();
      return;
    }
    const check_again = () => this.when_loaded(cache_key, callback);
    WaitFor(...keys, () => setTimeout(() => wait_for_updates(check_again), 5));
  }
}

/** Milliseconds between two invalidations of a search, by the number of things that it found. */
const intervals: Array<[below: number, local: number, elsewhere: number]> = [
  [10, 500, 2000],
  [50, 500, 5000],
  [1000, 2000, 10_000],
  [Number.POSITIVE_INFINITY, 10_000, 30_000],
];

function interval_of(search: WatchSearchCall, local: boolean, length?: number | null): number {
  const [, here = 0, elsewhere = 0] =
    length != null
      ? (intervals.find(([below]) => length < below) ?? [])
      : search.is_group_by
        ? [0, 10_000, 30_000]
        : [0, 2000, 10_000];
  return local ? here : elsewhere;
}

/** The more a search costs, the less often it runs again; what is asked meanwhile is one wish. */
class Invalidations {
  private readonly last = new Map<string, number>();
  /** By the search: whether all that is asked was changed here. */
  private readonly pending = new Map<string, boolean>();
  private readonly invalidate: (search: WatchSearchCall, local: boolean) => void;

  constructor(invalidate: Invalidations['invalidate']) {
    this.invalidate = invalidate;
  }

  forget(key: string): void {
    this.last.delete(key);
  }
  ask(
    search: WatchSearchCall,
    local: boolean,
    known_length: () => number | null | undefined,
    report?: SearchUpdate,
  ): void {
    const key = key_of(search);
    const { workflow } = or_throw();
    workflow.wait_for_server(() => {
      const known = this.pending.get(key);
      this.pending.set(key, local && known !== false);
      if (known !== undefined) return;
      const asked = Date.now();
      const last_search_result_count = known_length();
      const interval = interval_of(search, local, last_search_result_count);
      // The device's clock may have been set back since.
      const delay = Math.min(interval, (this.last.get(key) ?? 0) + interval - asked);

      const run = () => {
        const is_local = !!this.pending.get(key);
        this.pending.delete(key);
        this.last.set(key, Date.now());
        this.invalidate(search, is_local);
        if (!report) return;
        const rate_limited_duration_ms = delay > 0 ? Date.now() - asked : undefined;
        report_search_update({ ...report, last_search_result_count, rate_limited_duration_ms });
      };
      // Without a connection the lists would only lose what they show.
      if (delay <= 0) when_online(run);
      else setTimeout(() => workflow.wait_for_server(() => when_online(run)), delay);
    });
  }
}
