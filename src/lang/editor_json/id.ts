/*
 * Lets an id be used like a node of the tree. A watcher looks the id up in the index and checks
 * the place it finds; the overrides here then ask that place, or give an empty answer while there
 * is none. Members not written here reach the place, or the tree's root, through getters that the
 * first instance puts on the shared prototype.
 */
import type { StoredJSON } from '@/lang/contracts/values';
import { EmptyJSON, JSONBase } from '@/lang/json';
import { type Autorun, Watcher } from '@/u/shared/async/autorun';
import { ensure_ready, MakeKey } from '@/u/shared/async/k_async';
import { run_outside } from '@/u/shared/async/reactive_state';
import { NotReadyError } from '@/u/shared/errors';
import { all_keys } from '@/u/shared/k_object';
import { report_broken } from '../editor_json_id_fixer';
import type { Indexer } from './indexers';
import type { EditorNode } from './node';

/** They concern the whole tree, also while nobody has the id. */
const OF_TREE = new Set(
  'application appname app_version raw_index by_id get_undostack pre_cache _get_index_json'.split(
    ' ',
  ),
);

// The class has all members of the tree's nodes: those that it doesn't write itself are added below.
const Base = JSONBase as unknown as new () => EditorNode;

/**
 * The place that has an id, wherever it goes. What is asked of it is asked of that place, and gives
 * nothing while nobody has the id.
 */
export class IdNode extends Base {
  readonly tree_root: EditorNode;
  readonly own_id: string;
  override readonly read_only = false;
  private readonly resolved: Autorun<EditorNode | null>;
  private registered = new Set<string>();

  constructor(root: EditorNode, id: string) {
    super();
    this.tree_root = root;
    this.own_id = id;
    this.resolved = run_outside(() => Watcher(() => this.resolve()));
    forward_the_rest(root);
  }

  private resolve(): EditorNode | null {
    const { tree_root: root, own_id: id } = this;
    const path = root._get_index_json('id_to_path', id).get();
    if (!path) return null;
    const node = root.by_path(String(path)) as EditorNode;
    // The index may name a place that no longer carries the id, so the place's own `id` decides.
    // On a mismatch the path is reported and the id counts as held by nobody.
    if (node._child('id').get() === id) return node;
    run_outside(() => report_broken(root, id, String(path)));
    return null;
  }
  invalidate_watcher(): void {
    this.resolved.invalidate();
  }

  override id(): string {
    return this.own_id;
  }
  override to_id(): this {
    return this;
  }
  override root(): JSONBase {
    return this.tree_root;
  }
  /**
   * Gives null while nobody has the id, whatever the type says; callers have to allow for it.
   */
  override to_path(): this {
    return this.node() as this;
  }
  private node(): EditorNode | null {
    return this.resolved.get();
  }
  override empty(): boolean {
    return this.node()?.empty() ?? true;
  }
  override exists(): boolean {
    return this.node()?.exists() ?? false;
  }
  override ensure_exists(): this {
    if (this.exists()) return this;
    const key = MakeKey(null, 'editor_json id ensure_exists');
    // The key turns when the lookup's result changes, so whoever waits on it can try again then.
    this.resolved.once_change(() => key.turn());
    ensure_ready(key, false);
    return this;
  }
  /** Whoever splits it may ask for what a colleague has deleted. */
  override path(): string {
    return this.node()?.path() ?? '';
  }
  override _child(name: string | number): this {
    // The label tells where an empty node came from: child 'x' of id 'abc' gives
    // `EditorJSON_ID<abc>child(x)`.
    return (this.node()?._child(name) ?? EmptyJSON(this, null, `${this}child(${name})`)) as this;
  }
  override _gchild(a: string, b: string): this {
    const found = this.node()?._gchild(a, b);
    return (found ?? EmptyJSON(this, null, `${this}gchild(${a},${b})`)) as this;
  }
  override toString(): string {
    return `EditorJSON_ID<${this.own_id}>`;
  }
  override toUniqueString(): string {
    return `${this}_${this.appname()}_${this.app_version()}`;
  }
  override path_cache(): string {
    return this.node()?.toUniqueString() ?? `empty_${this.toUniqueString()}`;
  }
  override smart_cache<T, A = undefined>(
    name: string,
    fn: (node: JSONBase, argument: A) => T,
    argument?: A,
  ): T {
    const node = this.node();
    // Without a place `fn` runs directly on this node, and nothing is kept here.
    return node ? node.smart_cache(name, fn, argument) : fn(this, argument as A);
  }
  override once_change(callback: () => void): void {
    // Two sources can fire, the id moving and its present place changing; the flag lets only the
    // first through.
    let is_called = false;
    const once = () => {
      if (is_called) return;
      is_called = true;
      callback();
    };
    this.resolved.once_change(once);
    this.node()?.once_change(once);
  }
  /** At the place that has the id, and at each that ever gets it. */
  override register_indexer(name: string, indexer: Indexer, skip?: boolean): void {
    // A skipped call leaves the name unrecorded, so a later call without `skip` still registers.
    if (skip || this.registered.has(name)) return;
    this.registered.add(name);
    const register = (node: EditorNode | null) => node?.register_indexer(name, indexer);
    try {
      run_outside(() => register(this.node()));
    } catch (failure) {
      // Not being ready is no failure here: the `on_value` below registers once the place is
      // known.
      if (!(failure instanceof NotReadyError)) throw failure;
    }
    this.resolved.on_value(register);
  }
}

let is_complete = false;

function forward_the_rest(root: EditorNode): void {
  if (is_complete) return;
  is_complete = true;
  const { prototype } = IdNode;
  const inherited = all_keys(Object.getPrototypeOf(root), JSONBase.prototype);
  for (const name of new Set([...inherited, 'pre_cache', 'by_id'])) {
    // The test must be for own members: those inherited from JSONBase would otherwise pass as
    // written and never be forwarded.
    if (!Object.hasOwn(prototype, name)) Object.defineProperty(prototype, name, forwarded(name));
  }
}

/** Members that are no functions are asked for as they are. */
function forwarded(name: string): PropertyDescriptor {
  return {
    configurable: true,
    get(this: IdNode) {
      // Worked out at each use, so a method fetched earlier still reaches the place that has the
      // id when it is called.
      const target = () => (OF_TREE.has(name) ? this.tree_root : this.to_path()) as StoredJSON;
      // The root serves as the model for what is a function, since the place itself may be null.
      if (typeof (this.tree_root as StoredJSON)[name] !== 'function') return target()?.[name];
      return (...args: unknown[]) => target()?.[name](...args);
    },
  };
}
