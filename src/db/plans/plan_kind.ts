import type { DB, QueryNode } from '@/db/db';
import type { SearchConstraint } from '@/db/search_constraints';
import type { AuthorValue } from '@/lang/contracts/values';

/**
 * Gives the next items, at most `count`, or the next natural chunk; an empty list at the end. An item
 * is a thing's id, or the dehydrated value where the items are no things.
 */
export type BatchFunction<Item = AuthorValue> = (count?: number) => Item[];

/** What a node knows of the nodes above it. */
export interface PlanContext {
  /** The order of the items is of no use: they are counted, or sorted later. */
  sorted_above?: true;
}

/** One range of a server plan to load. */
export interface PlanLoadRequest {
  plan: QueryNode;
  from: number;
  n: number;
  /** The last item of the loaded range that ends at `from`. */
  from_id?: string;
  /** Why the search runs: a value of `SearchSituation`. */
  situation: string;
}

/** As the kind's `initialize_range` reads it. */
export interface PlanLoadResult {
  at_end?: boolean;
  results?: AuthorValue[];
  raw_data?: Record<string, AuthorValue>;
  value?: AuthorValue;
  search_version?: number;
}

/** The search under which the server tells of changes. */
export interface WatchSearchCall {
  type: string;
  constraints: SearchConstraint[];
  is_group_by?: true;
}

/** False: the range is as it was. "dontknow": the search must run again. */
export type LocalChangeAnswer = boolean | 'dontknow';

/**
 * What a node of a query does. Every operation runs with the database as its receiver. A kind has
 * `fn`, which works its items out on the phone, or `load` and the operations on loaded ranges.
 */
export interface PlanKind {
  /** The type of the items. */
  get_ret_ktype(this: DB, plan: QueryNode): string | null;
  /** Begins at the item `from`. */
  fn?(this: DB, plan: QueryNode, from: number): BatchFunction;

  /** Calls back exactly once. */
  load?(
    this: DB,
    request: PlanLoadRequest,
    callback: (error: unknown, result?: PlanLoadResult) => void,
  ): void;
  initialize_range?(this: DB, plan: QueryNode, range: AuthorValue, result: PlanLoadResult): void;
  /** The data of a thing before and after its change; null where there was, or is, none. */
  local_change?(
    this: DB,
    plan: QueryNode,
    range: AuthorValue,
    id: string,
    ktype_id: string,
    old_data: AuthorValue,
    new_data: AuthorValue,
  ): LocalChangeAnswer;
  merge_ranges?(this: DB, plan: QueryNode, merge_into: AuthorValue, merge_from: AuthorValue): void;
  watch_search_call?(this: void, plan: QueryNode): WatchSearchCall | undefined;

  /** Throws when the node is malformed. */
  validate?(this: DB, plan: QueryNode): void;
  /** A simpler node that gives the same, if there is one. */
  simplify?(this: DB, plan: QueryNode, context: PlanContext): QueryNode | null;
  /** Brings the node's own members into their one form, in place. */
  canonicalize?(this: void, plan: QueryNode): void;

  /** The server has worked its results out of all things of a search, without sending these. */
  is_summary?: true;
  /** Gives one value, at position 0. */
  is_single?: true;
  preserves_length?: true;
  /** Gives the items of its input, in some order. */
  preserves_items?: true;
  /** A `Sort` right below may be lifted above it. */
  sort_neutral?: true;
  /** What it hands on to its inputs. */
  preserves_context?: PlanContext;
  /** What it tells its inputs. */
  adds_context?: PlanContext;
}

/** How a list is grouped by one field. */
export interface Grouping {
  message: string;
  /** "exact" when absent. */
  fn?: string | null;
  start?: number | null;
  end?: number | null;
  interval?: number | null;
  /** "browser" is the device's own time zone. */
  timezone_string?: string | null;
}
export interface Aggregation {
  fn: string;
  /** The field; absent for a count. */
  message?: string | null;
}

export function ret_ktype_of_prev(this: DB, { prev }: QueryNode): string | null {
  return this.get_plan_ret_ktype(prev as QueryNode);
}
