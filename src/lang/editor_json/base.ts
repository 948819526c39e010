import { editor_lib } from '@/editor/host';
import type { StoredJSON } from '@/lang/contracts/values';
import { JSONBase } from '@/lang/json';
import { create } from '@/lang/nodes';
import { type Autorun, Watcher } from '@/u/shared/async/autorun';
import { ensure_ready, type Key, type KeyBase, Switch, WaitFor } from '@/u/shared/async/k_async';
import { run_outside } from '@/u/shared/async/reactive_state';
import { is_record, own, set_own } from '@/u/shared/k_object';
import { id_safe } from '@/u/shared/k_string';
import { get_next_uid } from '../editor_uid_counter';
import { is_empty, Readers, type Scalar } from './readers';
import { set_value, type WriteMetadata } from './set';
import { after_step, in_one_step } from './steps';
import { delete_key, firebase_compare } from './values';

/**
 * One place in a definition that its author edits. It offers what `RuntimeJSON` offers over a shipped
 * definition, but whoever has read something runs again when an edit changes that.
 *
 * - `cache` is the place's value: the very record that the parent's value holds, not a copy.
 * - `_has_value` says that the value holds. Once a reader has had one the node stays ready, also while
 *   its parent is loaded anew.
 */
export abstract class EditorJSONBase extends JSONBase {
  readonly _parent: EditorJSONBase | null;
  readonly __name: string;
  readonly _root: EditorJSONBase;
  readonly read_only = false;
  cache: StoredJSON = undefined;
  _has_value = false;
  _date_updated = 0;
  _known_children_updated = 0;
  protected _children: Map<string, EditorJSONBase> | undefined = undefined;
  /** It has been ready since it was last found invalid, or will be once ids can be given out. */
  protected was_set = false;

  private readers: Readers | undefined = undefined;
  private _ready_key: Switch | undefined = undefined;
  private _smart_cache_watchers: Map<string, Autorun<unknown>> | undefined = undefined;
  private __path: string | undefined = undefined;

  /** Of a root. */
  _is_version_unloaded = false;
  private can_give_ids = false;

  constructor(parent: EditorJSONBase | null, name: string) {
    super();
    this._parent = parent;
    this.__name = name;
    this._root = parent?._root ?? this;
    if (!parent?._has_value) return;
    this.cache = own(parent.cache, name) ?? null;
    this._has_value = true;
    this.was_set = true;
  }

  /** Begins to load the node, where nodes are loaded. */
  abstract fetch(force?: boolean, callback?: (error?: unknown) => void): void;
  /** Turned once new ids can be given out. */
  abstract get_uids_ready_key(): KeyBase;
  abstract run_indexers(delay?: number): void;
  /** Ends every write. `key` is turned once it is saved. */
  abstract post_set_processing(value: StoredJSON, metadata: WriteMetadata, key: Key): void;
  protected abstract make_child(name: string): EditorJSONBase;
  /** Its own load is under way. */
  protected is_reloaded(): boolean {
    return false;
  }

  // Being ready

  is_ready(): boolean {
    return this.was_set && this._root.can_give_ids;
  }
  /** On while the node can be read. */
  ready_key(): Switch {
    if (!this._ready_key) {
      this._ready_key = new Switch(`ready: ${this.toUniqueString()}`);
      if (this.is_ready()) this._ready_key.turn_on();
    }
    return this._ready_key;
  }
  /** Whoever makes a root says so: edits need ids, and no node is ready before. */
  protected wait_for_ids(): void {
    WaitFor(this.get_uids_ready_key(), () => {
      this.can_give_ids = true;
      in_one_step(() => this.tell_waiting());
    });
  }
  private tell_ready(): void {
    if (this.is_ready()) this._ready_key?.turn_on();
  }
  private tell_waiting(): void {
    if (this._ready_key) after_step(() => this.tell_ready());
    for (const child of this.made_children()) child.tell_waiting();
  }
  _ensure(): void {
    if (this.is_ready()) return;
    this.ensure_loading();
    ensure_ready(this.ready_key(), false);
  }
  /** The load is nobody's part: a reader would follow what the transport reads. */
  ensure_loading(): void {
    if (!this.is_ready()) run_outside(() => this.fetch());
  }

  // Reading

  private read(): Readers {
    this._ensure();
    this.readers ??= new Readers();
    return this.readers;
  }
  get(): Scalar {
    return this.read().scalar(this.cache);
  }
  empty(): boolean {
    return this.read().empty(this.cache);
  }
  exists(): boolean {
    return !this.empty();
  }
  raw_type(): string {
    return this.read().raw_type(this.cache);
  }
  id(): string | null {
    return this.is_ready()
      ? this.read().id(this.cache)
      : (this._child('id').get() as string | null);
  }
  _child_names(): string[] {
    return this.read().names(this.cache);
  }
  _raw(): StoredJSON {
    this.read().raw().register();
    return this.cache;
  }
  register_dependency(): void {
    this.readers ??= new Readers();
    this.readers.raw().register();
  }
  /** Runs the callback once, when anything at or below the place changes. */
  once_change(callback: () => void): void {
    this.readers ??= new Readers();
    this.readers.raw().once_invalidate(callback);
  }
  smart_cache<T, A = undefined>(
    name: string,
    fn: (node: JSONBase, argument: A) => T,
    argument?: A,
  ): T {
    this._smart_cache_watchers ??= new Map();
    let watcher = this._smart_cache_watchers.get(name);
    if (!watcher) {
      watcher = Watcher<unknown>(() => fn(this, argument as A));
      this._smart_cache_watchers.set(name, watcher);
    }
    return watcher.get() as T;
  }

  get date_updated(): number {
    return this._date_updated;
  }
  get child_names_date_updated(): number {
    return this._known_children_updated;
  }
  /** Stored keys of those children that were asked for and may hold something. */
  known_children(): string {
    const known = [...this.made_children()].filter((child) => child.is_known());
    return known
      .map(({ __name }) => __name)
      .sort()
      .join(',');
  }
  private is_known(): boolean {
    return !this.is_ready() || !is_empty(this.cache);
  }

  // The way through the tree

  _child(given: string | number): this {
    const name = String(given);
    this._children ??= new Map();
    let child = this._children.get(name);
    if (!child) {
      child = this.make_child(name);
      this._children.set(name, child);
    }
    return child as this;
  }
  /** Those that somebody has asked for. */
  made_children(): Iterable<EditorJSONBase> {
    return this._children?.values() ?? [];
  }
  _gchild(a: string, b: string): this {
    return this._child(a)._child(b);
  }
  parent(): JSONBase | null {
    return this._parent;
  }
  root(): JSONBase {
    return this._root;
  }
  _name(): string {
    return this.__name;
  }
  _path(): string {
    if (this.__path === undefined) {
      const above = this._parent?._path();
      this.__path = above ? `${above}.${this.__name}` : this.__name;
    }
    return this.__path;
  }
  /** Stored keys from the root down. */
  path_array(): string[] {
    const keys: string[] = [];
    for (let node: EditorJSONBase = this; node._parent; node = node._parent) keys.push(node.__name);
    return keys.reverse().filter(Boolean);
  }
  application(): object {
    return create('Application', this.appname());
  }
  ensure_exists(): JSONBase | null {
    if (this.exists()) return this;
    const id = this.id();
    return id ? this.by_id(id).ensure_exists() : null;
  }
  to_path(): this {
    return this;
  }
  /** The node as its id names it, which goes where the id goes. */
  to_id(): JSONBase {
    const id = this.id();
    return id ? this.by_id(id) : this;
  }

  // The index beside the definition

  _get_index_json(...keys: unknown[]): this {
    return keys.reduce<this>(
      (node, key) => node._child(id_safe(key as string)),
      this._root._child('_index') as this,
    );
  }
  raw_index(...keys: string[]): StoredJSON {
    return this._get_index_json(...keys)._raw();
  }
  safe_index_value(value: StoredJSON): StoredJSON {
    if (!is_record(value)) return value;
    const safe = {};
    for (const [key, member] of Object.entries(value)) {
      if (key) set_own(safe, id_safe(key), this.safe_index_value(member));
    }
    return safe;
  }
  /** Keys, then the value. */
  set_index(...keys_and_value: StoredJSON[]): void {
    const value = keys_and_value.pop();
    this._get_index_json(...keys_and_value)._set(this.safe_index_value(value));
  }

  uid(): string {
    return get_next_uid(this.appname());
  }
  get_undostack(): object {
    return editor_lib().undostack;
  }
  is_version_unloaded(): boolean {
    return this._root._is_version_unloaded;
  }
  set_unloaded_status_for_version(is_unloaded: boolean): void {
    this._root._is_version_unloaded = is_unloaded;
  }

  // Taking a value

  /** The road of every edit: it is checked, made here, and saved. */
  _set(value: StoredJSON, metadata?: StoredJSON): void {
    run_outside(() => set_value(this, value, metadata));
  }

  /** Here only, without checks. */
  _set_on_parent(value: StoredJSON): void {
    in_one_step(() => this.set_on_parent(value));
  }
  private set_on_parent(value: StoredJSON): void {
    const { _parent: parent, __name: name } = this;
    // A parent that is still to come takes this in when it is loaded.
    if (!parent?._has_value) {
      this._update(value);
      this.invalidate_parent_raw();
      return;
    }
    const places = parent.cache;
    if (!is_record(places)) {
      if (is_empty(value)) this._update(null);
      else parent._set_on_parent(with_key({}, name, value));
      return;
    }
    const old = own(places, name);
    // The parent's own: of two equal records, later edits would reach only one.
    if (firebase_compare(value, old, { warn_only: true, base_path: parent._path() })) {
      this._update(old ?? null);
    } else if (Array.isArray(places)) parent._set_on_parent(with_key({ ...places }, name, value));
    else {
      with_key(places, name, value);
      parent.take_change_of(this, is_empty(old) !== is_empty(value));
    }
  }

  /** One of its places has another value: the others need not be looked at. */
  private take_change_of(child: EditorJSONBase, comes_or_goes: boolean): void {
    this.note_change();
    const was_known = child.is_known();
    child._update(own(this.cache, child.__name) ?? null);
    if (child.is_known() !== was_known) this._known_children_updated = this._date_updated;
    this.readers?.update_entry(this.cache, child.__name, comes_or_goes);
    this.invalidate_parent_raw();
  }

  _update(value: StoredJSON, force = false): void {
    in_one_step(() => this.take_value(value, force));
  }
  private take_value(value: StoredJSON, force: boolean): void {
    if (force || !firebase_compare(value, this.cache, { base_path: this._path() })) {
      this.note_change();
    }
    const old = this.cache;
    const held_old = this._has_value || value === old;
    this.cache = value;
    this._has_value = true;
    for (const child of this.made_children()) {
      const entry = own(value, child.__name) ?? null;
      // A place that is loaded anew waits for that, unless there is something new for it here.
      const is_known = child._has_value
        ? child.cache === entry
        : child.is_reloaded() && held_old && entry === (own(old, child.__name) ?? null);
      if (is_known) continue;
      const was_known = child.is_known();
      child.take_value(entry, false);
      if (child.is_known() !== was_known) this._known_children_updated = Date.now();
    }
    this.readers?.update(value);
    if (this.was_set) return;
    this.was_set = true;
    if (this._ready_key) after_step(() => this.tell_ready());
  }

  private note_change(): void {
    this._date_updated = Date.now();
    this._invalidate_raw_dependency();
  }
  _invalidate_raw_dependency(): void {
    this.readers?.update_raw();
  }
  invalidate_parent_raw(): void {
    for (let node = this._parent; node; node = node._parent) node._invalidate_raw_dependency();
  }

  // Losing it

  /** Readers go on with the old value until the new one is there. */
  mark_no_value(): void {
    this._has_value = false;
    for (const child of this.made_children()) child.mark_no_value();
  }
  protected mark_not_ready(): void {
    this.was_set = false;
    this._ready_key?.turn_off();
  }
}

function with_key(record: Record<string, StoredJSON>, key: string, value: StoredJSON) {
  if (is_empty(value)) delete_key(record, key);
  else set_own(record, key, value);
  return record;
}
