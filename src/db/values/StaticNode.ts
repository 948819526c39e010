/*
 * Wraps a literal value with its type so that it can be read like a field of the database, while
 * writes are only logged. Reading a child makes a new node from the member's data and the type
 * that the parent's type declares for it. Dehydrating and rehydrating share a cache on the
 * database, keyed by payload, so a node can come back as the same instance. The JSON form is
 * computed once and kept, so `data` must not be changed in place afterwards.
 */
import type { DB } from '@/db/db';
import { _static_get } from '@/db/db_utils';
import {
  _dehydrate_ktype_id_data,
  _rehydrate_ktype_id_data,
  dehydrate_prefix,
  dehydrate_tree,
} from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import Lib from '@/lib';
import * as logger from '@/logger';
import { get_or_make } from '@/u/shared/get_or_make';
import { extract_from_object, is_record, own } from '@/u/shared/k_object';
import * as class_names from './class_names';
import { Dynamic } from './Dynamic';
import * as value_registry from './value_registry';

type Id = string | null | undefined;

/** Literal data of a data type: a value that lives in no database. */
export class StaticNode extends Dynamic {
  readonly data: AuthorValue;
  readonly db: DB;
  readonly ktype_id: Id;
  private _json_cache?: AuthorValue;

  constructor(data: AuthorValue, db?: DB | null, ktype_id?: Id) {
    super();
    this.data = data;
    // Without a Lib the database stays undefined, which is why dehydrate reads the cache with
    // `?.`.
    this.db = db ?? (Lib()?.db_instance() as DB);
    this.ktype_id = ktype_id;
  }

  static from_json(db: DB, json: AuthorValue): StaticNode {
    return new StaticNode(json.data, db, json.ktype_id ?? json.value_id);
  }
  /** The very same node that was dehydrated, when that happened on this database. */
  static rehydrate(db: DB, payload: string): StaticNode {
    return get_or_make(db.__StaticNode_rehydrate_cache, payload, () => {
      const { data, ktype_id } = _rehydrate_ktype_id_data(db, payload);
      return new StaticNode(data, db, ktype_id);
    });
  }

  get_data(): AuthorValue {
    return this.data;
  }
  set(): void {
    logger.debug('SETTING TO A STATIC NODE... IGNORING THIS');
  }
  push(): void {
    logger.debug('PUSHING TO A STATIC NODE.... IGNORING THIS');
  }
  push_list(): void {
    this.push();
  }
  /**
   * A list is given as its children. The registry finds it by class name, so ListWrapper need not
   * be imported here.
   */
  raw(): AuthorValue {
    const is_list = value_registry.is(this.data, class_names.LIST_WRAPPER);
    return is_list ? this.data.get_children() : this.data;
  }
  _type(): Id {
    return this.ktype_id;
  }
  child(name: string): StaticNode {
    return new StaticNode(member(this.data, name), this.db, this.member_type(name));
  }
  get(): AuthorValue {
    return _static_get(this.data, this.db, this.ktype_id);
  }
  to_json(): AuthorValue {
    this._json_cache ??= this.compute_to_json();
    return this._json_cache;
  }
  /**
   * Kept apart from to_json so that a subclass can put in its own class name and still use the
   * cached result.
   */
  compute_to_json(): AuthorValue {
    return this.as_json('StaticNode');
  }
  dehydrate(): string {
    return this.as_text('StaticNode', this.db?.__StaticNode_rehydrate_cache);
  }

  protected as_json(_class: string): AuthorValue {
    return { _class, data: dehydrate_tree(this.data), ktype_id: this.ktype_id };
  }
  protected as_text(class_name: string, cache?: Map<string, StaticNode>): string {
    const payload = _dehydrate_ktype_id_data(this.data, this.ktype_id);
    // The first node with a payload stays in the cache; a later equal one does not replace it. The
    // payload lacks the class name, so each class passes a cache of its own.
    if (cache && !cache.has(payload)) cache.set(payload, this);
    return dehydrate_prefix(class_name) + payload;
  }

  /**
   * Undefined means that this node has no type itself; null means that its type gave none for the
   * name, which is also reported to the owner. The fixed names come before the lookup in ktypes,
   * and whatever lies below 'sys.json' is 'sys.json' again.
   */
  private member_type(name: string): Id {
    if (!this.ktype_id) return undefined;
    if (name === 'authentication' && this.ktype_id === 'user') return 'sys.json';
    if (name.startsWith('authentication.') || this.ktype_id === 'sys.json') return 'sys.json';
    if (name === 'user_signed_up' && this.ktype_id === 'user') return 'boolean';
    if (name === 'StripeCustomerID' && this.ktype_id === 'user') return 'text';
    const message = ktypes.get(this.ktype_id).get_message(name);
    const id = message.is_not_found() ? 'null' : message.ret_ktype_id();
    if (id !== 'null') return id;
    logger.owner_error('Could not find StaticNode child value id', {
      display: `Cannot evaluate the child ${name} on type ${this.ktype_id} because it does not exist`,
      ours: this.ktype_id,
      name,
    });
    return null;
  }
}

/** "a.b" is a path when the data has a record "a", else a name as it stands. */
function member(data: AuthorValue, name: string): AuthorValue {
  // For "a.b", { a: { b: 1 } } is read by path and gives 1, while { 'a.b': 2 } has no record "a"
  // and gives 2.
  const path = name.split('.');
  return extract_from_object(data, is_record(own(data, path[0] as string)) ? path : [name]);
}
