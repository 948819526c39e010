import { editor_globals } from '@/editor/host';
import type { StoredJSON } from '@/lang/contracts/values';
import type { JSONBase } from '@/lang/json';
import { is_hardcode } from '@/locations';
import {
  type Key,
  type KeyBase,
  PromiseClass,
  promise_array,
  WaitFor,
} from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { UUID } from '@/u/shared/ids';
import { is_record } from '@/u/shared/k_object';
import { report_broken } from '../editor_json_id_fixer';
import { type Loaded, load_data_from_server } from '../editor_json_load';
import { _is_uids_setup, handle_app_load_errors, set_up_uids } from '../editor_uid_counter';
import { EditorJSONBase } from './base';
import { Feed } from './feed';
import { is_canonical_chunk, note_fetch, with_held_values } from './fetch';
import { IdNode } from './id';
import { get_indexer_box, type Indexer, register_indexer, run_indexers } from './indexers';
import type { LocalChange } from './local';
import { may_pass, try_again } from './next_try';
import { is_empty } from './readers';
import { save } from './save';
import type { WriteMetadata } from './set';
import { wait_for_stable } from './stable';

const BASICS = [
  'last_change',
  'last_change_date',
  '_index',
  'user_types',
  'option_sets',
  'settings',
];

const to_number = (value: unknown) => Number.parseInt(String(value), 10) || 0;

/** What a root keeps for its tree. */
interface Tree {
  appname: string;
  app_version: string;
  feed: Feed;
  newest: { last_change: number; last_change_date: number };
  /** Places by id, as they were asked for. */
  by_id: Map<string, IdNode>;
  /** Edits that wait to be saved together. */
  local_changes: LocalChange[];
  local_changes_session: string;
}

/** A place in a definition of the server's, loaded piece by piece and kept in step with it. */
export class EditorNode extends EditorJSONBase {
  declare readonly _parent: EditorNode | null;
  declare readonly _root: EditorNode;
  declare protected _children: Map<string, EditorNode> | undefined;
  private readonly tree: Tree | undefined;
  /** Of the load that is under way. One that has been replaced by a later one brings nothing. */
  private load: object | undefined = undefined;
  private has_refused_below = false;

  constructor(parent: EditorNode | null, name: string, of?: Pick<Tree, 'appname' | 'app_version'>) {
    super(parent, name);
    if (!of) return;
    this.tree = {
      ...of,
      feed: new Feed(this),
      newest: { last_change: 0, last_change_date: 0 },
      by_id: new Map(),
      local_changes: [],
      local_changes_session: UUID(),
    };
  }

  /** Of a new root. */
  open(): void {
    set_up_uids(this.appname());
    this.wait_for_ids();
    this.prefetch_basics();
  }
  prefetch_basics(): void {
    for (const name of BASICS) this._child(name).ensure_loading();
  }

  get _save_to_server(): boolean {
    return !is_hardcode(this.appname(), this.app_version());
  }
  private of_root(): Tree {
    return this._root.tree as Tree;
  }
  private as_root(): Tree {
    if (this.tree) return this.tree;
    throw new UnexpectedError('should only be called on root');
  }
  appname(): string {
    return this.of_root().appname;
  }
  app_version(): string {
    return this.of_root().app_version;
  }
  override exists(): boolean {
    return !!this.tree || super.exists();
  }
  get_uids_ready_key(): KeyBase {
    return _is_uids_setup[this.appname()] as KeyBase;
  }
  protected make_child(name: string): EditorNode {
    return new EditorNode(this, name);
  }
  declare made_children: () => Iterable<EditorNode>;
  /** An id that leads elsewhere is reported. */
  override to_id(): JSONBase {
    const id = this.id();
    if (!id) return this;
    const by_id = this.by_id(id);
    if (by_id.to_path()?._path() !== this._path()) report_broken(this._root, id, this._path());
    return by_id;
  }
  override by_id(id: string): IdNode {
    return get_or_make(this.of_root().by_id, id, () => new IdNode(this._root, id));
  }

  override toString(): string {
    return `EditorJSON<${this._path()}>`;
  }
  toUniqueString(): string {
    return `${this}_${this.appname()}_${this.app_version()}`;
  }
  path_cache(): string {
    return this.toUniqueString();
  }

  // Loading

  protected override is_reloaded(): boolean {
    return !!this.load;
  }
  /** Also by the load of a place above, which brings this one, too. */
  is_fetching(): boolean {
    return !!this.load || !!this._parent?.is_fetching();
  }
  loading_this_session(): boolean {
    return this.is_ready() || this.is_fetching();
  }
  /** The piece to load for this place. */
  get_ancestor_to_fetch(): EditorNode {
    let chunk: EditorNode = this;
    while (chunk._parent && !is_canonical_chunk(chunk)) chunk = chunk._parent;
    return chunk._parent && chunk._parent !== this._root ? chunk : this;
  }

  fetch(force = false, callback?: (error?: unknown) => void): void {
    note_fetch(this);
    if (this.tree && !editor_globals().enable_loading_root) {
      throw new UnexpectedError(
        'loading the entire app object is disabled for performance reasons -- if possible load a child node instead.  if you need to do this, temporarily set window.enable_loading_root to true',
      );
    }
    if ((this.is_fetching() && !force) || this.is_version_unloaded()) return;
    this.load = {};
    this.request(this.load, callback);
  }
  private request(load: object, callback?: (error?: unknown) => void, failures = 0): void {
    load_data_from_server(
      this.appname(),
      this.app_version(),
      this.path_array(),
      (error, loaded) => {
        const is_newest = this.load === load;
        if (error && is_newest && may_pass(error) && !this.is_version_unloaded()) {
          if (failures) handle_app_load_errors(error, this.app_version());
          try_again(failures + 1, () => this.request(load, callback, failures + 1));
          return;
        }
        if (is_newest) this.load = undefined;
        if (error || !loaded) {
          handle_app_load_errors(error, this.app_version());
          callback?.(error);
          return;
        }
        if (is_newest) this.take(loaded);
        WaitFor(this.ready_key(), () => callback?.());
      },
    );
  }
  /** Who has a value by now has had it from somewhere that is at least as new. */
  private take({ data, last_change }: Loaded): void {
    if (this._has_value) return;
    this._set_on_parent(with_held_values(this, data));
    this._root.load_changes(last_change);
  }

  override mark_no_value(): void {
    super.mark_no_value();
    this.load = undefined;
  }
  /** Loads it anew, or what of it was loaded. */
  mark_invalid(): PromiseClass<unknown> {
    const is_known = this.was_set || this.is_fetching();
    if (this.tree || !is_known) {
      // What a root holds, it was given as a whole: it is never loaded so.
      this._has_value = false;
      this.mark_not_ready();
      return promise_array([...this.made_children()].map((child) => child.mark_invalid()));
    }
    const reloaded = new PromiseClass<void>(undefined, `reloading ${this}`);
    this.mark_no_value();
    this.mark_not_ready();
    this.fetch(true, (error) => {
      if (error) {
        reloaded.reject(error);
        return;
      }
      this.run_indexers();
      wait_for_stable(() => reloaded.resolve());
    });
    this.of_root().feed.forget_edits(this._path());
    return reloaded;
  }

  /** An edit of the place was refused: it is loaded anew, but for edits that still wait. */
  take_back(failures = 0): void {
    if (this.is_version_unloaded()) {
      // Whoever opens the version again loads it.
      this.mark_invalid();
      return;
    }
    for (let node: EditorNode | null = this; node; node = node._parent) {
      if (!node.waits()) continue;
      node.has_refused_below = true;
      return;
    }
    this.give_up_value();
    this.fetch(true, (error) => {
      if (error) {
        try_again(failures + 1, () => this.take_back(failures + 1));
        return;
      }
      this.run_indexers();
      this.look_above();
    });
  }
  /** What lies on the way to the place may have been made, or replaced, by a refused edit alone. */
  private look_above(): void {
    let above = this._parent;
    while (above && is_empty(above.cache)) above = above._parent;
    if (above !== this._root && is_record(above?.cache) && !Object.keys(above.cache).length) {
      above?.take_back();
    }
  }
  /** An edit of the place is saved: one below it may have been refused before. */
  saved(): void {
    if (!this.has_refused_below) return;
    this.has_refused_below = false;
    this.look_above();
  }
  private waits(): boolean {
    return this.of_root().feed.waits_at(this._path());
  }
  private give_up_value(): void {
    if (this.waits()) return;
    this._has_value = false;
    this.load = undefined;
    for (const child of this.made_children()) child.give_up_value();
  }

  // The feed

  check_for_new(now = false): PromiseClass<void> | undefined {
    return this.as_root().feed.check(now);
  }
  pause(duration?: number): void {
    this.as_root().feed.pause(duration);
  }
  unpause(): void {
    this.as_root().feed.unpause();
  }
  is_paused(): boolean {
    return this.as_root().feed.is_paused();
  }
  load_changes(last_change: unknown): void {
    const { feed } = this.as_root();
    if (this._save_to_server) feed.loaded(last_change);
  }
  resolve_changes(last_change: number): void {
    this.as_root().feed.resolve(last_change);
  }
  apply_changes(): void {
    this.as_root().feed.apply();
  }
  is_incoming_changes(): boolean {
    return this.as_root().feed.is_incoming();
  }
  add_change(path: string, id: string, last_change?: number): void {
    this.as_root().feed.add(path, id, last_change);
  }
  /** The author has changed something here, and the feed has not come so far. */
  has_open_edit(): boolean {
    return this.of_root().feed.has_edit(this._path());
  }
  cancel_change(path: string, id: string): void {
    this.as_root().feed.cancel(path, id);
  }
  /** The newest that is known of the version, whoever made it. It only rises. */
  update_last_change(last_change?: unknown, date?: unknown): void {
    const { newest } = this.of_root();
    newest.last_change = Math.max(newest.last_change, to_number(last_change));
    newest.last_change_date = Math.max(newest.last_change_date, to_number(date));
    for (const [name, value] of Object.entries(newest)) {
      const known = this._root._child(name);
      if (value > to_number(known.cache)) known._set_on_parent(value);
    }
  }

  // Saving

  post_set_processing(value: StoredJSON, metadata: WriteMetadata, key: Key): void {
    if (this._save_to_server) save(this, value, metadata, key);
    else {
      this.get_local_changes().push({ body: value, path_array: this.path_array() });
      key.turn();
    }
  }
  get_local_changes(): LocalChange[] {
    return this.of_root().local_changes;
  }
  get_local_changes_session(): string {
    return this.of_root().local_changes_session;
  }
  /** Keeps those that were made since the given ones were read. */
  reset_local_changes(saved = this.get_local_changes().length): void {
    const tree = this.of_root();
    tree.local_changes = tree.local_changes.slice(saved);
    tree.local_changes_session = UUID();
  }

  // The index

  get_indexer_box() {
    return get_indexer_box(this);
  }
  run_indexers(delay?: number): void {
    run_indexers(this, delay);
  }
  register_indexer(name: string, indexer: Indexer, skip?: boolean): void {
    if (!skip) register_indexer(this, name, indexer);
  }
}
