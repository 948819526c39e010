import type { DB } from '@/db/db';
import {
  dehydrate_prefix,
  dehydrate_tree_to_db_primitive,
  dehydrated_array_index_of,
} from '@/db/hydrate';
import { is_equal } from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/contracts/values';
import { error as log_error } from '@/logger';
import { ensure_ready } from '@/u/shared/async/k_async';
import { OwnerError } from '@/u/shared/errors';
import {
  is_address,
  list_limit,
  merge_into_single_list,
  push_list_input_is_valid,
} from './list_merge';
import { NodeBase } from './NodeBase';

/** A field of a thing in the app's database: read from what is loaded, written there first. */
export class ClientDBNode extends NodeBase {
  static rehydrate(db: DB, key: string): ClientDBNode {
    return db.get_node(key);
  }

  /** Takes no part in the decision whether the thing is new: the options are for the server. */
  set(value: AuthorValue, _options?: { is_insert?: boolean }): void {
    const id = this.parent_id();
    this.db._set_local(id, this._path, dehydrate_tree_to_db_primitive(value));
  }
  push(value: AuthorValue): void {
    if (value != null) this.push_list([value]);
  }
  push_list(values: AuthorValue[]): void {
    const added = dehydrate_tree_to_db_primitive(values);
    this.when_ready(() => {
      const present = this.stored() ?? [];
      if (!push_list_input_is_valid(this, present, added)) return;
      const { list, is_full } = merge_into_single_list(present, added);
      this.set(list);
      if (is_full) throw new OwnerError(`List at maximum length (${list_limit()})`);
    });
  }
  remove(value: AuthorValue): void {
    const removed = dehydrate_tree_to_db_primitive(value);
    this.when_ready(() => {
      const present = this.stored() ?? [];
      if (!Array.isArray(present)) {
        log_error('path is not array', { cur_value: present });
        return;
      }
      const rest = without(present, removed);
      if (rest) this.set(rest);
    });
  }

  raw(may_collect = true): AuthorValue {
    const { db } = this;
    const id = this.parent_id();
    db.thing_is_read(id);
    db._ensure_loading(id);
    ensure_ready(db._get_ready_key(id), may_collect);
    if (this._path) db._register_field(id, this._path);
    else db._register_dependency(id);
    return this._extract(db._get_data(id));
  }
  raw_shallow(): AuthorValue {
    return this.raw();
  }
  dehydrate(): string {
    return dehydrate_prefix('ClientDBNode') + this.key();
  }
  precache(): void {
    this.db._ensure_loading(this.parent_id());
  }

  private stored(): AuthorValue {
    return this._extract(this.db._get_data(this.parent_id()));
  }

  /** A list is changed as it is then, with all earlier changes: later is better than on a guess. */
  private when_ready(change: () => void): void {
    this.db._when_ready(this.parent_id(), change);
  }
}

/** Of texts, numbers and references the first that is equal goes; of lists and addresses all. */
function without(list: AuthorValue[], removed: AuthorValue): AuthorValue[] | undefined {
  const index = dehydrated_array_index_of(list, removed);
  if (index >= 0) return list.filter((_, at) => at !== index);
  if (Array.isArray(removed)) {
    const text = JSON.stringify(removed);
    return list.filter((item) => JSON.stringify(item) !== text);
  }
  if (is_address(removed)) return list.filter((item) => !is_equal(item, removed));
  return undefined;
}
