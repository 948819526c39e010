import { OBJECT_MARKER } from '@/constants/app_json';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { has_unique_string, is_record } from '@/u/shared/k_object';
import { raw_to_child_names } from './json_keys';
import { expand, expand_object, expand_path, shrink, shrink_object, shrink_path } from './shrinks';

type Scalar = string | number | boolean;

/**
 * One place in the app's definition, which need not exist. Members that begin with "_" take and
 * give names and paths in stored form, all others in long form.
 */
export abstract class JSONBase {
  abstract _child(name: string | number): JSONBase;
  abstract _gchild(a: string, b: string): JSONBase;
  abstract _name(): string;
  abstract _path(): string;
  /** The stored value itself, not a copy: never write to it. */
  abstract _raw(): StoredJSON;
  abstract _child_names(): string[];
  abstract _set(stored: StoredJSON, change?: AuthorValue): void;
  abstract raw_type(): string;
  /** The value when it is a text, a number or a boolean; null when it is anything else. */
  abstract get(): Scalar | null | undefined;
  abstract id(): string | null;
  abstract exists(): boolean;
  abstract empty(): boolean;
  abstract ensure_exists(): JSONBase | null;
  abstract parent(): JSONBase | null;
  abstract root(): JSONBase;
  abstract appname(): string;
  abstract app_version(): string;
  abstract application(): AuthorValue;
  /** Looks into the indexes that the server keeps beside the definition. */
  abstract raw_index(...keys: string[]): AuthorValue;
  abstract ensure_loading(): void;
  abstract to_id(): JSONBase;
  abstract to_path(): JSONBase;
  abstract toUniqueString(): string;
  abstract path_cache(): string;
  /** Computes once per node and key, whatever function later calls pass. */
  abstract smart_cache<T, A = undefined>(
    key: string,
    fn: (node: JSONBase, argument: A) => T,
    argument?: A,
  ): T;
  abstract register_indexer(name: string, indexer: AuthorValue): void;

  is_json(): true {
    return true;
  }
  child(name: string | number): JSONBase {
    return this._child(shrink(name));
  }
  child_by_path(path: string): JSONBase {
    return this.by_path(shrink_path(path));
  }
  by_path(stored_path: string): JSONBase {
    let node: JSONBase = this;
    for (const name of stored_path.split('.')) if (name) node = node._child(name);
    return node;
  }
  by_id(id: string): JSONBase {
    const path = this.raw_index('id_to_path', id);
    if (path == null) return EmptyJSON(this, id);
    const root = this.root();
    if (path) root.pre_cache(path, true);
    return root.by_path(path);
  }
  name(): string {
    return expand(this._name());
  }
  path(): string {
    return expand_path(this._path());
  }
  children(): JSONBase[] {
    return this._child_names().map((name) => this._child(name));
  }
  child_names(): string[] {
    return this._child_names().map((name) => expand(name));
  }
  /** A fresh copy with long keys. */
  raw(): AuthorValue {
    return expand_object(this._raw());
  }
  _raw_child(name: string): StoredJSON {
    return this._child(name)._raw();
  }
  _raw_gchild(a: string, b: string): StoredJSON {
    return this._gchild(a, b)._raw();
  }
  /** The text stored under the name; null when nothing or anything else is stored there. */
  text(name: string): string | null {
    const stored = this._raw_child(shrink(name));
    return typeof stored === 'string' ? stored : null;
  }
  _raw_to_child_names(stored: StoredJSON): string[] {
    return raw_to_child_names(stored);
  }
  /** Takes the value with long keys. `change` describes the change to whoever records it. */
  set(value: AuthorValue, change?: AuthorValue): void {
    this._set(shrink_object(value), change);
  }
  read_index(...keys: string[]): AuthorValue {
    const index = this.raw_index(...keys);
    if (is_record(index)) {
      Reflect.deleteProperty(index, OBJECT_MARKER);
      Reflect.deleteProperty(index, 'length');
    }
    return index;
  }
  /** Begins to load the node at the path, where nodes are loaded at all. */
  pre_cache(path: string, already_stored?: boolean): void {
    if (!path && !this._path()) return;
    this.by_path(already_stored ? path : shrink_path(path)).ensure_loading();
  }
  is_equal_to(other: unknown): boolean {
    return has_unique_string(other) && other.toUniqueString() === this.toUniqueString();
  }
  toString(): string {
    return 'JSON Base';
  }
}

/** A place that does not exist. What concerns the whole tree is asked of the node it was reached from. */
class EmptyNode extends JSONBase {
  readonly owner: JSONBase;
  readonly _id: string | null;
  /** How the place was reached. */
  readonly search: string | undefined;
  readonly __path = '';

  constructor(owner: JSONBase, id: string | null, search?: string) {
    super();
    this.owner = owner;
    this._id = id;
    this.search = search;
  }

  _child(name: string | number): JSONBase {
    return EmptyJSON(this.owner, null, `${this}.child(${name})`);
  }
  _gchild(a: string, b: string): JSONBase {
    return EmptyJSON(this.owner, null, `${this}.gchild(${a},${b})`);
  }
  _name(): string {
    return '';
  }
  _path(): string {
    return this.__path;
  }
  _raw(): undefined {}
  _child_names(): string[] {
    return [];
  }
  _set(): void {}
  raw_type(): string {
    return 'undefined';
  }
  get(): null {
    return null;
  }
  id(): string {
    return this._id ?? '';
  }
  exists(): boolean {
    return false;
  }
  empty(): boolean {
    return true;
  }
  ensure_exists(): null {
    return null;
  }
  parent(): null {
    return null;
  }
  root(): JSONBase {
    return this.owner.root();
  }
  appname(): string {
    return this.owner.appname();
  }
  app_version(): string {
    return this.owner.app_version();
  }
  application(): AuthorValue {
    return this.owner.application();
  }
  raw_index(...keys: string[]): AuthorValue {
    return this.owner.raw_index(...keys);
  }
  override pre_cache(path: string, already_stored?: boolean): void {
    this.owner.pre_cache(path, already_stored);
  }
  ensure_loading(): void {}
  to_id(): this {
    return this;
  }
  to_path(): this {
    return this;
  }
  override toString(): string {
    return `EmptyJSON<${this._id ?? ''}${this.search ?? ''}>`;
  }
  toUniqueString(): string {
    return `${this}_${this.owner}`;
  }
  path_cache(): string {
    return this.toUniqueString();
  }
  smart_cache<T, A = undefined>(
    _key: string,
    fn: (node: JSONBase, argument: A) => T,
    argument?: A,
  ): T {
    return fn(this, argument as A);
  }
  register_indexer(): void {}
  serialize(): Record<string, never> {
    return {};
  }
  uid(): string {
    return '';
  }
}

export function EmptyJSON(owner: JSONBase, id?: string | null, search?: string): JSONBase {
  return new EmptyNode(owner, id ?? null, search);
}
