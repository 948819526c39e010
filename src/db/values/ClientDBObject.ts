/*
 * Gives a thing the interface of a node, with the thing itself as the root: its parent id is its
 * own id, so inherited reads and writes go to its data. Fields are reached through `child`, which
 * makes nodes that point back here. Loading, deleting and polling are handed to `db` by id.
 * Importing the module also enters the class in `db_classes`.
 */
import { HYDRATE_STRING } from '@/constants/hydration';
import db_classes, { type DB } from '@/db/db';
import { email_getter } from '@/db/db_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import { running_test } from '@/u/shared/run_environment';
import { ClientDBNode } from './ClientDBNode';

/** A thing of the app's database, known by its id. It holds no data: many of them stand for one thing. */
export class ClientDBObject extends ClientDBNode {
  readonly id: string;

  constructor(id: string, db: DB) {
    super(undefined, undefined, db);
    this.id = id;
  }

  ignore_privacy(): this {
    return this;
  }
  delete(): void {
    this.db._delete_local(this.id);
  }
  is_equal_to(other: AuthorValue): boolean {
    // Compares db and id, as two instances can stand for one thing.
    return other instanceof ClientDBObject && other.db === this.db && other.id === this.id;
  }

  exists(): boolean {
    const data = this.raw_shallow();
    return data != null;
  }
  _id(): string {
    return this.id;
  }
  _type(): string | undefined {
    const known = this.db._get_type(this.id);
    if (known) return known;
    // Called for its effects, and the value is dropped: it starts the loading and registers the
    // dependency, after which the type may be known.
    this.raw_shallow();
    return this.db._get_type(this.id);
  }
  override parent_id(): string {
    return this.id;
  }
  override dehydrate(): string {
    return HYDRATE_STRING + this.id;
  }
  override get(): this {
    return this;
  }
  override key(): string {
    return this.id;
  }
  /** Drops what is loaded and loads it again. */
  flush(): void {
    this.db.flush(this.id);
  }
  override child(name: string): AuthorValue {
    // Dots part the steps of a path: `a.b` becomes `['a', 'b']`.
    return this._child(name.split('.'));
  }
  _child(path: string[]): ClientDBNode {
    return new this.db.DBNODE(this, path, this.db);
  }
  get_email(): string | null {
    return email_getter(this);
  }
  is_logged_in(): boolean {
    return this.child('user_signed_up').get() ?? false;
  }
  torlet_by_default(): boolean {
    return this.child('torlet_by_default_boolean').get() ?? false;
  }
  /** Loads the thing again some times, with pauses in milliseconds. */
  poll(interval: number, times: number): void {
    if (running_test()) {
      console.log('Polling turned on, but disabling it because this is a test');
    } else this.db._local(this.id).poll(interval, times);
  }
  stop_polling(): void {
    this.db._local(this.id).stop_polling();
  }
}

Object.assign(db_classes, { ClientDBObject });
