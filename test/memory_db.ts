/** A database whose server answers at once, from things in memory. */
import { plugins, providers } from '../src/core/core_ktypes/registry.ts';
import { create_custom_ktype } from '../src/core/core_ktypes/utilities/custom_ktype.ts';
import { DB, type QueryNode } from '../src/db/db.ts';
import { Bucketer, group_rows, rows_after } from '../src/db/in_memory/grouping.ts';
import { numeric } from '../src/db/plans/Numeric.ts';
import { pass_filter, sort_in_memory } from '../src/db/query_utils.ts';
import { ClientDBNode } from '../src/db/values/ClientDBNode.ts';
import { ClientDBObject } from '../src/db/values/ClientDBObject.ts';
import { StaticObject } from '../src/db/values/StaticObject.ts';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import { create_fake_type } from '../src/lang/types/special_types.ts';
import { Dependency } from '../src/u/shared/async/dependency.ts';

type Callback = (error: unknown, reply?: AuthorValue) => void;

export class MemoryDB extends DB {
  override readonly DBNODE = ClientDBNode;
  override readonly DBOBJECT = ClientDBObject;
  /** What the server has. */
  readonly things = new Map<string, { type: string; data: AuthorValue; version: number }>();
  /** What the server was asked. */
  readonly asked: Array<[command: string, body: AuthorValue]> = [];
  /** Searches that an edit on the device may have changed. */
  readonly maybe_invalid: AuthorValue[] = [];
  /** Given to whoever asks from now on. */
  failure: unknown = null;
  /**
   * Null while answers go out at once; a list, even an empty one, while they wait.
   */
  private held: Array<() => void> | null = null;
  private version = 0;

  constructor() {
    super(undefined, 'test-app', 'test', false);
  }

  /** Writes things as another device does. Without data a thing is gone. */
  add(type: string, things: Record<string, AuthorValue>): void {
    // One number for the whole call: things added together share a version, and searches report
    // the latest one.
    const version = ++this.version;
    for (const [id, data] of Object.entries(things)) {
      // A thing without data stays in the map with its new version, so `record` reports it as not
      // found but still gives its type and version.
      this.things.set(id, { type, data: data && { _id: id, ...data }, version });
    }
  }
  /** From now on answers wait for `release`. */
  hold(): void {
    this.held = [];
  }
  release(): void {
    const held = this.held ?? [];
    // Cleared before the answers run, so that what their callbacks ask in turn is answered at once
    // and doesn't join the list being emptied.
    this.held = null;
    for (const answer of held) answer();
  }

  elasticsearch(command: string, body: AuthorValue, callback: Callback): void {
    this.asked.push([command, body]);
    // Worked out only when it is given: a held answer shows the things and the failure as they are
    // at `release`, while `asked` has the question from the start.
    const answer = () =>
      this.failure ? callback(this.failure) : callback(null, this.reply(command, body));
    if (this.held) this.held.push(answer);
    else answer();
  }
  private reply(command: string, body: AuthorValue): AuthorValue {
    // Comes first because a single thing is asked for by id, without the type and constraints that
    // `search` needs.
    if (command === 'get') return this.record(body.id);
    const found = this.search(body);
    const { from, n } = body;
    const search_version = this.version;
    if (command === 'aggregate') {
      const [{ n: name, field }] = body.aggregate.fns;
      const values = found.map((id) => this.things.get(id)?.data[field]);
      // Only the first function asked for is answered. Without a field it is a count of the things
      // found; with one, `numeric` works on that field's values.
      return { fns: [field ? numeric(name, values) : found.length], search_version };
    }
    if (command === 'group_by') {
      const bucketer = new Bucketer<string>(body.groupings, {
        read: (id, field) => this.things.get(id)?.data[field],
        error: (message) => new Error(message),
      });
      // Paging goes by the last group the asker has, not by an offset. With 5 groups left and n =
      // 2, two are given and at_end is false; with 2 left it is true.
      const rest = rows_after(group_rows(found, bucketer, body.aggregations), body.last);
      return { groups: rest.slice(0, n), at_end: rest.length <= n, search_version };
    }
    // Thrown at whoever runs the answer, not passed to the callback.
    if (command !== 'search') throw new Error(`The server in memory knows no ${command}`);
    const hits = found.slice(from, from + n).map((id) => this.record(id));
    // With 5 things found, from 2 and n 2 reach only 4, so more are to come; from 4 and n 2 reach
    // 6, which is the end.
    return { hits: { hits }, at_end: from + n >= found.length, search_version: this.version };
  }
  private record(_id: string): AuthorValue {
    // For an id never added everything but `_id` and `found` is undefined.
    const { type, data, version } = this.things.get(_id) ?? {};
    return { found: !!data, _id, _source: data, _type: type, _version: version };
  }
  private search({ type, constraints, sorts_list }: AuthorValue): string[] {
    // Each thing is wrapped as a `StaticObject`, which the filter and the sorting take; things of
    // another type or without data drop out here.
    const things = [...this.things].flatMap(([id, thing]) =>
      thing.type === type && thing.data ? new StaticObject(thing.data, this, type, true, id) : [],
    );
    const found = things.filter((thing) => pass_filter(thing, constraints, type));
    return sort_in_memory(found, sorts_list ?? [], type).map((thing) => thing._id());
  }

  execute_with_dependency(query: QueryNode, from?: number, n?: number): AuthorValue[] {
    return this.execute_query(query, from, n);
  }

  register_call_dependency(plan: QueryNode): void {
    const entry = this.init_result_cache(plan);
    // Made at the first registration and kept in the plan's cache entry, where
    // `invalidate_call_dependency` looks for it; for a key without an entry that does nothing.
    entry.dependency ??= Dependency();
    entry.dependency.register();
  }
  invalidate_call_dependency(cache_key: string): void {
    this.result_cache.get(cache_key)?.dependency?.invalidate();
  }
  schedule_discard_errors(): void {}
  notify_maybe_invalid(search: AuthorValue): void {
    this.maybe_invalid.push(search);
  }
  local_item_updated(): void {}
  thing_is_read(): void {}
  /**
   * Watching gives back a function to stop it, so callers can end a watch that never tells them
   * anything.
   */
  watch_topic = () => () => {};
}

/** Users, and the data types of things given: each field under its name with the id of its type. */
export function add_thing_types(types: Record<string, Record<string, string>>): void {
  plugins.add('user', create_custom_ktype('user', create_fake_type('user', {})));
  providers.add('custom', {
    // Types are looked up when asked for, so fields added to the record before that count. An
    // unknown name gives a type without fields.
    get: (name) => create_custom_ktype(`custom.${name}`, create_fake_type(name, types[name] ?? {})),
    list: () => Object.keys(types),
    display: () => 'thing',
  });
}
