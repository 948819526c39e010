import type { DB } from '@/db/db';
import { _is_geographic_object } from '@/db/db_utils';
import { is_dehydrated, rehydrate } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { extract_from_object, is_record } from '@/u/shared/k_object';
import { Dynamic } from './Dynamic';
import { ListWrapper } from './ListWrapper';
import { StaticNode } from './StaticNode';

/** What holds fields: a thing, or the user who is not signed in. */
export interface NodeParent {
  _id(): string;
  _type?(): string | undefined;
  _child(path: string[]): AuthorValue;
}

/** A field inside a thing. */
export abstract class NodeBase extends Dynamic {
  readonly parent: NodeParent | undefined;
  /** From the thing down to the field; a thing itself has none. */
  readonly _path: readonly string[] | undefined;
  readonly db: DB;

  constructor(parent: NodeParent | undefined, path: readonly string[] | undefined, db: DB) {
    super();
    this.parent = parent;
    this._path = path;
    this.db = db;
  }

  /** The stored value. */
  abstract raw(may_collect?: boolean): AuthorValue;

  path(): string {
    return this._path?.join('.') ?? '';
  }
  toString(): string {
    return `DBNode<${this.key()}>`;
  }
  key(): string {
    return `${this.parent_id()}.${this.path()}`;
  }
  child(name: string): AuthorValue {
    if (!this.parent) return new StaticNode(undefined, this.db);
    return this.parent._child([...(this._path ?? []), ...name.split('.')]);
  }
  parent_id(): string {
    return (this.parent as NodeParent)._id();
  }

  /** The value of the field. A record that is no address gives the node: its members are fields too. */
  get(ktype_id?: string): AuthorValue {
    const stored = this.raw();
    if (!is_record(stored)) {
      return is_dehydrated(stored)
        ? rehydrate(this.db, stored, ktype_id ?? this.field_type())
        : stored;
    }
    const type_id = ktype_id ?? this.field_type();
    if (!Array.isArray(stored)) return _is_geographic_object(stored, type_id) ? stored : this;
    const type = type_id ? ktypes.get(type_id).inner_including_ranges()?.id() : undefined;
    const query = { t: 'NodeList', type, id: this.parent_id(), field: this.path() };
    return new ListWrapper(this.db, query);
  }

  _extract(raw: AuthorValue): AuthorValue {
    return this._path ? extract_from_object(raw, this._path) : raw;
  }

  private field_type(): string | undefined {
    const owner = this.parent?._type?.();
    if (!owner) return undefined;
    const type = ktypes.get(owner).get_message(this.path()).ret_ktype_id();
    return type === kestro_null ? undefined : type;
  }
}
