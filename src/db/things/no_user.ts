/*
 * Answers for the user while nobody is signed in, without loading anything from a server. The data
 * lie in the session store, or in a module variable when that store is absent or refuses them.
 * This state and the dependency belong to the module, so instances are interchangeable. A write
 * replaces the data as a whole and then tells the readers.
 */
import { NO_USER } from '@/constants/db';
import { HYDRATE_STRING } from '@/constants/hydration';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { session_storage } from '@/u/client_storage';
import { Dependency } from '@/u/shared/async/dependency';
import { FakeKey, type Key } from '@/u/shared/async/k_async';
import { is_edit_mode } from '@/u/shared/run_environment';
import { dehydrate_tree } from '../hydrate';

type Raw = Record<string, AuthorValue>;

const STORAGE_KEY = 'NoUserObject';
/** What the store of the visit would not take. */
let in_memory: Raw | null = null;
/** All stand for the same visitor. */
const dependency = Dependency();

/** The visitor who is not signed in: a user that no database holds. */
export class NoUser {
  readonly ready_key: Key = FakeKey();

  static rehydrate(): NoUser {
    return new NoUser();
  }

  key(): string {
    return NO_USER;
  }
  _id(): string {
    return NO_USER;
  }
  _type(): string {
    return 'user';
  }
  get(): this {
    return this;
  }
  ignore_privacy(): this {
    return this;
  }
  /**
   * Does nothing: edits arrive through set_data of the thing cache, which hands the whole data to
   * _write.
   */
  set(): void {}
  child(name: string): AuthorValue {
    return this._child([name]);
  }
  _child(path: string[]): AuthorValue {
    const db = or_throw().db_instance();
    return new db.DBNODE(this, path, db);
  }
  dehydrate(): string {
    return HYDRATE_STRING + NO_USER;
  }
  is_equal_to(other: AuthorValue): boolean {
    return typeof other?.dehydrate === 'function' && other.dehydrate() === this.dehydrate();
  }
  precache(): void {}
  flush(): void {}
  exists(): boolean {
    return false;
  }
  get_email(): null {
    return null;
  }
  is_logged_in(): boolean {
    return false;
  }

  raw(): Raw {
    if (in_memory) return in_memory;
    const stored = session_storage?.getItem(STORAGE_KEY);
    // Until the first write the defaults are worked out anew at each read, dates included.
    return stored ? JSON.parse(stored) : default_data();
  }
  raw_shallow(): Raw {
    return this.raw();
  }
  _write(data: Raw | null): void {
    try {
      if (!session_storage) throw new Error('no session store');
      session_storage.setItem(STORAGE_KEY, JSON.stringify(data));
      in_memory = null;
    } catch {
      // An older entry left here would come back once the memory is gone, for instance when the
      // page is loaded again.
      session_storage?.removeItem(STORAGE_KEY);
      in_memory = data;
    }
    dependency.invalidate();
  }
  register_dependency(): void {
    dependency.register();
  }
}

function default_data(): Raw {
  const fields = is_edit_mode()
    ? []
    : (or_throw().app().custom_type('user')?.get_default_fields() ?? []);
  // Only undefined means no default, so null is kept. A colour with default "red" beside a deleted
  // field gives [["colour", "red"]].
  const values = fields.flatMap(({ name, deleted, default_val }) =>
    deleted || default_val === undefined ? [] : [[name, default_val]],
  );
  const now = Date.now();
  const dates = { 'Created Date': now, 'Modified Date': now };
  return { ...dehydrate_tree(Object.fromEntries(values)), ...dates };
}

/** Forgets the data of the visitor who was not signed in. */
export function wipe_no_user(): void {
  in_memory = null;
  session_storage?.removeItem(STORAGE_KEY);
}
