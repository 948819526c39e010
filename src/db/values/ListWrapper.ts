import { ALL_MAX, LIST_WRAPPER_CLASS_NAME } from '@/constants/db';
import type { DB, QueryNode } from '@/db/db';
import { dehydrate_prefix, dehydrate_tree } from '@/db/hydrate';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { UnexpectedError } from '@/u/shared/errors';
import { Dynamic } from './Dynamic';

/** A list value: a database, and a query that says what the list is. Nothing is read before asked. */
export class ListWrapper extends Dynamic {
  readonly db: DB;
  readonly query: QueryNode;

  constructor(db: DB, query: QueryNode) {
    super();
    if (!db) throw new UnexpectedError('missing db');
    if (!query) throw new UnexpectedError('missing query');
    this.db = db;
    this.query = query;
  }

  static from_json(db: DB, json: AuthorValue): ListWrapper {
    return new ListWrapper(db, json.query);
  }
  static rehydrate(db: DB, payload: string): ListWrapper {
    return new ListWrapper(db, payload && JSON.parse(payload));
  }

  set(): void {}
  get(): this {
    return this;
  }
  get_children(from = 0, count = ALL_MAX): AuthorValue[] {
    if (count < 1) return [];
    const raw = this.db.execute_with_dependency(this.query, from, Math.min(count, ALL_MAX - from));
    return this.db.array_to_objects(this.query, raw);
  }
  all(): AuthorValue[] {
    return this.get_children(0, ALL_MAX);
  }
  length(options?: AuthorValue): number {
    return this.read_one({ t: 'Length', prev: this.query, options });
  }
  length_or_zero(): number {
    return this.length() ?? 0;
  }
  contains(item: AuthorValue, ktype: KtypeObject): boolean {
    return this.read_one({
      t: 'Contains',
      ktype_id: ktype.id(),
      item: dehydrate_tree(item),
      prev: this.query,
    });
  }
  get_item_ktype_id(): string {
    return this.db.get_plan_ret_ktype(this.query);
  }
  to_json(): AuthorValue {
    return { _class: LIST_WRAPPER_CLASS_NAME, query: this.query };
  }
  dehydrate(): string {
    return dehydrate_prefix(LIST_WRAPPER_CLASS_NAME) + JSON.stringify(this.query);
  }

  private read_one(query: QueryNode): AuthorValue {
    return this.db.execute_with_dependency(query, 0, 1)[0];
  }
}
