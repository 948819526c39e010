import { get_server_time_offset, watch } from '@/client/notifier_client';
import { NO_USER, range_states } from '@/constants/db';
import { SECOND_MS } from '@/constants/time';
import type { AuthorValue } from '@/lang/contracts/values';
import { get_current_eval_node } from '@/lang/evaluation/eval_node_state';
import { or_throw } from '@/lib';
import { offlineSupportEnabled } from '@/mobile/offline_support';
import { session_storage } from '@/u/client_storage';
import { autorun_top, Watcher } from '@/u/shared/async/autorun';
import { Dependency, type DependencyClass } from '@/u/shared/async/dependency';
import { MakeKey } from '@/u/shared/async/k_async';
import { _uid, is_other_user } from './current_uid';
import { DB, type QueryNode, type TopicNews } from './db';
import { OfflineCache } from './on_device/offline_cache';
import type { WatchSearchCall } from './plans/plan_kind';
import { when_saved } from './plans/server_reply';
import { forget_dropped } from './results/result_cache';
import { SearchWatching } from './search_watching';
import { type ReplyCallback, ServerChannel } from './server_channel';
import { LOCAL_VERSION, type Version } from './things/local';
import { ClientDBNode } from './values/ClientDBNode';
import { ClientDBObject } from './values/ClientDBObject';

export { _uid, get_temp_db, reauth, recheck_uid } from './current_uid';

type Raw = Record<string, AuthorValue>;

globalThis.server_time_offset = 0;
/** Turned when the server has told its time. */
export const server_time_offset_key = MakeKey(null, 'server_time_offset');
setTimeout(() =>
  get_server_time_offset((offset) => {
    globalThis.server_time_offset = offset;
    server_time_offset_key.turn();
  }),
);

const ERROR_MS = 30 * SECOND_MS;
/** So long views wait for an answer before they show what the device has kept. */
const LATE_MS = 5 * SECOND_MS;
/** So long everybody does, also workflows and numbers for what is only loaded anew. */
const LOST_MS = 20 * SECOND_MS;

/** The app's data on its server: asked for, watched, and kept on the device. */
export abstract class ClientDBShared extends DB {
  override readonly DBNODE = ClientDBNode;
  override readonly DBOBJECT = ClientDBObject;
  protected readonly offline_cache = new OfflineCache(this);
  /** A temporary database is gone at the next start. */
  private readonly is_temporary: boolean;
  private readonly channel: ServerChannel;
  private readonly watching = new SearchWatching(this);
  /** Counts the changes of the user whose data these are. */
  private user_changes = 0;

  constructor(...given: ConstructorParameters<typeof DB>) {
    super(...given);
    const { appname, app_version } = this;
    const temp_db = this.cur_temp_db();
    this.is_temporary = !!temp_db;
    this.channel = new ServerChannel({ appname, app_version, temp_db });
  }

  protected abstract has_reader(dependency: DependencyClass): boolean;
  is_read(cache_key: string): boolean {
    const dependency = this.result_cache.get(cache_key)?.dependency;
    return !!dependency && this.has_reader(dependency);
  }

  /**
   * For every hour: an app on a wall runs for months, and sees new things every minute. It lets go of
   * those that nobody has read at two calls in a row. What is kept on the device is there when they are
   * wanted again without a connection.
   */
  forget_unread(): void {
    const { unread } = this;
    this.unread = new Set();
    for (const [id, local] of this._locals) {
      if (local.from_storage || !local.is_settled() || this.local_changes.has(id)) continue;
      if (this.has_reader(local.dependency)) continue;
      if (unread.has(id)) this.forget_thing(id);
      else this.unread.add(id);
    }
    if (this.keeps_data()) this.offline_cache.forget_unread();
  }
  private unread = new Set<string>();

  get_appname(): string {
    return this.appname;
  }
  get_app_version(): string {
    return this.app_version;
  }
  get_temp_db(): string | undefined {
    return this.cur_temp_db();
  }

  elasticsearch(command: string, data: object, cb: ReplyCallback): void {
    this.load_waits();
    const late = setTimeout(() => {
      this.is_silent = this.keeps_data();
      this.load_waits();
    }, LATE_MS);
    const lost = setTimeout(() => {
      if (this.keeps_data()) this.offline_cache.recall(true);
    }, LOST_MS);
    const asked = this.user_changes;
    this.channel.request(command, data, (error, reply) => {
      clearTimeout(late);
      clearTimeout(lost);
      this.is_silent = false;
      if (!error) this.offline_cache.remove_unowned();
      if (asked === this.user_changes) cb(error, reply);
      // The answer is meant for somebody else.
      else this.elasticsearch(command, data, cb);
    });
  }

  /** Loads wait for hours if there is no connection. Meanwhile whoever asks gets what the device has kept. */
  protected follow_connection(): void {
    const offline = autorun_top(() => Watcher(() => !or_throw().location.is_online()));
    offline.on_value((is_offline) => {
      this.is_offline = is_offline;
      this.offline_cache.is_offline = is_offline;
      if (is_offline) this.recall_soon();
    });
  }
  override load_waits(): void {
    if (this.is_offline || this.is_silent) this.recall_soon();
  }
  private is_offline = false;
  /** There is a signal, and nothing gets through. */
  private is_silent = false;
  private recall_soon(): void {
    this.recalling ??= setTimeout(() => {
      this.recalling = undefined;
      this.offline_cache.recall(this.is_offline);
    });
  }
  private recalling?: ReturnType<typeof setTimeout>;

  prefetch_queued_fetches(): void {
    this.channel.prefetch_queued_fetches();
  }
  get_prefetched_request_counts(): ServerChannel['prefetched'] {
    return this.channel.prefetched;
  }
  get_all_time_queued_fetches(): number {
    return this.channel.queued_fetches;
  }

  watch_topic(
    topic: string[],
    version: () => number,
    callback: (news: TopicNews) => void,
  ): () => void {
    return watch(topic, version, callback);
  }
  register_call_dependency(plan: QueryNode): void {
    if (!this.can_watch) return;
    const entry = this.init_result_cache(plan);
    entry.dependency ??= Dependency();
    entry.dependency.register();
    const search = this.plan_kind(plan).watch_search_call?.(plan);
    if (search) this.watching.ensure_watching(plan, search);
  }
  once_answerable(cache_key: string, callback: () => void): void {
    const plan = this.result_cache.get(cache_key)?.plan;
    if (plan && this.plan_kind(plan).is_summary) when_saved(this, plan.type, callback);
    else callback();
  }
  invalidate_call_dependency(cache_key: string): void {
    this.result_cache.get(cache_key)?.dependency?.invalidate();
  }
  notify_maybe_invalid(search: WatchSearchCall, local: boolean): void {
    this.watching.notify_maybe_invalid(search, local);
  }
  known_length({ type, constraints }: WatchSearchCall): number | undefined {
    return this.query_planner().get_stats(type, constraints)?.length;
  }
  schedule_discard_errors(plan: QueryNode): void {
    setTimeout(() => {
      const entry = this.init_result_cache(plan);
      const kept = entry.ranges.filter(({ state }) => state !== range_states.ERROR);
      if (kept.length === entry.ranges.length) return;
      entry.ranges = kept;
      // Who still looks at the list would see none until he loads the page anew.
      this.invalidate_call_dependency(this.get_cache_key(plan));
    }, ERROR_MS);
  }

  local_item_updated(
    id: string,
    data: Raw | null,
    type: string | undefined,
    version: Version,
  ): void {
    note_page_version(id, version);
    if (!this.keeps_data() || version === LOCAL_VERSION) return;
    if (type && !this._local(id).from_storage) {
      this.offline_cache.store_thing(id, data, type, version);
    }
  }
  protected keeps_data(): boolean {
    return !this.is_temporary && offlineSupportEnabled();
  }
  /** The view that reads now, where what views read is kept on the device. */
  protected shown_view(): string | undefined {
    if (!this.keeps_data()) return undefined;
    const node: AuthorValue = get_current_eval_node();
    if (!node) return undefined;
    if (node === this.last_node) return this.last_view;
    // An expression has the element as its owner; some read for the element itself.
    this.last_view = (node.owner ?? node).root?.()?.id() ?? undefined;
    this.last_node = this.last_view && node;
    return this.last_view;
  }
  /** Most nodes read several fields in a row. */
  private last_node: AuthorValue;
  private last_view: string | undefined;
  thing_is_read(id: string): void {
    const view_id = id === NO_USER ? undefined : this.shown_view();
    if (view_id) this.offline_cache.own_thing(view_id, id);
  }

  /**
   * Each user sees something else. Of what another one was sent, or has saved, nothing is shown again;
   * a visitor who signs in keeps his edits, and what he has seen for times without a connection.
   */
  change_user(uid: string, before: string): void {
    this.user_changes++;
    const is_other = is_other_user(before, uid);
    if (this.keeps_data()) {
      if (is_other) this.offline_cache.change_owner(uid);
      else this.offline_cache.name_owner(uid);
    }
    for (const cache_key of this.result_cache.keys()) {
      this.invalidate_plan(cache_key);
      forget_dropped(this, cache_key);
    }
    if (is_other) this.local_changes.clear();
    for (const [id, local] of this._locals) {
      if (is_other) this.forget_thing(id);
      else if (!this.local_changes.has(id)) local.flush();
    }
    this.watching.change_user();
  }

  /** The user sees more than before, or less. */
  see_anew(): void {
    const uid = _uid.dangerously_peek() ?? NO_USER;
    this.change_user(uid, uid);
  }

  /** Takes over a thing that a web page was sent with, unless this tab has seen a newer one. */
  initialize_data(id: string, raw: Raw, type: string, version: number): void {
    try {
      const known = session_storage?.getItem(PAGE_VERSION + id);
      if (!session_storage || known === LOCAL_VERSION || Number(known ?? 0) > version) return;
      session_storage.setItem(PAGE_VERSION + id, String(version));
      this._tracking_on_page_load[id] = true;
      this._set_data(id, raw, type, version);
    } catch (error) {
      console.log(`error in client_db.initialize_data: ${(error as Error).stack}`);
    }
  }
  readonly _tracking_on_page_load: Record<string, true> = Object.create(null);
}

/** Begins the key of the last version of a thing that a tab of a browser has seen. */
const PAGE_VERSION = 'db_latest_version_';

function note_page_version(id: string, version: Version): void {
  const key = PAGE_VERSION + id;
  if (session_storage?.getItem(key)) session_storage.setItem(key, String(version));
}
