import { NO_USER } from '@/constants/db';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { ReactiveGlobalState } from '@/u/shared/async/reactive_state';
import { wait_for_updates } from '@/u/shared/async/waits';
import { get_or_make } from '@/u/shared/get_or_make';
import { smush } from '@/u/shared/k_object';
import { ClientDBShared, shown_view } from './client_db_shared';
import { ClientDBWatcher } from './client_db_watcher';
import { _uid, get_temp_db, recheck_uid, when_user_changes } from './current_uid';
import type { NoUser, QueryNode } from './db';
import type { ClientDBObject } from './values/ClientDBObject';

export { reauth, recheck_uid, server_time_offset_key } from './client_db_shared';

/** The app's data on a phone. Each range of a list is worked out once for all its readers. */
export class ClientDB extends ClientDBShared {
  /** By the query's JSON text and the range. */
  readonly result_dependency_cache = new Map<string, ClientDBWatcher>();

  execute_with_dependency(query: QueryNode, from?: number, n?: number): AuthorValue[] {
    const range_id = `${JSON.stringify(query)}_${from}_${n}`;
    let watcher = this.result_dependency_cache.get(range_id);
    if (!watcher) {
      // Who misses something already runs again, and may want something else by then.
      if (ReactiveGlobalState.CurrentNotReadyCatcher?.length) return [];
      watcher = new ClientDBWatcher(range_id, () => this.execute_query(query, from, n));
      this.result_dependency_cache.set(range_id, watcher);
    }
    const results = watcher.read();
    const view_id = shown_view();
    if (view_id) for (const plan of watcher.plans) this.offline_cache.own_plan(view_id, plan);
    return results;
  }

  override register_call_dependency(plan: QueryNode): void {
    super.register_call_dependency(plan);
    const cache_key = this.get_cache_key(plan);
    const entry = this.init_result_cache(plan);
    if (entry.from_storage) {
      entry.from_storage = false;
      const refresh = () => wait_for_updates(() => this.invalidate_plan(cache_key));
      or_throw().location.once_online(refresh);
    }
    if (!shown_view()) return;
    const reader = ReactiveGlobalState.CurrentAutoRun;
    if (reader instanceof ClientDBWatcher) reader.plans.add(cache_key);
    this.offline_cache.store_plan(cache_key);
  }

  /** Shows what an earlier run has left until the server answers. */
  populate_from_storage(): void {
    recheck_uid();
    this.offline_cache.populate(_uid.dangerously_peek() ?? NO_USER);
  }
}

const databases = new Map<string, ClientDB>();

/** The one database of an app, a version and a temporary database; the running app's by default. */
export function instance(
  appname = or_throw().appname(),
  app_version = or_throw().app_version(),
  temp_db = get_temp_db(),
): ClientDB {
  return get_or_make(databases, smush(appname, app_version, temp_db), () => {
    const db = new ClientDB(temp_db, appname, app_version, true);
    when_user_changes((uid) => db.change_user(uid));
    return db;
  });
}

/** One that nobody else uses. Nothing tells it of changes. */
export const new_instance = (
  appname = or_throw().appname(),
  app_version = or_throw().app_version(),
  temp_db = get_temp_db(),
): ClientDB => new ClientDB(temp_db, appname, app_version, false);

/** Reactive: whoever reads it runs again when another user is signed in. */
export function current_user(
  appname?: string,
  app_version?: string,
  temp_db?: string,
): ClientDBObject | NoUser {
  recheck_uid();
  return instance(appname, app_version, temp_db).get(_uid.get() ?? NO_USER);
}
