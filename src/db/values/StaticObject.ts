/*
 * Lets literal data stand where a thing is expected: it has an id, can be compared, and answers
 * the calls for existence, email and login. It takes its data, type and JSON cache from
 * StaticNode, but get returns the object itself instead of the bare data. The id rests on to_json
 * when nothing else supplies one, so equal content of one type gives equal objects.
 */
import type { DB } from '@/db/db';
import { email_getter } from '@/db/db_utils';
import { _rehydrate_ktype_id_data } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import { extend, or_throw } from '@/lib';
import { incremental_digest } from '@/u/shared/digest';
import { get_or_make } from '@/u/shared/get_or_make';
import { StaticNode } from './StaticNode';

/** Literal data that behaves as a thing. */
export class StaticObject extends StaticNode {
  private readonly _exists: boolean | undefined;
  private readonly _kestro_id: string | undefined;
  private readonly allow_email: boolean;
  private __id?: string;

  constructor(
    data: AuthorValue,
    db?: DB | null,
    ktype_id?: string | null,
    exists?: boolean,
    kestro_id?: string,
    options?: { allow_email?: boolean },
  ) {
    super(data, db, ktype_id);
    this._exists = exists;
    this._kestro_id = kestro_id;
    this.allow_email = !!options?.allow_email;
  }

  static override from_json(db: DB, json: AuthorValue): StaticObject {
    return new StaticObject(json.data, db, json.ktype_id ?? json.value_id);
  }
  static override rehydrate(db: DB, payload: string): StaticObject {
    // A cache separate from that of StaticNode, since the same payload there stands for a plain
    // node.
    return get_or_make(db.__StaticObject_rehydrate_cache, payload, () => {
      const { data, ktype_id } = _rehydrate_ktype_id_data(db, payload);
      return new StaticObject(data, db, ktype_id);
    });
  }

  /** Data without an id of its own is known by its content. */
  _id(): string {
    // The id given to the constructor wins, then the one in the data, which may be a method or a
    // plain value. The digest comes last and is kept in `__id`.
    if (this._kestro_id) return this._kestro_id;
    const own = this.data?._id;
    if (own != null) return typeof own === 'function' ? this.data._id() : own;
    this.__id ??= incremental_digest(this.to_json());
    return this.__id;
  }
  override get(): this {
    return this;
  }
  ignore_privacy(): StaticObject {
    if (this.db?.ignore_privacy_rules) return this;
    // db_instance() is called inside the callback, not before extend, because the new object is to
    // get the database that goes with the flag.
    return extend(
      { ignore_privacy_rules: true },
      () => new StaticObject(this.data, or_throw().db_instance(), this.ktype_id),
    );
  }
  exists(): boolean {
    // Existence that was not stated counts as false, as it does after from_json.
    return this._exists ?? false;
  }
  delete(): void {}
  poll(): void {}
  is_equal_to(other: AuthorValue): boolean {
    // Only ids are compared, so the other side may be of another class; null or a plain value
    // gives false.
    return typeof other?._id === 'function' && other._id() === this._id();
  }
  get_email(): string | null | undefined {
    return this.allow_email ? email_getter(this) : undefined;
  }
  is_logged_in(): undefined {
    return undefined;
  }
  override compute_to_json(): AuthorValue {
    return this.as_json('StaticObject');
  }
  override dehydrate(): string {
    return this.as_text('StaticObject', this.db?.__StaticObject_rehydrate_cache);
  }
}
