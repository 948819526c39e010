/*
 * Pairs a database with a query tree. Deriving methods wrap the present query as `prev` of a new
 * step and leave the old list as it was; reading methods add a last step where they need one and
 * run the result. Items and figures come through `read`, which works under the eval node of the
 * list's creation, and `withQuery` passes that node on to derived lists. Since lists share the
 * inner parts of their queries, a query must not be changed once a list has it.
 */
import { ALL_MAX, LIST_WRAPPER_CLASS_NAME } from '@/constants/db';
import { UNIQUE_ID } from '@/constants/special_keys';
import type { DB, QueryNode } from '@/db/db';
import { array_to_ids, resolve_sorts } from '@/db/db_utils';
import { dehydrate_prefix, dehydrate_tree } from '@/db/hydrate';
import type { SortSpec } from '@/db/in_memory/sorting';
import { key_of } from '@/db/plans/combined';
import type { Aggregation, Grouping } from '@/db/plans/plan_kind';
import { type AggregateOptions, plain_constraints } from '@/db/query_utils';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { get_current_eval_node, with_eval_node } from '@/lang/evaluation/eval_node_state';
import type { AppNode } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import { batch_size, type Cursor, next_cursor } from './batches';
import { LIST_WRAPPER } from './class_names';
import { Dynamic } from './Dynamic';
import { checked_aggregations, checked_groupings } from './groupings';
import * as value_registry from './value_registry';

type Options = AggregateOptions;

/** A list value: a database, and a query that says what the list is. Nothing is read before asked. */
export class ListWrapper extends Dynamic {
  readonly db: DB;
  readonly query: QueryNode;
  /** The place in the app's definition where the list came into being: its searches name it. */
  _creation_eval_node: AppNode | undefined;

  constructor(db: DB, query: QueryNode) {
    super();
    if (!db) throw new UnexpectedError('missing db');
    if (!query) throw new UnexpectedError('missing query');
    this.db = db;
    this.query = query;
    // Taken from what is being evaluated at this moment, so a list that is to keep another's node
    // has to be constructed inside `_with_eval_node`.
    this._creation_eval_node = get_current_eval_node() ?? undefined;
  }

  static from_json(db: DB, json: AuthorValue): ListWrapper {
    return new ListWrapper(db, json.query);
  }
  static rehydrate(db: DB, payload: string): ListWrapper {
    // A missing payload is not parsed, so it ends in the constructor's `missing query` and not in
    // a JSON syntax error.
    return new ListWrapper(db, payload && JSON.parse(payload));
  }

  set(): void {}
  get(): this {
    return this;
  }

  // Reading

  /** Without a range: the first items that come together. */
  get_children(from?: number, n?: number): AuthorValue[] {
    // Cuts the count so that `from + n` does not pass `ALL_MAX`: from 10 on, at most `ALL_MAX -
    // 10` items are asked for. An undefined count stays undefined, which leaves the number to the
    // database.
    const count = n === undefined ? n : Math.min(n, ALL_MAX - (from ?? 0));
    // Also met when `from` is at or past `ALL_MAX`. The database is not asked at all.
    if (count !== undefined && count < 1) return [];
    const raw = this.read(this.query, from, count);
    return this.db.array_to_objects(this.query, raw);
  }
  all(): AuthorValue[] {
    return this.get_children(0, ALL_MAX);
  }
  all_ids(): string[] {
    // Asks for the id column alone and skips `array_to_objects`, so the ids come back as they are
    // stored.
    return this.read({ t: 'Columns', columns: [UNIQUE_ID], prev: this.query }, 0, ALL_MAX);
  }
  get_plan(from: number, n: number): QueryNode {
    return this.db.build_query_plan(this.query, from, n);
  }
  length(options?: Options): number {
    return this.read_one(this.counted(this.query, options));
  }
  length_or_zero(): number {
    // Turns a missing answer into 0.
    return this.length() ?? 0;
  }
  get_item_ktype_id(): string {
    return this.db.get_plan_ret_ktype(this.query);
  }
  contains(item: AuthorValue, ktype: KtypeObject): boolean {
    return this.read_one(this.sought('Contains', item, ktype));
  }
  /** Whether the list has every item of the other one. */
  contains_all(items: ListWrapper, ktype: KtypeObject): boolean {
    const wanted = items.all();
    // Nothing wanted is always contained; the lines below also need a first item.
    if (!wanted.length) return true;
    const is_contained = (item: AuthorValue) => this.contains(item, ktype);
    // A search knows of a thing whether it would find it. Other lists are read, so once for all.
    const plan = this.db.build_query_plan(this.sought('Contains', wanted[0], ktype));
    // The plan is built only to see its kind and is not run. The first item can stand for all,
    // because their queries differ in the item alone.
    if (plan.t !== 'Contains') return wanted.every(is_contained);
    const held = new Set(this.read(this.query, 0, ALL_MAX).map(key_of));
    // Brings the wanted items into stored form, so that their keys can be compared with the raw
    // ones in `held`. The result has to keep the order of `wanted`, as it is looked up by index.
    const stored = array_to_ids(ktype.id(), wanted);
    // Only items not found in `held` cost a question of their own: with five wanted and four held,
    // `contains` runs once, and its answer decides.
    return wanted.every((item, index) => held.has(key_of(stored[index])) || is_contained(item));
  }
  position(item: AuthorValue, ktype: KtypeObject): number {
    return this.read_one(this.sought('Position', item, ktype));
  }

  length_greater_than(n: number, options?: Options): boolean {
    return this._length_compare('>', n, options);
  }
  length_greater_or_equal_than(n: number, options?: Options): boolean {
    return this._length_compare('>=', n, options);
  }
  length_less_than(n: number, options?: Options): boolean {
    return this._length_compare('<', n, options);
  }
  length_less_or_equal_than(n: number, options?: Options): boolean {
    return this._length_compare('<=', n, options);
  }
  length_equals(n: number, options?: Options): boolean {
    return this._length_compare('===', n, options);
  }
  length_not_equals(n: number, options?: Options): boolean {
    return this._length_compare('!==', n, options);
  }
  /**
   * Nests three steps, so the database does the comparing and answers with a boolean.
   * `length_greater_than(1)` becomes a `Compare` with `>` and 1, over a `Length`, over the id
   * column; ids are enough for counting.
   */
  _length_compare(op: string, n: number, options?: Options): boolean {
    const ids = { t: 'Columns', columns: [UNIQUE_ID], prev: this.query };
    return this.read_one({ t: 'Compare', op, n, prev: this.counted(ids, options) });
  }

  /**
   * Null for a list of dates, as there is no fallback to `_date_op` here or in `product`.
   */
  sum(options?: Options): number | null {
    return this._numeric_op('sum', options);
  }
  product(options?: Options): number | null {
    return this._numeric_op('product', options);
  }
  average(options?: Options): number | Date | null {
    // Both helpers check the item type before they read, so at most one of them asks the database.
    // On numbers without a result the second gives null as well. The same holds for `median`,
    // `min` and `max`.
    return this._numeric_op('average', options) ?? this._date_op('average', options);
  }
  median(options?: Options): number | Date | null {
    return this._numeric_op('median', options) ?? this._date_op('median', options);
  }
  min(options?: Options): number | Date | null {
    return this._numeric_op('min', options) ?? this._date_op('min', options);
  }
  max(options?: Options): number | Date | null {
    return this._numeric_op('max', options) ?? this._date_op('max', options);
  }
  _numeric_op(op: string, options?: Options): number | null {
    return this.get_item_ktype_id() === 'number' ? this.figure(op, options) : null;
  }
  _date_op(op: string, options?: Options): Date | null {
    const time = this.get_item_ktype_id() === 'date' ? this.figure(op, options) : null;
    // The null has to be caught first: `new Date(null)` would be the start of 1970, not a missing
    // date.
    return time == null ? null : new Date(time);
  }

  /** Calls back with one batch of items after the other. */
  all_iteratively(callback: (items: AuthorValue[]) => void): void {
    let cursor: Cursor | undefined;
    for (;;) {
      cursor = this._iterate(cursor);
      // Only an empty batch ends the loop, not a short one. So 45 numbers come as 20, 20 and 5,
      // and one more read finds nothing.
      if (!cursor.batch.length) return;
      callback(cursor.batch);
    }
  }
  _iterate(cursor?: Cursor): Cursor {
    // The size depends on the cursor of the batch before, and the same `n` goes into the next
    // cursor along with what was really read.
    const n = this._get_batch_size(cursor);
    const batch = this.get_children(cursor?.index ?? 0, n);
    return this._create_next_cursor(cursor, batch, n);
  }
  _get_batch_size(cursor?: Cursor): number {
    return batch_size(cursor);
  }
  _create_next_cursor(cursor: Cursor | undefined, batch: AuthorValue[], n: number): Cursor {
    return next_cursor(cursor, batch, n);
  }

  // Deriving

  /** Without a value to compare with, a constraint does not apply, unless it is told to. */
  filter(entries: AuthorValue, null_not_dropped?: boolean): ListWrapper {
    const resolved = or_throw().rv().resolve_constraints(entries, null_not_dropped);
    const constraints = plain_constraints(this.get_item_ktype_id(), resolved);
    // Entries may have been dropped on the way, so this can be met even when `entries` was not
    // empty.
    if (!constraints.length) return this;
    // All constraints must hold together, so one that nothing can meet empties the result whatever
    // the others say. The empty list keeps the item type.
    if (constraints.some(({ constraint_type }) => constraint_type === 'return_empty_set')) {
      return or_throw().db_instance().static_list(this.get_item_ktype_id(), []);
    }
    return this.withQuery({ t: 'Filter', constraints, prev: this.query });
  }
  with_extra_fields(extra_field_names?: string[] | null): ListWrapper {
    if (!extra_field_names?.length) return this;
    return this.withQuery({ t: 'ExtraFields', extra_field_names, prev: this.query });
  }
  sort(sorts?: SortSpec[] | null): ListWrapper {
    // May leave sorts out, such as one by distance with no reference point; if none remains, the
    // list itself is returned.
    const sorts_list = resolve_sorts(sorts, false);
    return sorts_list.length ? this.withQuery({ t: 'Sort', sorts_list, prev: this.query }) : this;
  }
  sort_on_id(): ListWrapper {
    return this.sort([{ sort_field: UNIQUE_ID }]);
  }
  /**
   * Steps work from the inside out: after `sort` this keeps the first of the sorted items, while a
   * `sort` after it orders only the items that were kept.
   */
  capped(max: number): ListWrapper {
    return this.withQuery({ t: 'Cap', max, prev: this.query });
  }
  offset(offset: number): ListWrapper {
    return this.withQuery({ t: 'Offset', offset, prev: this.query });
  }
  flatten(): ListWrapper {
    return this.withQuery({ t: 'Flatten', prev: this.query });
  }
  list_cast(ktype_id: string): ListWrapper {
    if (ktype_id === this.get_item_ktype_id()) return this;
    return this.withQuery({ t: 'Cast', ktype_id, prev: this.query });
  }
  group_by(by: { groupings: Grouping[]; aggregations: Aggregation[] }): ListWrapper {
    const ktype_id = this.get_item_ktype_id();
    // Bad groupings and aggregations throw here, before any read. The metadata names the node
    // evaluated now, which can differ from the one where this list was created.
    return this.withQuery({
      t: 'GroupBy',
      groupings: checked_groupings(by.groupings, ktype_id),
      aggregations: checked_aggregations(by.aggregations, ktype_id),
      prev: this.query,
      metadata: { serialized_eval_node: get_current_eval_node()?.serialize() },
    });
  }
  /** A literal list of the present items. */
  make_static(): ListWrapper {
    return this.db.static_list(this.get_item_ktype_id(), this.all());
  }
  withQuery(query: QueryNode): ListWrapper {
    // Constructed inside the callback so that the constructor picks up this list's node. The
    // result is a plain `ListWrapper` even for `ConcatList` and `IntersectList`, whose
    // constructors take lists and not a query.
    return this._with_eval_node(() => new ListWrapper(this.db, query));
  }

  is_equal_to(other: AuthorValue): boolean {
    // Compares what the lists ask for, not their items, so nothing is read. The text of the
    // queries counts, including the order of keys: two queries that would find the same things can
    // still be unequal.
    return (
      value_registry.is(other, LIST_WRAPPER) &&
      other.db === this.db &&
      other._creation_eval_node === this._creation_eval_node &&
      JSON.stringify(other.query) === JSON.stringify(this.query)
    );
  }
  to_json(): AuthorValue {
    return { _class: LIST_WRAPPER_CLASS_NAME, query: this.query };
  }
  dehydrate(): string {
    return dehydrate_prefix(LIST_WRAPPER_CLASS_NAME) + JSON.stringify(this.query);
  }
  /** Only the server keeps writes back. */
  flush(): void {
    const { db } = this as AuthorValue;
    db.flush_writes();
    db.reset_while_keeping_the_cursor();
  }

  _with_eval_node<T>(fn: () => T): T {
    // Without a node of its own, the list runs `fn` under whichever node is current.
    return this._creation_eval_node ? with_eval_node(this._creation_eval_node, fn) : fn();
  }

  private read(query: QueryNode, from?: number, n?: number): AuthorValue[] {
    return this._with_eval_node(() => this.db.execute_with_dependency(query, from, n));
  }
  private read_one(query: QueryNode): AuthorValue {
    // Undefined when the result is empty.
    return this.read(query, 0, 1)[0];
  }
  private counted(prev: QueryNode, options?: Options): QueryNode {
    return { t: 'Length', prev, options };
  }
  private sought(t: string, item: AuthorValue, ktype: KtypeObject): QueryNode {
    return { t, ktype_id: ktype.id(), item: dehydrate_tree(item), prev: this.query };
  }
  /**
   * For dates the figure is in milliseconds, which `_date_op` turns back into a `Date`.
   */
  private figure(op: string, options?: Options): number | null {
    return this.read_one({ t: 'Numeric', prev: this.query, op, options });
  }
}
