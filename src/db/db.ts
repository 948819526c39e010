import { ALL_MAX } from '@/constants/db';
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { session_storage } from '@/u/client_storage';
import { UnexpectedError } from '@/u/shared/errors';
import { inspect } from '@/u/shared/inspect';
import { _static_get, array_to_ids } from './db_utils';
import { register_db, rehydrate_tree } from './hydrate';
import type { PlanContext, PlanKind } from './plans/plan_kind';
import { QueryPlanner } from './query_planner';
import * as planning from './query_planning';
import { Dynamic } from './values/Dynamic';
import { ListWrapper } from './values/ListWrapper';
import { StaticList } from './values/StaticList';
import { StaticNode } from './values/StaticNode';
import { StaticObject } from './values/StaticObject';

/** One node of a query: plain data, so that its JSON text can serve as a key. */
export interface QueryNode {
  /** The kind of the node. */
  t: string;
  prev?: QueryNode;
  prevs?: QueryNode[];
  [member: string]: AuthorValue;
}

/** Gives further items at each call, at most `n`; null at the end. */
export type Pull = (n?: number) => AuthorValue[] | null;

/**
 * The app's data. So far it answers for literal lists only: there are no things yet, so asking for
 * one is an error.
 */
export class DB {
  /** Dehydrating a literal value and building it again gives the same object. */
  readonly __StaticNode_rehydrate_cache = new Map<string, StaticNode>();
  readonly __StaticObject_rehydrate_cache = new Map<string, StaticObject>();
  ignore_privacy_rules?: boolean;
  /** How many items of a list field are looked at in one go. */
  readonly GET_BATCH_SIZE: number = 200;
  private _query_planner?: QueryPlanner;

  get(id: string): AuthorValue {
    throw new UnexpectedError('The database holds no things yet', { id });
  }

  /** What is cached of a thing: its data are null once it is known to be gone. */
  _local(id: string): { ready_key: { is_turned(): boolean }; raw?: AuthorValue } {
    return this.get(id);
  }
  /** Whoever reads the thing now runs again when it changes. */
  _register_dependency(_id: string): void {}

  static_list(ktype_id: string, values?: AuthorValue[] | null): ListWrapper {
    check_list(ktype_id, values ?? []);
    return this.static_list_from_ids(ktype_id, array_to_ids(ktype_id, values ?? []));
  }
  static_list_from_ids(ktype_id: string, ids?: AuthorValue[] | null): ListWrapper {
    check_list(ktype_id, ids ?? []);
    return new ListWrapper(this, { t: 'Static', data: ids ?? [], ktype_id });
  }

  /** The stored items of a range of the query's results. */
  execute_with_dependency(query: QueryNode, from: number, n: number): AuthorValue[] {
    return this.execute_query(query, from, n);
  }
  array_to_objects(query: QueryNode, items: AuthorValue[], precache?: boolean): AuthorValue[] {
    const ktype_id = this.get_plan_ret_ktype(query);
    if (!ktypes.get(ktype_id).custom_type())
      return items.map((item) => _static_get(item, this, ktype_id));
    const things = items.map((id) => (id === null || id === undefined ? null : this.get(id)));
    if (precache) for (const thing of things) thing?.precache?.();
    return things;
  }
  array_to_ids(query: QueryNode, values: AuthorValue[]): AuthorValue[] {
    return array_to_ids(this.get_plan_ret_ktype(query), values);
  }

  // Planning

  query_planner(): QueryPlanner {
    this._query_planner ??= new QueryPlanner();
    return this._query_planner;
  }
  build_query_plan(query: QueryNode, _from?: number, n?: number): QueryNode {
    return planning.build_query_plan(this, query, n);
  }
  execute_query(query: QueryNode, from: number, n: number): AuthorValue[] {
    return this.execute_get_children(this.build_query_plan(query, from, n), from, n);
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

  /** Gives some further items of the plan at each call, null at the end. */
  iterate(plan: QueryNode, from = 0): Pull {
    const { fn } = this.plan_kind(plan);
    if (!fn) throw new UnexpectedError('The database can not run this query', { plan });
    const batch = fn.call(this, plan, from);
    return (n) => {
      const items = batch(n);
      return items.length ? items : null;
    };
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
}

function check_list(ktype_id: string, items: unknown): void {
  if (!ktype_id) throw new UnexpectedError('Value id is required', { ktype_id });
  if (Array.isArray(items)) return;
  throw new UnexpectedError('Bad array', {
    array_type: typeof items,
    array_str: inspect(items),
    ktype_id,
  });
}

/** Forgets the data of the visitor who was not signed in. */
export function wipe_no_user(): void {
  session_storage?.removeItem('NoUserObject');
}

/** Rebuilds the text form of a value whose form is no text by itself. */
const OuterStringified = {
  rehydrate: (db: DB, payload: string) => rehydrate_tree(db, JSON.parse(payload)),
};

const db_classes = {
  Dynamic,
  StaticNode,
  StaticObject,
  StaticList,
  ListWrapper,
  OuterStringified,
  DB,
};
register_db(db_classes);
export default db_classes;
