import { NO_USER, range_states, SearchSituation } from '@/constants/db';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { type DependencyClass, has_needed_reader } from '@/u/shared/async/dependency_new';
import { MakeKey } from '@/u/shared/async/k_async';
import { ReactiveGlobalState } from '@/u/shared/async/reactive_state_new';
import { OfflineError } from '@/u/shared/errors';
import { ClientDBShared } from './client_db_shared';
import { _uid, recheck_uid } from './current_uid';
import { open_databases } from './databases';
import type { QueryNode } from './db';
import type { Recall } from './in_memory/item_expression';
import type { PlanLoadResult } from './plans/plan_kind';
import { ClientDBWatcher } from './readers/ClientDBWatcher';
import { ThingFields } from './readers/thing_fields';
import { type ThingId, ThingQuestions, ThingReader } from './readers/thing_questions';
import {
  bring_up_to_date,
  type ResultCacheEntry,
  type ResultRange,
  read_dropped,
} from './results/result_cache';
import type { ObjectUpdates } from './things/thing_cache';

export { reauth, recheck_uid, server_time_offset_key } from './client_db_shared';

const is_loading = ({ state }: ResultRange): boolean => state === range_states.LOADING;

/** The app's data on a phone. Each range of a list is worked out once for all its readers. */
export class ClientDB extends ClientDBShared {
  /** By the query's JSON text and the range. */
  readonly result_dependency_cache = new Map<string, ClientDBWatcher>();
  private readonly questions = new ThingQuestions(this);
  private readonly fields = new ThingFields(this);

  override ask_things<Answer>(
    name: string,
    ids: ThingId[],
    answer: (thing: AuthorValue, recall: Recall) => Answer,
  ): Answer[] {
    return this.questions.ask(name, ids, answer);
  }
  override _register_field(id: string, path: readonly string[]): void {
    const reader = ReactiveGlobalState.CurrentAutoRun;
    if (!reader) return;
    // What lists ask is compared by its answer.
    if (id === NO_USER || reader instanceof ThingReader) this._register_dependency(id);
    else this.fields.register(id, path);
  }

  execute_with_dependency(query: QueryNode, from?: number, n?: number): AuthorValue[] {
    const range_id = `${JSON.stringify(query)}_${from}_${n}`;
    let watcher = this.result_dependency_cache.get(range_id);
    if (!watcher) {
      // Who misses something already runs again, and may want something else by then.
      if (ReactiveGlobalState.CurrentNotReadyCatcher?.length) return [];
      watcher = new ClientDBWatcher(
        range_id,
        (range) => this.read_range(range, query, from, n),
        () => this.result_dependency_cache.delete(range_id),
      );
      this.result_dependency_cache.set(range_id, watcher);
    }
    const results = watcher.read();
    const view_id = this.shown_view();
    if (view_id) for (const plan of watcher.plans) this.offline_cache.own_plan(view_id, plan);
    return results;
  }

  private read_range(
    range: ClientDBWatcher,
    query: QueryNode,
    from?: number,
    n?: number,
  ): AuthorValue[] {
    const plan = this.build_query_plan(query, from, n);
    // Lists that are made of others wait for the new rows. So does what shows a single one: workflows act by it.
    const is_list = plan.t === 'CallSearch' && n !== 1;
    range.find_meanwhile = is_list ? () => read_dropped(this, plan, from, n) : undefined;
    return this.execute_plan(plan, from, n);
  }

  override register_call_dependency(plan: QueryNode): void {
    super.register_call_dependency(plan);
    const entry = this.init_result_cache(plan);
    if (entry.from_storage) {
      entry.from_storage = false;
      for (const range of [...entry.ranges]) bring_up_to_date(this, plan, range);
      this.refresh(entry);
    }
    if (!this.shown_view()) return;
    const cache_key = this.get_cache_key(plan);
    const reader = ReactiveGlobalState.CurrentAutoRun;
    if (reader instanceof ClientDBWatcher) reader.plans.add(cache_key);
    // What still loads is read again. Edits wait for the server's own results: long lists are much to write.
    if (entry.ranges.some(is_loading)) return;
    if (entry.stored_count === entry.searched_count) return;
    entry.stored_count = entry.searched_count;
    entry.is_edited = false;
    this.offline_cache.store_plan(cache_key);
  }

  /** The server has saved edits, and nobody searches for them again: what they changed is kept now. */
  override ensure_object_updates(updates?: ObjectUpdates | null): void {
    super.ensure_object_updates(updates);
    if (!this.keeps_data()) return;
    // Nothing else on the device knows of them any more.
    this.offline_cache.write_now();
    for (const [cache_key, entry] of this.result_cache) {
      if (!entry.is_edited || entry.ranges.some(is_loading)) continue;
      entry.is_edited = false;
      this.offline_cache.store_plan(cache_key);
    }
  }

  /** What an earlier run has left is shown until the server answers, however long that takes. */
  private refresh(entry: ResultCacheEntry): void {
    const { plan, ranges } = entry;
    const [first] = ranges;
    if (!first) return;
    const { from } = first;
    const n = (ranges.at(-1) ?? first).to - from;
    const request = { plan, from, n, situation: SearchSituation.Invalidation };
    const take = (error: unknown, result?: PlanLoadResult) => {
      if (error instanceof OfflineError) {
        or_throw().location.once_online(() => this.refresh(entry));
        return;
      }
      // Somebody else has asked meanwhile.
      if (!entry.ranges.includes(first)) return;
      this.invalidate_plan(this.get_cache_key(plan));
      if (error) return;
      const range = this.add_loading_range(plan, from, n, MakeKey(null, 'refreshed results'));
      this.handle_results(plan, range, null, result);
    };
    // What needs no server is answered at once, and whoever reads now can't be told of a change.
    queueMicrotask(() => this.plan_kind(plan).load?.call(this, request, take));
  }

  override forget_thing(id: string): void {
    this.fields.forget(id);
    super.forget_thing(id);
    this.questions.end(id);
  }
  protected has_reader(dependency: DependencyClass): boolean {
    return has_needed_reader(dependency);
  }

  populate_from_storage(): void {
    recheck_uid();
    if (!this.keeps_data()) return;
    this.offline_cache.populate(_uid.dangerously_peek() ?? NO_USER);
    this.follow_connection();
  }
}

export const { instance, new_instance, current_user } = open_databases(ClientDB);
