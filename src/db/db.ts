import { ALL_MAX } from '@/constants/db';
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null } from '@/lang/ktype_ids';
import { get_db_version } from '@/locations';
import { type Key, MakeKeyList, type PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { incremental_json_parse, incremental_map } from '@/u/shared/incremental';
import { on_demand } from '@/u/shared/on_demand';
import { get_temp_db } from './db_utils';
import * as finding from './finding';
import { register_db, rehydrate_tree } from './hydrate';
import { type Recall, read_anew } from './in_memory/item_expression';
import type { SortSpec } from './in_memory/sorting';
import * as items from './plans/items';
import { iterate, type Pull } from './plans/iterate';
import type { PlanContext, PlanKind, PlanLoadResult, WatchSearchCall } from './plans/plan_kind';
import { QueryPlanner } from './query_planner';
import * as planning from './query_planning';
import type { ResultCacheEntry, ResultRange } from './results/result_cache';
import * as results from './results/result_cache';
import type { SearchConstraint } from './search_constraints';
import { build_search_path, get_current_search_path_for_plan } from './search_path';
import type { ReplyCallback } from './server_channel';
import { Local, type Version } from './things/local';
import { NoUser } from './things/no_user';
import * as things from './things/thing_cache';
import type { ClientDBNode } from './values/ClientDBNode';
import type { ClientDBObject } from './values/ClientDBObject';
import { ConcatList } from './values/ConcatList';
import { Dynamic } from './values/Dynamic';
import { IntersectList } from './values/IntersectList';
import { ListWrapper } from './values/ListWrapper';
import { NodeBase } from './values/NodeBase';
import { NodeList } from './values/NodeList';
import { SortedList } from './values/SortedList';
import { StaticList } from './values/StaticList';
import { StaticNode } from './values/StaticNode';
import { StaticObject } from './values/StaticObject';
import { SAMPLE_PREFIX, SampleList, SampleNode, SampleObject } from './values/samples';
import { TransformList } from './values/TransformList';
import { UniqueList } from './values/UniqueList';

export { get_admin_user_id } from './finding';
export type { Pull } from './plans/iterate';
export { transform_constraint_for_db } from './query_planning';
export { NoUser, wipe_no_user } from './things/no_user';
export { global_data_items_loaded } from './things/thing_cache';

/** One node of a query: plain data, so that its JSON text can serve as a key. */
export interface QueryNode {
  /** The kind of the node. */
  t: string;
  prev?: QueryNode;
  prevs?: QueryNode[];
  [member: string]: AuthorValue;
}

type Raw = Record<string, AuthorValue>;

/** What the server says of a topic. */
export interface TopicNews {
  /** What is held can't be trusted any more. */
  stale?: boolean;
  version?: number;
  /** There may be older ones that were never told. */
  has_gap?: boolean;
}

/**
 * The app's data: queries become plans, plans are run a window at a time, and each thing that was
 * read is held once. How the server is reached, and how long results are kept, is up to subclasses.
 */
export abstract class DB {
  readonly temp_db: string | undefined;
  readonly appname: string;
  readonly app_version: string;
  /** Whether the server is asked to tell of changes. */
  readonly can_watch: boolean;
  ignore_privacy_rules?: boolean;
  /** How many items of a list field are looked at in one go. */
  readonly GET_BATCH_SIZE: number = 200;
  abstract readonly DBNODE: typeof ClientDBNode;
  abstract readonly DBOBJECT: typeof ClientDBObject;

  readonly _locals = new Map<string, Local>();
  /** Things with edits that the server has not saved. */
  readonly local_changes = new Set<string>();
  /** Of each change that the server has yet to answer: the ids of the things that it has changed. */
  readonly unanswered_changes = new Set<() => Iterable<string>>();
  /** Of all things that the server has sent. */
  newest_version = 0;
  /** Turned while no data are on their way of which the answer to a change has told. */
  readonly newer_data = MakeKeyList();
  /** By the cache key of the plan. */
  readonly result_cache = new Map<string, ResultCacheEntry>();
  readonly _search_path_cache = new Map<string, string>();
  private _query_planner?: QueryPlanner;
  /** Dehydrating a literal value and building it again gives the same object. */
  readonly __StaticNode_rehydrate_cache = new Map<string, StaticNode>();
  readonly __StaticObject_rehydrate_cache = new Map<string, StaticObject>();

  constructor(
    temp_db: string | undefined,
    appname: string,
    app_version: string,
    can_watch: boolean,
  ) {
    this.temp_db = temp_db;
    this.appname = appname;
    this.app_version = app_version;
    this.can_watch = can_watch;
  }

  /** What the server's news call the app and its data. */
  name_in_topics(): string {
    const names = [this.appname, get_db_version(this.app_version), this.cur_temp_db()];
    return names.filter(Boolean).join('_');
  }

  // What subclasses supply

  /** Asks the server; calls back once, with an error or the reply. */
  abstract elasticsearch(command: string, data: object, callback: ReplyCallback): void;
  /** Calls back with what the server says of the topic, until the function that it gives is called. */
  abstract watch_topic(
    topic: string[],
    version: () => number,
    callback: (news: TopicNews) => void,
  ): () => void;
  /** The stored items of a range of the query's results. Whoever reads them runs again when they change. */
  abstract execute_with_dependency(query: QueryNode, from?: number, n?: number): AuthorValue[];
  /** Whoever reads the plan now runs again when its results change, here or on the server. */
  abstract register_call_dependency(plan: QueryNode): void;
  abstract invalidate_call_dependency(cache_key: string): void;
  /** Forgets after a while that loads of the plan failed, so that they are tried again. */
  abstract schedule_discard_errors(plan: QueryNode): void;
  /** Searches again what may have changed, not too often. */
  abstract notify_maybe_invalid(search: WatchSearchCall, local: boolean): void;
  /** The thing has new data and is ready. */
  abstract local_item_updated(
    id: string,
    data: Raw | null,
    type: string | undefined,
    version: Version,
  ): void;
  /** A view reads the thing. */
  abstract thing_is_read(id: string): void;
  /** A load has begun that may take hours without a connection. */
  load_waits(): void {}
  /**
   * Answers the same question about each thing, from what it holds alone. Who gives the same name asks
   * the same; subclasses may know the answers.
   */
  ask_things<Answer>(
    _name: string,
    ids: (string | null)[],
    answer: (thing: AuthorValue, recall: Recall) => Answer,
  ): Answer[] {
    const things = ids.map((id) => (id ? this.get(id) : null));
    for (const thing of things) thing?.precache?.();
    return incremental_map(10, things, (thing) => answer(thing, read_anew));
  }
  /** Whoever asks for the thing again finds nothing, and has it loaded. */
  forget_thing(id: string): void {
    const local = this._locals.get(id);
    this._locals.delete(id);
    local?.end();
  }

  id(): string {
    return [this.appname, this.app_version, this.temp_db].filter(Boolean).join('_');
  }
  inspect(): string {
    return this.constructor.name;
  }
  cur_temp_db(): string | undefined {
    return get_temp_db(this.temp_db, this.appname);
  }
  get_admin_user_id(): string {
    const { appname, app_version } = this;
    return finding.get_admin_user_id({ appname, app_version, temp_db: this.cur_temp_db() });
  }

  // Values

  get(id: string): AuthorValue {
    if (!id || typeof id !== 'string') {
      const data = { id_type: typeof id, id_as_string: String(id) };
      throw new UnexpectedError('bad id: must be a string', data);
    }
    if (id === 'no_user') return new NoUser();
    if (id.startsWith(SAMPLE_PREFIX)) return new SampleObject(id.slice(SAMPLE_PREFIX.length));
    return this.get_object(id);
  }
  get_object(id: string): ClientDBObject {
    return new this.DBOBJECT(id, this);
  }
  /** The node of a thing's id, "." and the path of a field. */
  get_node(key: string): ClientDBNode {
    const [id = '', ...path] = key.split('.');
    return new this.DBNODE(this.get(id), path, this);
  }
  /** A new thing: here at once, on the server when a workflow makes it there. */
  create(type: string, initial_data?: Raw | null, id?: string): ClientDBObject {
    return things.create(this, type, initial_data, id);
  }
  get_new_object_data(type: string, id: string): Raw {
    return things.get_new_object_data(type, id);
  }

  find(
    type: string,
    constraints?: SearchConstraint[] | null,
    sorts_list?: SortSpec[] | null,
    search_path?: string,
  ): ListWrapper {
    return finding.find(this, type, constraints, sorts_list, search_path);
  }
  lookup_user(key: string, value: AuthorValue): AuthorValue {
    const constraints = [{ key, constraint_type: 'equals', value }];
    return this.find('user', constraints).get_children(0, 1)[0];
  }
  retrieve(type: string, keys: Raw): AuthorValue {
    return finding.retrieve(this, type, keys);
  }
  static_list(ktype_id: string, values?: AuthorValue[] | null): ListWrapper {
    return finding.static_list(this, ktype_id, values);
  }
  static_list_from_ids(ktype_id: string, ids?: AuthorValue[] | null): ListWrapper {
    return finding.static_list_from_ids(this, ktype_id, ids);
  }

  // Things

  _local(id: string): Local {
    return get_or_make(this._locals, id, () => new Local(this, id));
  }
  _has_local(id: string): boolean {
    return this._locals.get(id)?.raw !== undefined;
  }
  is_watching(id: string): boolean {
    return this._locals.get(id)?.is_watching() ?? false;
  }

  _ensure_loading(id: string): void {
    things.ensure_loading(this, id);
  }
  _get_ready_key(id: string): Key {
    return things.get_ready_key(this, id);
  }
  _get_newest_key(id: string): Key {
    return things.get_newest_key(this, id);
  }
  _register_dependency(id: string): void {
    things.register_dependency(this, id);
  }
  /** The reader may be told of changes in other fields, too. */
  _register_field(id: string, _path: readonly string[]): void {
    this._register_dependency(id);
  }
  _get_data(id: string): Raw | null {
    return things.get_data(this, id);
  }
  _get_type(id: string): string | undefined {
    return things.get_type(this, id);
  }

  _reload(id: string, clear_cache?: boolean): void {
    things.reload(this, id, clear_cache);
  }
  _handle_get_response(id: string, error: unknown, answer?: things.ThingAnswer): void {
    things.handle_get_response(this, id, error, answer);
  }
  _set_error(id: string, error: unknown): void {
    things.set_error(this, id, error);
  }

  _set_data(
    id: string,
    raw: Raw | null,
    type: string | null | undefined,
    version: Version,
    from_storage?: boolean,
  ): PromiseClass<void> {
    return things.set_data(this, id, raw, type, version, from_storage);
  }
  _when_ready(id: string, change: () => void): void {
    things.when_ready(this, id, change);
  }
  _set_local(id: string, path: readonly string[] | undefined, value: AuthorValue): void {
    things.set_local(this, id, path, value);
  }
  _create_local(id: string, type: string): void {
    this._set_data(id, {}, type, 'local');
  }
  _delete_local(id: string): void {
    this._set_data(id, null, null, 'local');
  }
  _wait_for_process_updates(id: string, version: Version, callback: () => void): void {
    things.wait_for_process_updates(this, id, version, callback);
  }

  publish_change(
    id: string,
    type: string | undefined,
    old_raw: Raw | null,
    new_raw: Raw | null,
    news?: things.News,
  ): void {
    things.publish_change(this, id, type, old_raw, new_raw, news);
  }
  ensure_object_updates(updates?: things.ObjectUpdates | null): void {
    things.ensure_object_updates(this, updates);
  }
  undo_edits(id: string): void {
    things.undo_edits(this, id);
  }
  flush(id: string): void {
    this._local(id).flush();
    this._reload(id);
  }

  // Planning

  query_planner(): QueryPlanner {
    this._query_planner ??= new QueryPlanner();
    return this._query_planner;
  }
  build_query_plan(query: QueryNode, _from?: number, n?: number): QueryNode {
    return planning.build_query_plan(this, query, n);
  }
  execute_query(query: QueryNode, from?: number, n?: number): AuthorValue[] {
    return this.execute_plan(this.build_query_plan(query, from, n), from, n);
  }
  execute_plan(plan: QueryNode, from?: number, n?: number): AuthorValue[] {
    if (from === undefined && n === undefined) return this.iterate(plan)() ?? [];
    return this.execute_get_children(plan, from ?? 0, n ?? ALL_MAX);
  }
  validate_query(query: QueryNode): void {
    planning.validate_query(this, query);
  }
  simplify_query(query: QueryNode, context: PlanContext = {}): QueryNode {
    return planning.simplify_query(this, query, context);
  }
  canonicalize_query(query: QueryNode): void {
    planning.canonicalize_query(query);
  }
  get_plan_for_node(node: QueryNode, options: planning.PlanOptions = {}): QueryNode {
    return planning.get_plan_for_node(this, node, options);
  }
  plan_kind(node: QueryNode): PlanKind {
    return planning.plan_kind(node);
  }
  /** The type of the items of a query or plan. */
  get_plan_ret_ktype(node: QueryNode): string {
    return this.plan_kind(node).get_ret_ktype.call(this, node) ?? kestro_null;
  }

  // Execution

  iterate(plan: QueryNode, from = 0): Pull {
    return iterate(this, plan, from);
  }
  all(plan: QueryNode): AuthorValue[] {
    return this.iterate(plan)(ALL_MAX) ?? [];
  }
  execute_get_children(plan: QueryNode, from: number, n: number): AuthorValue[] {
    const context = { plan, from, n };
    if (n <= 0) throw new UnexpectedError('must request at least 1 result', { context });
    if (from < 0) throw new UnexpectedError('cannot call negative from', { context });
    return this.iterate(plan, from)(n) ?? [];
  }
  execute_call_get_children(plan: QueryNode, from: number, n: number): AuthorValue[] {
    return results.read_window(this, plan, from, n);
  }
  /** Stored items as values. */
  array_to_objects(node: QueryNode, ids: AuthorValue[], precache?: boolean): AuthorValue[] {
    return items.array_to_objects(this, node, ids, precache);
  }
  array_to_ids(node: QueryNode, values: AuthorValue[]): AuthorValue[] {
    return items.array_to_ids(this, node, values);
  }

  get_cache_key(plan: QueryNode): string {
    return results.get_cache_key(plan);
  }
  init_result_cache(plan: QueryNode): ResultCacheEntry {
    return results.init_result_cache(this, plan);
  }
  get_ranges(plan: QueryNode, from: number, to: number): ReturnType<typeof results.get_ranges> {
    return results.get_ranges(this, plan, from, to);
  }
  add_loading_range(plan: QueryNode, from: number, n: number, loading_key: Key): ResultRange {
    return results.add_loading_range(this, plan, from, n, loading_key);
  }
  load_get_children(plan: QueryNode, from: number, n: number): Key {
    return results.load_range(this, plan, from, n);
  }
  handle_results(
    plan: QueryNode,
    range: ResultRange,
    error: unknown,
    result?: PlanLoadResult,
  ): void {
    results.handle_results(this, plan, range, error, result);
  }
  invalidate_plan(cache_key: string): void {
    results.invalidate_plan(this, cache_key);
  }
  forget_plan(cache_key: string): void {
    results.forget_plan(this, cache_key);
  }
  get_plan_version(cache_key: string): number | null {
    return results.get_plan_version(this, cache_key);
  }
  delete_range(plan: QueryNode, range: ResultRange): void {
    results.delete_range(this, plan, range);
  }
  get_search_situation(entry: ResultCacheEntry): string {
    return results.get_search_situation(entry);
  }
  build_search_path(plan: QueryNode, to: number | string): string {
    return build_search_path(this, plan, to);
  }
  get_current_search_path_for_plan(plan: QueryNode): AuthorValue {
    return get_current_search_path_for_plan(plan);
  }
}

/** Rebuilds the text form of a value whose form is no text by itself. */
const OuterStringified = {
  rehydrate: (db: DB, payload: string) => rehydrate_tree(db, incremental_json_parse(payload)),
};

const db_classes = on_demand<AuthorValue>({
  Dynamic: () => Dynamic,
  StaticNode: () => StaticNode,
  StaticObject: () => StaticObject,
  NodeBase: () => NodeBase,
  StaticList: () => StaticList,
  TransformList: () => TransformList,
  ConcatList: () => ConcatList,
  IntersectList: () => IntersectList,
  UniqueList: () => UniqueList,
  SortedList: () => SortedList,
  NodeList: () => NodeList,
  ListWrapper: () => ListWrapper,
  OuterStringified: () => OuterStringified,
  NoUser: () => NoUser,
  DB: () => DB,
  SampleObject: () => SampleObject,
  SampleNode: () => SampleNode,
  SampleList: () => SampleList,
});
register_db(db_classes);
export default db_classes;
