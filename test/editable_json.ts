/** A definition that can be written to at once, as the editor's tree can once it is loaded and saved. */
import type { AuthorValue, StoredJSON } from '../src/lang/contracts/values.ts';
import { EmptyJSON, JSONBase } from '../src/lang/json/JSONBase.ts';
import { raw_to_child_names } from '../src/lang/json/json_keys.ts';
import { own } from '../src/u/shared/k_object.ts';

/**
 * One tree is shared by all nodes that come from the same first node, so what is written through
 * one is seen through the others.
 */
interface Tree {
  stored: StoredJSON;
  /** What each write said of itself, by path. */
  changes: [path: string, change: AuthorValue][];
  /**
   * Kept here and not in a node, so that ids stay distinct whichever node gives them: new1, new2
   * and so on.
   */
  count: number;
}

/**
 * Searches depth first and gives the path of the first object with this id: `x` in {a: {id: 'x'}}
 * is at ['a']. The outermost object has the path [], which counts as found.
 */
const find_id = (value: StoredJSON, id: string, path: string[] = []): string[] | undefined => {
  if (typeof value !== 'object' || value === null) return undefined;
  if (value.id === id) return path;
  for (const [key, member] of Object.entries(value)) {
    const found = find_id(member, id, [...path, key]);
    if (found) return found;
  }
  return undefined;
};

export class EditableJSON extends JSONBase {
  private readonly tree: Tree;
  private readonly path_array: string[];

  constructor(stored: StoredJSON | Tree, path_array?: string[]) {
    super();
    // A path, even an empty one, means that `stored` is a tree to be shared; `root` relies on
    // this. Without a path it is a definition, and a new tree begins.
    this.tree = path_array ? stored : { stored, changes: [], count: 0 };
    this.path_array = path_array ?? [];
  }

  _raw(): StoredJSON {
    return this.path_array.reduce((place, key) => own(place, key), this.tree.stored);
  }
  _set(value: StoredJSON, change?: AuthorValue): void {
    const [last = '', ...above] = this.path_array.toReversed();
    let place = this.tree.stored;
    // Makes the objects that are missing on the way: 5 written at a.b of an empty definition gives
    // {a: {b: 5}}.
    for (const key of above.toReversed()) place = place[key] ??= {};
    // Null and undefined remove the member. Anything else is copied, so that later changes to the
    // caller's object don't reach the tree.
    if (value == null) Reflect.deleteProperty(place, last);
    else place[last] = structuredClone(value);
    this.tree.changes.push([this.path(), change]);
  }
  changes(): Tree['changes'] {
    // Empties the list as it hands it over, so each call gives only the writes since the last one.
    return this.tree.changes.splice(0);
  }
  uid(): string {
    this.tree.count += 1;
    return `new${this.tree.count}`;
  }

  _child(name: string | number): JSONBase {
    return new EditableJSON(this.tree, [...this.path_array, String(name)]);
  }
  _gchild(a: string, b: string): JSONBase {
    return this._child(a)._child(b);
  }
  override by_id(id: string): JSONBase {
    const path = find_id(this.tree.stored, id);
    return path ? new EditableJSON(this.tree, path) : EmptyJSON(this, id);
  }
  _name(): string {
    return this.path_array.at(-1) ?? '';
  }
  _path(): string {
    return this.path_array.join('.');
  }
  _child_names(): string[] {
    return raw_to_child_names(this._raw());
  }
  raw_type(): string {
    return typeof this._raw();
  }
  get() {
    const stored = this._raw();
    // Objects and arrays have no value of their own here and give null; they are read through
    // their children.
    return typeof stored === 'object' ? null : stored;
  }
  id(): string | null {
    return own(this._raw(), 'id') ?? null;
  }
  exists(): boolean {
    return this._raw() != null;
  }
  empty(): boolean {
    return !this.exists();
  }
  ensure_exists(): this | null {
    return this.exists() ? this : null;
  }
  parent(): JSONBase | null {
    return this.path_array.length
      ? new EditableJSON(this.tree, this.path_array.slice(0, -1))
      : null;
  }
  root(): JSONBase {
    return new EditableJSON(this.tree, []);
  }
  appname(): string {
    return 'test-app';
  }
  app_version(): string {
    return 'test';
  }
  application(): AuthorValue {
    return { appname: this.appname, domain: () => null };
  }
  raw_index(): undefined {}
  ensure_loading(): void {}
  to_id(): this {
    return this;
  }
  to_path(): this {
    return this;
  }
  toUniqueString(): string {
    return `EditableJSON<${this._path()}>`;
  }
  path_cache(): string {
    return this.toUniqueString();
  }
  smart_cache<T, A = undefined>(
    _key: string,
    fn: (node: JSONBase, argument: A) => T,
    argument?: A,
  ): T {
    // Keeps nothing and calculates anew each time, so a result can't be older than the last write.
    return fn(this, argument as A);
  }
  register_indexer(): void {}
}
