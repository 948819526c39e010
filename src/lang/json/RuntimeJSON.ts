import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { create } from '@/lang/nodes/node_registry';
import { UnexpectedError } from '@/u/shared/errors';
import { LUID } from '@/u/shared/ids';
import { own } from '@/u/shared/k_object';
import { JSONBase } from './JSONBase';
import { raw_to_child_names } from './json_keys';

/**
 * A place in the definition that the phone holds in memory. What is asked about a place is worked
 * out once and kept with it, since the definition never changes while the app runs: opening an app
 * costs only what its first view reads.
 */
export class RuntimeJSON extends JSONBase {
  /** The stored value; absent where the place does not exist. */
  readonly cache: StoredJSON;
  readonly _parent: JSONBase | null;
  readonly __name: string;
  readonly _root: JSONBase;
  /** Only the root has these two: there are many nodes. */
  readonly _appname?: string;
  readonly _app_version?: string;

  private _unique_id: string | undefined;
  private _children: Map<string, RuntimeJSON> | undefined;
  private _child_names_cache: string[] | undefined;
  /** Its keys are the program's own, so a record does: a small Map takes three times its room. */
  private _smart_cache: Record<string, unknown> | undefined;
  _indexers: Map<string, AuthorValue> | undefined;
  /** At the root: the nodes that have indexers, by stored path. */
  _has_indexers: Map<string, JSONBase> | undefined;

  /** Without a parent the node is the root of a tree of its own. */
  constructor(
    stored: StoredJSON,
    parent: JSONBase | null,
    name: string | number | null,
    root: JSONBase | null,
    appname?: string,
    app_version?: string,
  ) {
    super();
    this.cache = stored;
    this._parent = parent;
    this.__name = parent ? String(name) : '';
    this._root = (parent && root) ?? this;
    if (parent) return;
    this._appname = appname;
    this._app_version = app_version;
  }

  _child(name: string | number): RuntimeJSON {
    const key = String(name);
    this._children ??= new Map();
    let child = this._children.get(key);
    if (!child) {
      const stored = own(this.cache, key);
      child = new RuntimeJSON(stored, this, key, this._root);
      this._children.set(key, child);
    }
    return child;
  }
  _gchild(a: string, b: string): RuntimeJSON {
    return this._child(a)._child(b);
  }
  _name(): string {
    return this.__name;
  }
  _path(): string {
    const above = this._parent?._path();
    return above ? `${above}.${this.__name}` : this.__name;
  }
  _raw(): StoredJSON {
    return this.cache;
  }
  override _raw_child(name: string): StoredJSON {
    return own(this.cache, name);
  }
  override _raw_gchild(a: string, b: string): StoredJSON {
    return own(own(this.cache, a), b);
  }
  _child_names(): string[] {
    return this._child_names_cache ?? this._rebuild_child_names();
  }
  _rebuild_child_names(): string[] {
    this._child_names_cache = raw_to_child_names(this.cache);
    return this._child_names_cache;
  }
  _set(): never {
    throw new UnexpectedError('The definition of a running app is read only', {
      path: this.path(),
    });
  }

  raw_type(): string {
    return typeof this.cache;
  }
  get(): string | number | boolean | null | undefined {
    return typeof this.cache === 'object' ? null : this.cache;
  }
  id(): string | null {
    return own(this.cache, 'id') ?? null;
  }
  exists(): boolean {
    return this.cache != null;
  }
  empty(): boolean {
    return !this.exists();
  }
  ensure_exists(): this | null {
    return this.exists() ? this : null;
  }

  parent(): JSONBase | null {
    return this._parent;
  }
  is_root(): boolean {
    return this._parent === null;
  }
  is_leaf(): boolean {
    return this._parent !== null;
  }
  root(): JSONBase {
    return this._root;
  }
  appname(): string {
    return this._root === this ? (this._appname ?? '') : this._root.appname();
  }
  app_version(): string {
    return this._root === this ? (this._app_version ?? '') : this._root.app_version();
  }
  application(): AuthorValue {
    return create('FakeApplication', this._root);
  }
  raw_index(...keys: string[]): AuthorValue {
    let found = this._root._raw_child('_index') ?? null;
    for (const key of keys) found = own(found, String(key));
    return found;
  }

  toString(): string {
    return `RuntimeJSON<${this.appname()}_${this.app_version()}_${this._path()}>`;
  }
  toUniqueString(): string {
    this._unique_id ??= LUID();
    return this._unique_id;
  }
  path_cache(): string {
    return this.toUniqueString();
  }

  smart_cache<T, A = undefined>(
    key: string,
    fn: (node: JSONBase, argument: A) => T,
    argument?: A,
  ): T {
    this._smart_cache ??= {};
    if (!Object.hasOwn(this._smart_cache, key)) this._smart_cache[key] = fn(this, argument as A);
    return this._smart_cache[key] as T;
  }
  clear_smart_cache(): void {
    this._smart_cache = undefined;
    for (const child of this._children?.values() ?? []) child.clear_smart_cache();
  }
  reset_children(): void {
    this._children = undefined;
    this._child_names_cache = undefined;
  }
  register_indexer(name: string, indexer: AuthorValue): void {
    this._indexers ??= new Map();
    this._indexers.set(name, indexer);
    const root = this._root as RuntimeJSON;
    root._has_indexers ??= new Map();
    root._has_indexers.set(this._path(), this);
  }

  // Nodes in memory are loaded, and in the tree, from the start.
  override pre_cache(): void {}
  ensure_loading(): void {}
  add_to_tree(): void {}
  to_id(): this {
    return this;
  }
  to_path(): this {
    return this;
  }
}
