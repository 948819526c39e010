import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { session_storage } from '@/u/client_storage';
import { UnexpectedError } from '@/u/shared/errors';
import { inspect } from '@/u/shared/inspect';
import { _static_get, array_to_ids } from './db_utils';
import { register_db, rehydrate_tree } from './hydrate';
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

/**
 * The app's data. So far it answers for literal lists only: there are no things yet, so asking for
 * one is an error.
 */
export class DB {
  /** Dehydrating a literal value and building it again gives the same object. */
  readonly __StaticNode_rehydrate_cache = new Map<string, StaticNode>();
  readonly __StaticObject_rehydrate_cache = new Map<string, StaticObject>();
  ignore_privacy_rules?: boolean;

  get(id: string): AuthorValue {
    throw new UnexpectedError('The database holds no things yet', { id });
  }

  static_list(ktype_id: string, values?: AuthorValue[] | null): ListWrapper {
    check_list(ktype_id, values ?? []);
    return this.static_list_from_ids(ktype_id, array_to_ids(ktype_id, values ?? []));
  }
  static_list_from_ids(ktype_id: string, ids?: AuthorValue[] | null): ListWrapper {
    check_list(ktype_id, ids ?? []);
    return new ListWrapper(this, { t: 'Static', data: ids ?? [], ktype_id });
  }

  /** The stored items of a range of the query's results. */
  execute_with_dependency(query: QueryNode, from: number, count: number): AuthorValue[] {
    const answer = answers.get(query.t);
    if (!answer) throw new UnexpectedError('The database can not run this query', { query });
    return answer(query, this).slice(from, from + count);
  }
  array_to_objects(query: QueryNode, items: AuthorValue[]): AuthorValue[] {
    const ktype_id = this.get_plan_ret_ktype(query);
    const of_things = !!ktypes.get(ktype_id).custom_type();
    return items.map((item) => (of_things ? this.get(item) : _static_get(item, this, ktype_id)));
  }
  get_plan_ret_ktype(query: QueryNode): string {
    return query.ktype_id;
  }
}

const answers = new Map<string, (query: QueryNode, db: DB) => AuthorValue[]>([
  ['Static', ({ data }) => data],
  ['Length', ({ prev }, db) => [read(prev, db).length]],
  [
    'Contains',
    ({ prev, item, ktype_id }, db) => {
      const sought = rehydrate_tree(db, item);
      const type = ktypes.get(ktype_id);
      const items = db.array_to_objects(prev as QueryNode, read(prev, db));
      return [items.some((one) => type.equals(one, sought))];
    },
  ],
]);

const read = (query: QueryNode | undefined, db: DB) =>
  db.execute_with_dependency(query as QueryNode, 0, Number.POSITIVE_INFINITY);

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
