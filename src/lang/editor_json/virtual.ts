import type { StoredJSON } from '@/lang/contracts/values';
import { FakeKey, type Key, type KeyBase } from '@/u/shared/async/k_async';
import { is_record } from '@/u/shared/k_object';
import { EditorJSONBase } from './base';
import type { WriteMetadata } from './set';

/** A place in a tree of its own, which is neither loaded nor saved: for what is tried out. */
export class VirtualEditorNode extends EditorJSONBase {
  constructor(parent: VirtualEditorNode | null = null, name = '') {
    super(parent, name);
    if (!parent) this.wait_for_ids();
    this._update(null);
  }

  protected make_child(name: string): VirtualEditorNode {
    return new VirtualEditorNode(this, name);
  }
  appname(): string {
    return undefined as unknown as string;
  }
  app_version(): string {
    return undefined as unknown as string;
  }
  fetch(): void {}
  get_uids_ready_key(): KeyBase {
    return FakeKey();
  }
  /** Entry by entry, so that each place below has its own. */
  override _set(value: StoredJSON): void {
    if (!is_record(value)) super._set(value);
    else for (const [key, member] of Object.entries(value)) this._child(key)._set(member);
  }
  post_set_processing(_value: StoredJSON, _metadata: WriteMetadata, key: Key): void {
    key.turn();
  }
  run_indexers(): void {}
  register_indexer(): void {}

  override toString(): string {
    return `VirtualEditorJSON<${this._path()}>`;
  }
  toUniqueString(): string {
    return this.toString();
  }
  path_cache(): string {
    return this.toString();
  }
}
