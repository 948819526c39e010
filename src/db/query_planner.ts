import { MAX_SEARCH_CHUNK } from '@/constants/db';
import { ADVANCED_SEARCH_CONSTRAINT, RANDOM_SORTING, UNSORTED } from '@/constants/special_keys';
import { ensure_valid_location } from '@/geolocation/k_location';
import * as ktypes from '@/lang/ktypes';
import { create_sort_function } from '@/u/shared/compare';
import { get_or_make } from '@/u/shared/get_or_make';
import type { QueryNode } from './db';
import { dehydrate_tree } from './hydrate';
import type { SortSpec } from './in_memory/sorting';
import type { SearchConstraint } from './search_constraints';

/** A plan of the kind `CallSearch`. */
export interface SearchPlan extends QueryNode {
  t: 'CallSearch';
  type: string;
  constraints: SearchConstraint[];
  sorts_list: SortSpec[];
}

/** What is known of one list of constraints. */
export interface ConstraintsNode {
  type: string;
  constraints: SearchConstraint[];
  /** The lists that are longer by one constraint, by its JSON text. */
  children?: Map<string, ConstraintsNode>;
  /** By the JSON text of their sorts. */
  searches?: Map<string, SearchNode>;
  /** How many things pass the constraints. */
  length?: number;
  /** The aggregates that the server was asked for. */
  [flag: `CallAggregate_started_${string}`]: true | undefined;
}

/** What one search has asked for and got. Ends of ranges are positions after the last item. */
export interface SearchNode {
  type: string;
  constraints: SearchConstraint[];
  sorts_list: SortSpec[];
  /** The farthest end asked for. */
  loading_to?: number;
  /** Where the loaded items begin. */
  from?: number;
  /** The end of the range that came last. */
  loaded?: number;
  has_gaps?: boolean;
  /** How many more items than wanted each load asks for, since local changes take some out. */
  local_change_buffer?: number;
}

type ConstraintsStatistics = Omit<
  ConstraintsNode,
  'type' | 'constraints' | 'children' | 'searches'
>;
type SearchStatistics = Omit<SearchNode, 'type' | 'constraints' | 'sorts_list' | 'has_gaps'>;

export interface PickedSearch {
  search: SearchPlan;
  /** What the search does not apply, so that the phone has to. */
  leftover: SearchConstraint[];
}

/** Below this length a list is filtered and sorted on the phone. */
const SMALL_LIST = 100;

/** Remembers what the searches of a database have loaded, so that other lists are served from it. */
export class QueryPlanner {
  readonly root = new Map<string, ConstraintsNode>();

  /** Sorts the constraints in place, as all operations here do. */
  update<Sorts extends SortSpec[] | null | undefined>(
    type: string,
    constraints: SearchConstraint[],
    sorts_list: Sorts,
    statistics: Sorts extends SortSpec[] ? SearchStatistics : ConstraintsStatistics,
    only_if_greater = false,
  ): void {
    const above = this.make_node(type, sort_constraints(constraints));
    const node: ConstraintsNode | SearchNode = sorts_list ? make_search(above, sorts_list) : above;
    const { from, ...rest } = statistics as SearchStatistics;
    if (from !== undefined) note_range(node as SearchNode, from, rest.loaded ?? from);
    const record = node as unknown as Record<string, unknown>;
    for (const [name, value] of Object.entries(rest)) {
      const known = record[name] as number | undefined;
      if (!only_if_greater || known === undefined || (value as number) > known)
        record[name] = value;
    }
  }

  get_stats(type: string, constraints: SearchConstraint[]): ConstraintsNode | null;
  get_stats(
    type: string,
    constraints: SearchConstraint[],
    sorts_list: SortSpec[],
  ): SearchNode | null;
  get_stats(type: string, constraints: SearchConstraint[], sorts_list?: SortSpec[]) {
    let node = this.root.get(type);
    for (const constraint of sort_constraints(constraints)) {
      node = node?.children?.get(JSON.stringify(constraint));
    }
    if (!sorts_list) return node ?? null;
    return node?.searches?.get(JSON.stringify(sorts_list)) ?? null;
  }

  /** Nobody asks for what passes the constraints any more. What is known of longer lists of them stays. */
  forget(type: string, constraints: SearchConstraint[]): void {
    const path = [this.root.get(type)];
    const keys = sort_constraints(constraints).map((constraint) => JSON.stringify(constraint));
    for (const key of keys) path.push(path.at(-1)?.children?.get(key));
    for (let at = keys.length; at > 0 && !path[at]?.children?.size; at--) {
      path[at - 1]?.children?.delete(keys[at - 1] as string);
      if (path[at - 1]?.searches || path[at - 1]?.length !== undefined) return;
    }
  }

  node_to_search(node: ConstraintsNode | SearchNode, sorts_list: SortSpec[]): SearchPlan {
    const { type, constraints } = node;
    const own_sorts = 'sorts_list' in node ? (node as SearchNode).sorts_list : sorts_list;
    return { t: 'CallSearch', type, constraints, sorts_list: own_sorts };
  }

  /** The search that serves a reader of `n` things, or of all: a loaded one where that will do. */
  pick_search(
    type: string,
    constraints: SearchConstraint[],
    sorts_list: SortSpec[],
    n?: number,
  ): PickedSearch {
    sort_constraints(constraints);
    const root = this.root.get(type);
    const pick =
      root &&
      examine(root, 0, [], {
        constraints,
        keys: constraints.map((constraint) => JSON.stringify(constraint)),
        sort_key: JSON.stringify(sorts_list),
        strict: !can_sort_locally(type, sorts_list, constraints),
        n,
      });
    if (pick)
      return { search: this.node_to_search(pick.node, sorts_list), leftover: pick.leftover };
    return { search: { t: 'CallSearch', type, constraints, sorts_list }, leftover: [] };
  }

  /** All searches whose things include those that pass the constraints, where the phone can do the rest. */
  *wider_searches({ type, constraints, sorts_list }: SearchPlan): Generator<PickedSearch> {
    const root = this.root.get(type);
    if (!root) return;
    const is_strict = !can_sort_locally(type, sorts_list, constraints);
    const sort_key = JSON.stringify(sorts_list);
    for (const { node, leftover } of wider_nodes(root, sort_constraints(constraints))) {
      for (const [key, search] of node.searches ?? []) {
        if (is_strict && key !== sort_key) continue;
        yield { search: this.node_to_search(search, search.sorts_list), leftover };
      }
    }
  }

  private make_node(type: string, constraints: SearchConstraint[]): ConstraintsNode {
    let node = get_or_make(this.root, type, (): ConstraintsNode => ({ type, constraints: [] }));
    for (const [index, constraint] of constraints.entries()) {
      node.children ??= new Map();
      node = get_or_make(node.children, JSON.stringify(constraint), () => ({
        type,
        constraints: constraints.slice(0, index + 1),
      }));
    }
    return node;
  }
}

interface WiderNode {
  node: ConstraintsNode;
  leftover: SearchConstraint[];
}

/** Those with the most constraints come first. */
function* wider_nodes(
  node: ConstraintsNode,
  constraints: SearchConstraint[],
): Generator<WiderNode> {
  const [first, ...others] = constraints;
  if (!first) {
    yield { node, leftover: [] };
    return;
  }
  const child = node.children?.get(JSON.stringify(first));
  if (child) yield* wider_nodes(child, others);
  if (!can_execute_in_memory(first)) return;
  for (const found of wider_nodes(node, others)) {
    yield { node: found.node, leftover: [first, ...found.leftover] };
  }
}

function make_search(node: ConstraintsNode, sorts_list: SortSpec[]): SearchNode {
  const { type, constraints } = node;
  node.searches ??= new Map();
  return get_or_make(node.searches, JSON.stringify(sorts_list), () => ({
    type,
    constraints,
    sorts_list,
  }));
}

function note_range(node: SearchNode, from: number, loaded: number): void {
  node.has_gaps ||=
    node.loaded !== undefined && (from > node.loaded + 1 || (node.from ?? 0) > loaded + 1);
  node.from = Math.min(node.from ?? from, from);
}

interface Wanted {
  constraints: SearchConstraint[];
  keys: string[];
  sort_key: string;
  /** Only a search of the very same order may serve. */
  strict: boolean;
  n: number | undefined;
}
interface Pick {
  node: ConstraintsNode | SearchNode;
  leftover: SearchConstraint[];
  final?: true;
}

/** The node covers the constraints before `position`, less those skipped on the way to it. */
function examine(
  node: ConstraintsNode,
  position: number,
  skipped: SearchConstraint[],
  wanted: Wanted,
): Pick | undefined {
  // What the phone can test comes last, so one look at the next constraint tells of all others.
  const next = wanted.constraints[position];
  const testable = !next || can_execute_in_memory(next);
  const with_leftover = (found: Found) =>
    found && { ...found, leftover: [...skipped, ...wanted.constraints.slice(position)] };
  return (
    (testable && with_leftover(small_list(node, wanted))) ||
    narrower_list(node, position, skipped, wanted) ||
    (testable ? with_leftover(loaded_search(node, wanted)) : undefined)
  );
}

type Found = Omit<Pick, 'leftover'> | undefined;

function small_list(node: ConstraintsNode, { sort_key, strict }: Wanted): Found {
  const { length, searches } = node;
  if (length === undefined || length >= SMALL_LIST) return undefined;
  if (!searches?.size) return { node, final: true };
  const search = searches.get(sort_key) ?? (strict ? undefined : searches.values().next().value);
  return search && { node: search, final: true };
}

function narrower_list(
  { children }: ConstraintsNode,
  position: number,
  skipped: SearchConstraint[],
  wanted: Wanted,
): Pick | undefined {
  let best: Pick | undefined;
  if (!children) return undefined;
  const skipped_here = [...skipped];
  for (let index = position; index < wanted.constraints.length; index++) {
    const child = children.get(wanted.keys[index] as string);
    const pick = child && examine(child, index + 1, [...skipped_here], wanted);
    if (pick?.final) return pick;
    if (pick && (!best || pick.leftover.length < best.leftover.length)) best = pick;
    const constraint = wanted.constraints[index] as SearchConstraint;
    if (!can_execute_in_memory(constraint)) break;
    skipped_here.push(constraint);
  }
  return best;
}

function loaded_search({ length, searches }: ConstraintsNode, wanted: Wanted): Found {
  for (const [sort_key, search] of searches ?? []) {
    if (wanted.strict && sort_key !== wanted.sort_key) continue;
    if (serves(search, length, wanted.n)) return { node: search };
  }
  return undefined;
}

/** Whether the search holds enough for a reader of `n` items, or soon will. */
function serves(search: SearchNode, length: number | undefined, n: number | undefined): boolean {
  const { loaded = 0, loading_to = 0 } = search;
  const target = Math.min(loading_to, length ?? loading_to);
  if ((target - loaded) / MAX_SEARCH_CHUNK > 3) return false;
  if (length === undefined) {
    return (
      (n === undefined || n >= SMALL_LIST) && search.loaded !== undefined && loaded < SMALL_LIST
    );
  }
  const remaining = length - loaded;
  if (n !== undefined && remaining > 1.5 * n) return false;
  return remaining < 200 || (loading_to > length / 2 && remaining < 3 * MAX_SEARCH_CHUNK);
}

/** What the phone can test by itself. */
const IN_MEMORY_CONSTRAINT_TYPES: ReadonlySet<string | undefined> = new Set([
  'equals',
  'not equal',
  'is_empty',
  'is_not_empty',
  'in',
  'not in',
  'contains',
  'not contains',
  'empty',
  'not empty',
  'greater than',
  'gte',
  'less than',
  'lte',
  'not true',
]);

export function can_execute_in_memory(constraint: SearchConstraint): boolean {
  const { key, constraint_type, opts = [] } = constraint;
  if (key === ADVANCED_SEARCH_CONSTRAINT) return true;
  if (constraint_type === 'and' || constraint_type === 'or') {
    return opts.every(can_execute_in_memory);
  }
  return IN_MEMORY_CONSTRAINT_TYPES.has(constraint_type);
}

/** Constraints that join others stand where their text puts them: they have no key. */
const sort_text = ({ key, constraint_type, value, opts }: SearchConstraint) =>
  `${key ?? ''}${constraint_type}${JSON.stringify(dehydrate_tree((key ? value : opts) ?? null))}`;

/**
 * Sorts the list in place into the one order that stands for these constraints, on the server too;
 * what the phone can test comes last.
 */
export function sort_constraints(constraints: SearchConstraint[]): SearchConstraint[] {
  if (constraints.length < 2) return constraints;
  const ranks = new Map(
    constraints.map((one) => [one, `${Number(can_execute_in_memory(one))}${sort_text(one)}`]),
  );
  return constraints.sort(create_sort_function((one) => ranks.get(one)));
}

/** Searches whose order the phone was seen to work out otherwise than the server. */
const bad_in_memory_sorts = new Set<string>();
/** The JSON text of the search's `type`, `sorts_list` and `constraints`. */
export const add_bad_in_memory_sort = (search: string) => bad_in_memory_sorts.add(search);

export function can_sort_locally(
  type: string,
  sorts_list: SortSpec[] | null | undefined,
  constraints: SearchConstraint[],
): boolean {
  if (use_geographic_sorting(type, sorts_list)) return false;
  if (
    sorts_list?.some(({ sort_field }) => sort_field === RANDOM_SORTING || sort_field === UNSORTED)
  ) {
    return false;
  }
  if (!bad_in_memory_sorts.size) return true;
  return !bad_in_memory_sorts.has(JSON.stringify({ type, sorts_list, constraints }));
}

/** Whether the list is sorted by the distance from a place that can be read. */
export const use_geographic_sorting = (
  type: string,
  sorts_list: SortSpec[] | null | undefined,
): boolean =>
  (sorts_list ?? []).some(({ sort_field }) => {
    if (typeof sort_field !== 'object' || !sort_field) return false;
    const message = ktypes.get(type).get_message(sort_field.location_field);
    if (message.is_not_found() || message.ret_ktype_id() !== 'geographic_address') return false;
    return !!ensure_valid_location(sort_field.geo_reference, true);
  });
