import { range_states } from '@/constants/db';
import { DAY_H } from '@/constants/time';
import type { AuthorValue } from '@/lang/contracts/values';
import { canonicalizeLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { is_record } from '@/u/shared/k_object';
import { is_other_user } from '../current_uid';
import type { DB } from '../db';
import type { SortScore } from '../in_memory/sorting';
import { note_groups } from '../results/new_groups';
import { type ResultCacheEntry, type ResultRange, show_dropped } from '../results/result_cache';
import * as prefixes from '../storage_prefixes';
import { DelayedStore } from './delayed_store';

interface ViewCount {
  views_count: number;
  storage_key: string;
}
/** What a view that was shown in this run owns: ids of things and keys of plans. */
interface Visit {
  owned: Set<string>;
  /** Those that it has read since the last look at it. */
  read: Set<string>;
}
interface StoredThing {
  type: string;
  version: number;
  /** Null for a thing that is gone: older lists may still have it. */
  data: Record<string, AuthorValue> | null;
}
interface StoredPlan {
  plan: ResultCacheEntry['plan'];
  serialized_ranges: AuthorValue[];
  cache_key: string;
}

/**
 * What the server sent, kept on the device for the next start and for times without a connection:
 * things, and the results of plans.
 *
 * Each record has a count of the views that read it. A view gives up what it owned in earlier runs
 * when it is first shown in this one, and owns again what it reads; without a connection it gives up
 * nothing. At each start the records that no view owns are taken over once more, and removed as soon
 * as the server answers: a phone that starts without a connection learns that only later.
 */
export class OfflineCache {
  private readonly db: DB;
  private readonly store = new DelayedStore();
  private readonly visited_views = new Map<string, Visit>();
  private looks = 0;
  /** Keys of the counts of what no view owned at the start. */
  private unowned: string[] = [];
  /** Nothing that is given up now could be had again. */
  is_offline = false;
  private readonly thing_prefix: string;
  private readonly plan_prefix: string;
  private readonly range_prefix: string;
  private readonly count_prefix: string;
  private readonly view_prefix: string;
  private readonly owner_key: string;

  constructor(db: DB) {
    this.db = db;
    const { appname } = db;
    const version = canonicalizeLiveVersion(db.app_version);
    this.thing_prefix = prefixes.getKesstroThingPrefix(appname, version);
    this.plan_prefix = prefixes.getResultCachePrefix(appname, version);
    this.range_prefix = prefixes.getResultDependencyPrefix(appname, version);
    this.count_prefix = prefixes.getViewCountPrefix(appname, version);
    this.view_prefix = prefixes.getOwningViewPrefix(appname, version);
    this.owner_key = prefixes.getDataOwnerKey(appname, version);
  }

  store_thing(id: string, data: StoredThing['data'], type: string, version: number): void {
    const key = this.thing_prefix + id;
    this.store.write(key, () => ({ type, version, data }));
    this.store_views_count(id, key);
  }
  write_now(): void {
    this.store.write_now();
  }
  store_plan(cache_key: string): void {
    const key = this.plan_prefix + cache_key;
    this.store.write(key, () => {
      const { plan, ranges = [] } = this.db.result_cache.get(cache_key) ?? {};
      const serialized_ranges = ranges
        .filter(is_available)
        .map((range) => serialize(range.without_edits ?? range));
      // What was stored before is better than nothing.
      return serialized_ranges.length ? { plan, serialized_ranges, cache_key } : undefined;
    });
    this.store_views_count(cache_key, key);
  }
  private store_views_count(data_key: string, storage_key: string): void {
    const key = this.count_prefix + data_key;
    if (!this.store.read(key)) this.store.write(key, () => ({ views_count: 0, storage_key }));
  }

  own_thing(view_id: string, id: string): void {
    this.update_view_association(view_id, id, this.thing_prefix);
  }
  own_plan(view_id: string, cache_key: string): void {
    this.update_view_association(view_id, cache_key, this.plan_prefix);
  }
  /** Touches the store once for each view and record, since fields are read all the time. */
  private update_view_association(view_id: string, data_key: string, prefix: string): void {
    let visit = this.visited_views.get(view_id);
    if (!visit) {
      if (!this.is_offline) this.disassociate_view_data(view_id);
      visit = { owned: new Set(this.owned_before(view_id)), read: new Set() };
      this.visited_views.set(view_id, visit);
    }
    const { owned, read } = visit;
    if (read.has(data_key)) return;
    read.add(data_key);
    if (owned.has(data_key)) return;
    owned.add(data_key);
    this.store_view(view_id, owned);
    const count_key = this.count_prefix + data_key;
    const views_count = (this.store.read<ViewCount>(count_key)?.views_count ?? 0) + 1;
    this.store.write(count_key, () => ({ views_count, storage_key: prefix + data_key }));
  }
  private store_view(view_id: string, owned: Set<string>): void {
    this.store.write(this.view_prefix + view_id, () =>
      [...owned].map((key) => this.count_prefix + key),
    );
  }
  private owned_before(view_id: string): string[] {
    const count_keys = this.store.read<string[]>(this.view_prefix + view_id) ?? [];
    return count_keys.map((key) => key.slice(this.count_prefix.length));
  }
  private disassociate_view_data(view_id: string): void {
    const key = this.view_prefix + view_id;
    for (const count_key of this.store.read<string[]>(key) ?? []) this.release(count_key);
    this.store.remove(key);
  }
  private release(count_key: string): void {
    const count = this.store.read<ViewCount>(count_key);
    if (!count) return;
    const views_count = Math.max(0, count.views_count - 1);
    this.store.write(count_key, () => ({ ...count, views_count }));
  }

  /**
   * For every hour. An app that runs for months has no start that removes what no view owns. Each day
   * a view that is in use gives up what it reads no more; one that nobody has opened keeps all.
   */
  forget_unread(): void {
    this.looks++;
    if (this.looks < DAY_H || this.is_offline) return;
    this.looks = 0;
    const is_held = (key: string) => this.db._locals.has(key) || this.db.result_cache.has(key);
    for (const [view_id, { owned, read }] of this.visited_views) {
      if (!read.size) continue;
      for (const key of owned) {
        if (read.has(key) || is_held(key)) continue;
        owned.delete(key);
        this.release(this.count_prefix + key);
      }
      read.clear();
      this.store_view(view_id, owned);
    }
    for (const key of this.store.keys()) {
      if (!key.startsWith(this.count_prefix) || is_held(key.slice(this.count_prefix.length)))
        continue;
      this.remove_if_unowned(key);
    }
  }
  private remove_if_unowned(count_key: string): void {
    const count = this.store.read<ViewCount>(count_key);
    if (count?.views_count) return;
    this.store.remove(count_key);
    if (count?.storage_key) this.store.remove(count.storage_key);
  }

  /** Fills the database with what an earlier run has left, unless it was another user's. */
  populate(uid: string): void {
    const owner = this.store.read<string>(this.owner_key);
    if (is_other_user(owner, uid)) {
      this.change_owner(uid);
      return;
    }
    if (owner !== uid) this.name_owner(uid);

    for (const key of this.store.keys()) {
      if (key.startsWith(this.thing_prefix)) {
        const id = key.slice(this.thing_prefix.length);
        this.restore(key, (db, thing) => restore_thing(db, id, thing));
      } else if (key.startsWith(this.plan_prefix)) this.restore(key, restore_plan);
      else if (key.startsWith(this.count_prefix)) {
        if (!this.store.read<ViewCount>(key)?.views_count) this.unowned.push(key);
      } else if (key.startsWith(this.range_prefix)) this.store.remove(key);
    }
  }
  /** The server answers: what is wanted again can be had again. */
  remove_unowned(): void {
    for (const key of this.unowned.splice(0)) this.remove_if_unowned(key);
  }
  /**
   * Gives what is kept to those who wait for the server: it may have been dropped since nobody read it.
   * What is only loaded anew would be asked for again: its views show the old rows, all others wait.
   */
  recall(for_all: boolean): void {
    const { result_cache, _locals } = this.db;
    for (const [cache_key, { ranges, dropped }] of result_cache) {
      const awaited = ranges.flatMap(({ loading_key }) => loading_key ?? []);
      const key = this.plan_prefix + cache_key;
      if (!awaited.length || ranges.some(is_available)) continue;
      if (dropped && !for_all) {
        show_dropped(this.db, cache_key);
        continue;
      }
      if (!this.store.read(key)) continue;
      this.restore(key, restore_plan);
      for (const one of awaited) one.turn();
    }
    for (const [id, local] of _locals) {
      if (local.raw !== undefined || !local._is_loading) continue;
      local.go_on_with_dropped();
      const key = this.thing_prefix + id;
      if (local.raw !== undefined || !this.store.read(key)) continue;
      this.restore(key, (db, thing) => restore_thing(db, id, thing));
    }
  }
  private restore(key: string, restore_record: (db: DB, record: AuthorValue) => void): void {
    try {
      restore_record(this.db, this.store.read(key));
    } catch {
      // Written by another build, or only in part.
      this.store.remove(key);
    }
  }

  name_owner(uid: string): void {
    this.store.write(this.owner_key, () => uid);
  }
  /** The data are another user's from now on: what was kept goes at once, and nothing else does. */
  change_owner(uid: string): void {
    this.visited_views.clear();
    this.unowned = [];
    this.store.forget();
    const { thing_prefix, plan_prefix, range_prefix, count_prefix, view_prefix } = this;
    const own = [thing_prefix, plan_prefix, range_prefix, count_prefix, view_prefix];
    for (const key of this.store.keys()) {
      if (own.some((prefix) => key.startsWith(prefix))) this.store.remove(key);
    }
    this.name_owner(uid);
    this.store.write_now();
  }
}

const is_available = ({ state }: ResultRange): boolean => state === range_states.AVAILABLE;

/** Long lists are kept short: scores stand in the order of the results. */
function serialize({ result_cache: _, sort_scores, ...range }: ResultRange): AuthorValue {
  const scores = sort_scores.size ? range.results.map((id) => sort_scores.get(id)) : [];
  return { ...range, before: [], after: [], scores };
}
/** Most lists are replaced by the server's before anybody needs the scores. */
function deserialize({ scores, ...range }: AuthorValue, entry: ResultCacheEntry): ResultRange {
  let sort_scores: ResultRange['sort_scores'] | undefined;
  return {
    ...range,
    result_cache: entry,
    get sort_scores() {
      sort_scores ??= new Map(
        scores.map((score: SortScore, at: number) => [range.results[at], score]),
      );
      return sort_scores;
    },
  };
}

function restore_thing(db: DB, id: string, { data, type, version }: StoredThing): void {
  if ((data !== null && !is_record(data)) || !type) throw new Error('not a thing');
  db._set_data(id, data, type, version, true);
}

/** The planner learns of it, too: it may have left the filters of a list to the phone before. */
function restore_plan(db: DB, { plan, serialized_ranges, cache_key }: StoredPlan): void {
  const entry: ResultCacheEntry = {
    plan,
    ranges: [],
    searched_count: 1,
    invalidated: false,
    from_storage: true,
    // Somebody may read it already.
    dependency: db.result_cache.get(cache_key)?.dependency,
  };
  entry.ranges = serialized_ranges.map((range) => deserialize(range, entry));
  db.result_cache.set(cache_key, entry);
  if (plan.t === 'CallGroupBy') note_groups(db, plan);
  if (plan.t !== 'CallSearch') return;
  const { type, constraints, sorts_list } = plan;
  for (const { from, to, at_end, results } of entry.ranges) {
    const loaded = from + results.length;
    if (at_end) db.query_planner().update(type, constraints, null, { length: loaded });
    db.query_planner().update(type, constraints, sorts_list, { from, loaded, loading_to: to });
  }
}
