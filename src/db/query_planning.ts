/*
 * Turns a query tree into a plan tree in two stages. First the query is copied, validated,
 * simplified from the leaves up and brought into canonical form, and that result is kept per query
 * object. Then `get_plan_for_node` walks down through the planners, which hand wishes such as an
 * order or lookups to their input and shape their own plan from what comes back. A bare
 * `CallSearch` coming back can often be merged with the node into one server request; other plans
 * mostly leave the node to the phone. This second stage runs on each call, as its choices depend
 * on what is held at that moment.
 */
import { ALL_MAX } from '@/constants/db';
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import type { DB, QueryNode } from './db';
import { rehydrate_tree } from './hydrate';
import { plans } from './plans';
import { plan_aggregate } from './plans/CallAggregate';
import { refers_to_new } from './plans/CallSearch';
import type { PlanContext, PlanKind } from './plans/plan_kind';
import { remember_random_order } from './plans/Sort';
import {
  type ConstraintsNode,
  can_execute_in_memory,
  type PickedSearch,
  type SearchNode,
  type SearchPlan,
} from './query_planner';
import {
  aggregate_started_key,
  can_execute_in_db,
  local_constrain,
  type SortSpec,
} from './query_utils';
import { holds_all, holds_some } from './results/held_results';
import { version_without_any } from './results/new_groups';
import type { SearchConstraint } from './search_constraints';

/*
 * A query says what a list is, a plan how to get it: what the server does best is given to the
 * server, what is loaded is used again, and the phone does the rest. The members of a plan for the
 * server keep their order, since its JSON text is a key, on the device too.
 */

export function build_query_plan(db: DB, query: QueryNode, n?: number): QueryNode {
  // The key is the query object itself, so a query that is changed after its first plan still gets
  // the old simple form. Pass a new object instead.
  const own_query = get_or_make(simple_queries, query, () => {
    // Canonical form is written into the nodes in place, so this works on a copy and the caller's
    // query stays as it was.
    const copy: QueryNode = JSON.parse(JSON.stringify(query));
    validate_query(db, copy);
    const simple = simplify_query(db, copy, {});
    canonicalize_query(simple);
    return simple;
  });
  return get_plan_for_node(db, own_query, { n });
}

/** A list plans the same query after each change: what it says stays, what is loaded doesn't. */
const simple_queries = new WeakMap<QueryNode, QueryNode>();

/** The kind of a node of a valid query. */
export function plan_kind(query: QueryNode): PlanKind {
  const kind = plans.get(query.t);
  if (!kind) throw new UnexpectedError('Unrecognized query type', { query });
  return kind;
}

/**
 * A node is checked before its inputs, so the outermost error is the one thrown. A null `prev` is
 * passed over, but null for `prevs` is an error, since just undefined means that there are none.
 */
export function validate_query(db: DB, query: QueryNode): void {
  const kind = plans.get(query.t);
  if (!kind) throw new UnexpectedError('Unrecognized query', { query });
  kind.validate?.call(db, query);
  remember_random_order(query);
  const { prev, prevs } = query;
  if (prev) validate_query(db, prev);
  if (prevs === undefined) return;
  if (!Array.isArray(prevs)) throw new UnexpectedError('Prevs must be array', { query });
  for (const input of prevs) validate_query(db, input);
}

export function simplify_query(db: DB, query: QueryNode, context: PlanContext): QueryNode {
  // Inputs come first, so a rule sees inputs that are already simple. `sorted_above` tells an
  // input that its own order won't matter; a kind either adds it or hands on what it was told.
  // That is how the inner one of two sorts can go.
  let node = with_inputs(query, (input) => {
    const { adds_context, preserves_context } = plan_kind(query);
    const sorted_above =
      adds_context?.sorted_above || (preserves_context?.sorted_above && context.sorted_above);
    return simplify_query(db, input, sorted_above ? { sorted_above } : {});
  });
  while (true) {
    const kind = plan_kind(node);
    // A rule must return nothing when it has no change to make: a node returned unchanged would
    // keep this loop running forever.
    const simpler = kind.simplify?.call(db, node, context);
    if (simpler) {
      node = simpler;
    } else if (kind.sort_neutral && node.prev?.t === 'Sort') {
      // The two nodes change places: a Filter over a Sort becomes a Sort over the Filter. The
      // lowered node gets another turn at its rule here, because the loop goes on with the Sort
      // and doesn't come back to it.
      const sort: QueryNode = node.prev;
      const below = { ...node, prev: sort.prev };
      node = { ...sort, prev: kind.simplify?.call(db, below, context) ?? below };
    } else {
      return node;
    }
  }
}

export function canonicalize_query(query: QueryNode): void {
  plan_kind(query).canonicalize?.(query);
  for (const input of inputs_of(query)) canonicalize_query(input);
}

const inputs_of = ({ prev, prevs }: QueryNode) => [...(prev ? [prev] : []), ...(prevs ?? [])];

function with_inputs(node: QueryNode, change: (input: QueryNode) => QueryNode): QueryNode {
  const { prev, prevs } = node;
  // A leaf comes back as the same object, other nodes as a shallow copy.
  if (!prev && !prevs) return node;
  return {
    ...node,
    ...(prev && { prev: change(prev) }),
    ...(prevs && { prevs: prevs.map(change) }),
  };
}

/** What a node tells the planning of its input. */
export interface PlanOptions {
  /** How many items the reader wants. */
  n?: number;
  /** The order that a sort above wants. */
  sorts_list?: SortSpec[];
  /** Fields whose things the server shall send along. */
  lookup?: string[];
  /** Whether the reader's answer is held, if it comes of this search. */
  is_answered?: (search: SearchPlan) => boolean;
}

type Planner = (db: DB, node: QueryNode, options: PlanOptions) => QueryNode;

/** The plan of a query that was simplified and brought into canonical form. */
export function get_plan_for_node(db: DB, node: QueryNode, options: PlanOptions): QueryNode {
  const planner = planners.get(node.t);
  if (planner) return planner(db, node, options);
  // Kinds without a planner stay as they are, and their inputs get no options: a count or an order
  // wanted of the whole need not hold for one input.
  return with_inputs(node, (input) => get_plan_for_node(db, input, {}));
}

const is_search = (plan: QueryNode | undefined): plan is SearchPlan => plan?.t === 'CallSearch';
const input_of = (node: QueryNode) => node.prev as QueryNode;

const search_for = (
  type: string,
  constraints: SearchConstraint[] = [],
  sorts_list: SortSpec[] = [],
): SearchPlan => ({ t: 'CallSearch', type, constraints, sorts_list });

/**
 * Without a lookup there is no `extra` member at all, so the text of the plan stays that of the
 * plain search.
 */
const with_lookup = (search: SearchPlan, lookup: string[] | undefined): SearchPlan =>
  lookup ? { ...search, extra: { lookup } } : search;

const planners = new Map<string, Planner>([
  ['All', plan_all],
  ['Filter', plan_filter],
  ['Sort', plan_sort],
  ['Contains', plan_contains],
  ['Compare', plan_compare],
  ['GroupBy', plan_group_by],
  ['Length', plan_length],
  ['Numeric', plan_numeric],
  ['Transform', plan_transform],
  ['ExtraFields', plan_extra_fields],
  ['Columns', plan_columns],
]);

function plan_all(db: DB, { type }: QueryNode, { sorts_list = [], ...options }: PlanOptions) {
  // Lookups are added last, so held lists are looked for by the search without `extra`.
  const own = search_for(type, [], sorts_list);
  return with_lookup(held_search(db, own, options).search, options.lookup);
}

function plan_filter(db: DB, node: QueryNode, options: PlanOptions): QueryNode {
  const input = input_of(node);
  // An All becomes a search directly here; planning it would choose among held lists before the
  // constraints are known.
  const prev = input.t === 'All' ? search_for(input.type) : get_plan_for_node(db, input, {});
  if (!is_search(prev)) return { ...node, prev };
  // Stacked filters were merged when simplifying. A search that still brought constraints would
  // lose them below, where the new search is built from this node's own.
  if (prev.constraints.length) {
    throw new UnexpectedError('should not have constraints', { query: node, prev });
  }
  const for_server: SearchConstraint[] = [];
  const for_phone: SearchConstraint[] = [];
  for (const constraint of node.constraints as SearchConstraint[]) {
    // The server's form decides who tests the constraint, but the phone gets the one that was
    // written. Of `busy` and `novel`, `novel` goes to the server and `busy` stays here.
    const transformed = transform_constraint_for_db(prev.type, constraint);
    if (can_execute_in_db(prev.type, transformed)) for_server.push(transformed);
    else for_phone.push(constraint);
  }
  const { sorts_list = [], n, lookup } = options;
  const picked = db.query_planner().pick_search(prev.type, for_server, sorts_list, n);
  const own = search_for(prev.type, for_server, sorts_list);
  const { search, leftover } = held_search(db, own, options, picked);
  // A wider search than the one asked for leaves some constraints untested. The phone must test
  // them, or the list would hold too many things.
  for_phone.push(...leftover);
  if (for_phone.length) return { t: 'Filter', constraints: for_phone, prev: search };
  return with_lookup(search, lookup);
}

/** Who can have his results from what is here doesn't wait for the server's, which may never come. */
function held_search(
  db: DB,
  own: SearchPlan,
  { is_answered }: PlanOptions,
  picked: PickedSearch = { search: own, leftover: [] },
): PickedSearch {
  // The order of these steps is the order of preference: a picked search that differs from the own
  // one but is wholly here, then the own search if part of it or the reader's answer is held or a
  // check for new things applies, then a wider list that is wholly here, with its leftovers. If
  // none serves, the picked search is used although it isn't all here.
  if (!is_same(picked, own) && holds_all(db, picked.search)) return picked;
  const needs_no_server =
    holds_some(db, own) || is_answered?.(own) || refers_to_new(db, own) || is_all_new(db, own);
  if (needs_no_server) return { search: own, leftover: [] };
  for (const wider of db.query_planner().wider_searches(own)) {
    if (holds_all(db, wider.search)) return wider;
  }
  return picked;
}

const is_all_new = (db: DB, search: SearchPlan): boolean =>
  version_without_any(db, search) !== undefined;

/**
 * Constraints are not compared: with nothing left over, the picked search is taken to test the
 * same ones.
 */
const is_same = ({ search, leftover }: PickedSearch, { sorts_list }: SearchPlan): boolean =>
  !leftover.length && JSON.stringify(search.sorts_list) === JSON.stringify(sorts_list);

/** As the server's search knows the constraint. */
export function transform_constraint_for_db(
  type: string,
  constraint: SearchConstraint,
): SearchConstraint {
  const { key, constraint_type, opts } = constraint;
  if (type !== 'user') return constraint;
  // A search for texts keeps its own settings under the same name.
  if (Array.isArray(opts)) {
    // A part of an `and` or `or` needs the same renaming as a constraint that stands alone.
    return { ...constraint, opts: opts.map((one) => transform_constraint_for_db(type, one)) };
  }
  if (key === 'logged_in') return { ...constraint, key: 'user_signed_up' };
  // `can_execute_in_db` turns down a plain `equals` on a user's email but takes `email_equals`;
  // without this step the phone would have to do the test. Other operators on email pass
  // unchanged.
  if (key !== 'email' || constraint_type !== 'equals') return constraint;
  return { ...constraint, constraint_type: 'email_equals' };
}

function plan_sort(db: DB, node: QueryNode, options: PlanOptions): QueryNode {
  const { sorts_list } = node;
  // The order of this node replaces one wanted from above, while the other options pass through.
  const prev = get_plan_for_node(db, input_of(node), { ...options, sorts_list });
  // A Filter on the phone keeps the order of its input, so it is the search beneath that must be
  // sorted. If that is a list loaded by title and pages are wanted, the two texts differ and the
  // Sort stays.
  const search = prev.t === 'Filter' ? prev.prev : prev;
  const is_sorted =
    is_search(search) && JSON.stringify(search.sorts_list) === JSON.stringify(sorts_list);
  if (is_sorted) return prev;
  // As the server would: else rows of equal value change their places once its own answer is here.
  return is_search(search) ? { ...node, prev, then_by_id: true } : { ...node, prev };
}

const known_answer = (answer: boolean): QueryNode => ({
  t: 'Static',
  ktype_id: 'sys.bool',
  data: [answer],
});

function plan_contains(db: DB, node: QueryNode): QueryNode {
  const prev = get_plan_for_node(db, input_of(node), {});
  const item_type = db.get_plan_ret_ktype(prev);
  // Membership is worked out here just for lists of custom things; other lists keep their Contains
  // node.
  const of_things = (is_search(prev) || prev.t === 'Filter') && ktypes.get(item_type).custom_type();
  if (!of_things) return { ...node, prev };
  const item = rehydrate_tree(db, node.item);
  // A null item, or one that doesn't exist, is in no list.
  if (!item?.exists?.()) return known_answer(false);
  if (is_search(prev) && item._type() !== prev.type) return known_answer(false);
  const for_server: SearchConstraint[] = [];
  for (const constraint of prev.constraints as SearchConstraint[]) {
    // One failed test settles the answer without the server. For a search, what memory can't test
    // is set aside; the constraints of a Filter were left to the phone anyway, so they are tested
    // here.
    if (is_search(prev) && !can_execute_in_memory(constraint)) for_server.push(constraint);
    else if (!local_constrain(item, constraint, item_type)) return known_answer(false);
  }
  // Passing a Filter is not enough, as the search beneath it may have tests of its own, so the
  // Contains node stays. Nothing but a search gets past this line, which is why `prev.type` can be
  // used below.
  if (!for_server.length) return is_search(prev) ? known_answer(true) : { ...node, prev };

  // With the id added, the question is whether a list of at most one thing is empty. These nodes
  // are planned without being simplified, so they are built in simple form: one Filter over an
  // All.
  const constraints = [...for_server, { key: '_id', constraint_type: 'equals', value: item._id() }];
  const filter = { t: 'Filter', constraints, prev: { t: 'All', type: prev.type } };
  const found = { t: 'Compare', op: '>', n: 0, prev: { t: 'Length', prev: filter } };
  return get_plan_for_node(db, found, {});
}

/** A count that is compared with n need not go beyond n + 1. */
function plan_compare(db: DB, { prev, op, n }: QueryNode): QueryNode {
  const count = prev as QueryNode;
  const bounded = (bound: number, counted: QueryNode): QueryNode => ({
    t: 'Compare',
    prev: { t: 'Length', bound, prev: counted, options: count.options },
    op,
    n,
  });
  // The list is planned directly and not through `plan_length`, so that `> 0` reads one item
  // instead of asking the server for a count.
  if (count.t === 'Length' && n === 0) {
    return bounded(1, get_plan_for_node(db, input_of(count), {}));
  }
  const plan = get_plan_for_node(db, count, {});
  // With n = 3 the bound is 4: a fourth item is enough to know that there are more than 3. A count
  // made by the server is compared as it is.
  return plan.t === 'Length' ? bounded(n + 1, input_of(plan)) : { t: 'Compare', prev: plan, op, n };
}

function plan_group_by(db: DB, node: QueryNode): QueryNode {
  const { aggregations, groupings, metadata } = node;
  const rows_of = ({ type, constraints }: SearchPlan): QueryNode => ({
    t: 'CallGroupBy',
    aggregations,
    groupings,
    constraints,
    type,
    metadata,
  });
  // `rows_of` is used both to look for held rows and to make the plan, so the two can't ask for
  // different things.
  const search = get_plan_for_node(db, input_of(node), of_all(db, rows_of));
  if (!is_search(search)) return { ...node, prev: search };
  const list = whole_list(db, search, rows_of(search));
  return list ? { ...node, prev: list } : rows_of(search);
}

/** The list from which the phone makes groups, if all of it is here. */
function whole_list(db: DB, search: SearchPlan, rows: QueryNode): SearchPlan | undefined {
  if (refers_to_new(db, search)) return search;
  const planner = db.query_planner();
  // If the planner knows nothing of these constraints, there are no lists and no length, and the
  // groups are asked of the server.
  const { length, searches } = planner.get_stats(search.type, search.constraints) ?? {};
  const lists = [...(searches?.values() ?? [])];
  const plan_of = (found: SearchNode) => planner.node_to_search(found, found.sorts_list);
  const held = lists.map(plan_of).find((plan) => holds_all(db, plan));
  // Of a list that was loaded once, some may be gone: who has his rows doesn't wait for them.
  if (held || length === undefined || holds_some(db, rows)) return held;
  // With a length of 4, a list with 4 loaded will do even if it isn't wholly held. With a length
  // of 0 the first list will.
  const loaded = lists.find((found) => (found.loaded ?? 0) >= length);
  return loaded && plan_of(loaded);
}

function plan_length(db: DB, node: QueryNode): QueryNode {
  const count_of = (search: SearchPlan) => plan_aggregate(search, 'count', undefined, node.options);
  const prev = get_plan_for_node(db, input_of(node), of_all(db, count_of));
  if (!is_search(prev)) return { ...node, prev };
  const counted = list_for(db, prev, count_of(prev));
  return counted ? { t: 'Length', prev: counted } : count_of(prev);
}

/**
 * Options for a reader of the whole list. If the reader's answer for a search is held,
 * `held_search` keeps that very search; with another one the held answer would not be found.
 */
const of_all = (db: DB, plan_of: (search: SearchPlan) => QueryNode): PlanOptions => ({
  n: ALL_MAX,
  is_answered: (search) => holds_some(db, plan_of(search)),
});

function plan_numeric(db: DB, node: QueryNode): QueryNode {
  const { op, options } = node;
  const transform = input_of(node);
  const figure_of = (search: SearchPlan) => plan_aggregate(search, op, transform.message, options);
  // A field read straight from a search can become one aggregate: the sum of `pages` is asked for
  // as `agg_fn` sum and `field` pages. Otherwise the transform is planned as usual and the phone
  // works on its values.
  const search = reads_field(transform)
    ? get_plan_for_node(db, input_of(transform), of_all(db, figure_of))
    : undefined;
  if (!is_search(search)) {
    return { ...node, prev: get_plan_for_node(db, transform, { n: ALL_MAX }) };
  }
  const read = list_for(db, search, figure_of(search));
  return read ? { ...node, prev: { ...transform, prev: read } } : figure_of(search);
}

function reads_field({ t, ktype_id, value_id, message: name }: QueryNode): boolean {
  if (t !== 'Transform') return false;
  const message = ktypes.get(ktype_id ?? value_id).get_message(name);
  return !!message.is_lookup() && message.ret_ktype_id() !== kestro_null;
}

/** The list from which the phone works out what the aggregate asks for, unless the server shall. */
function list_for(db: DB, search: SearchPlan, aggregate: QueryNode): SearchPlan | undefined {
  if (refers_to_new(db, search)) return search;
  const { type, constraints } = search;
  const planner = db.query_planner();
  const stats = planner.get_stats(type, constraints);
  const searches = [...(stats?.searches?.values() ?? [])];
  const plan_of = (found: SearchNode) => planner.node_to_search(found, found.sorts_list);
  // The choices from here on, best first: a fitting list that is wholly held, the aggregate if its
  // answer is held, another wholly held list, a fitting list that isn't wholly held. Undefined
  // tells the caller to use the aggregate.
  const found = stats && find_loaded(searches, stats, aggregate);
  if (found && holds_all(db, plan_of(found))) return plan_of(found);
  // Who has his answer doesn't wait for a list, which may never come.
  if (holds_some(db, aggregate)) return undefined;
  const held = searches.map(plan_of).find((plan) => holds_all(db, plan));
  if (held) return held;
  if (found) return plan_of(found);
  return is_all_new(db, search) ? search : undefined;
}

/** A search that has all things, or will soon while nobody asked the server. */
function find_loaded(
  searches: SearchNode[],
  stats: ConstraintsNode,
  { agg_fn, field, options }: QueryNode,
): SearchNode | undefined {
  // A list that starts later or has gaps can't stand for the whole, however much of it is loaded.
  const whole = searches.filter(({ from, has_gaps }) => !from && !has_gaps);
  const { length } = stats;
  const has_all =
    length === undefined ? undefined : whole.find(({ loaded = 0 }) => loaded >= length);
  // Once the server was asked for this aggregate, a list still on its way no longer takes its
  // place; one that has everything still does.
  const asked_server = stats[aggregate_started_key(agg_fn, field, options)];
  return has_all ?? (asked_server ? undefined : whole.find(is_nearly_loaded));
}

function is_nearly_loaded({ loaded = 0, loading_to = 0 }: SearchNode): boolean {
  // With 4 loaded and 10 asked for, 6 are missing and the list is worth waiting for; 400 are too
  // many. With none missing, nothing more is on its way.
  const missing = loading_to - loaded;
  return missing >= 1 && missing < 400;
}

/** A chain of fields over a search asks for the things at its end, path by path. */
function plan_transform(db: DB, node: QueryNode, options: PlanOptions): QueryNode {
  // For the `sequel` of a `sequel`, the outer field passes down `['sequel']` and the inner one
  // puts its own name in front, so the search gets `['sequel', 'sequel']`. A field that gives no
  // things, such as `pages`, passes no path down.
  const gives_things = reads_field(node) && ktypes.get(db.get_plan_ret_ktype(node)).custom_type();
  const lookup = gives_things ? [node.message, ...(options.lookup ?? [])] : undefined;
  return { ...node, prev: get_plan_for_node(db, input_of(node), { lookup }) };
}

function plan_extra_fields(db: DB, node: QueryNode): QueryNode {
  const plan = get_plan_for_node(db, input_of(node), {});
  const { extra_field_names } = node;
  // The node itself leaves the plan. Its names go onto a bare search; another kind of plan comes
  // back without them.
  return is_search(plan) && extra_field_names?.length ? with_lookup(plan, extra_field_names) : plan;
}

function plan_columns(db: DB, node: QueryNode, options: PlanOptions): QueryNode {
  const with_columns = (search: SearchPlan): SearchPlan => {
    const fields: AuthorValue[] = ktypes.get(search.type).custom_type()?.fields() ?? [];
    const names = new Set(fields.map((field) => field.name()));
    const sorted_by = search.sorts_list.map(({ sort_field }) =>
      typeof sort_field === 'object' ? sort_field?.location_field : sort_field,
    );
    // Sort fields come first and names that are no fields of the type are dropped: `['pages',
    // 'gone']` in order of title gives `_id`, `_version`, `title`, `pages`. The Set removes
    // repeats.
    const wanted = [...sorted_by, ...node.columns].filter((name) => names.has(name));
    return { ...search, columns: [...new Set(['_id', '_version', ...wanted])] };
  };
  // Rows may be held for just these columns, which a look for the plain search need not show.
  const is_answered = (search: SearchPlan) =>
    holds_some(db, with_columns(search)) || !!options.is_answered?.(search);
  const plan = get_plan_for_node(db, input_of(node), { is_answered });
  // Columns go onto a bare search alone. A Filter on the phone may test other fields, so its
  // things come whole.
  return is_search(plan) ? with_columns(plan) : plan;
}
