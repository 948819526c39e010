import { warn } from '@/logger';
import { get_all_keys, local_storage_get, local_storage_put } from '@/u/client_storage';
import { remove_entry } from '@/u/client_storage/entries';
import { with_room } from './make_room';

const DELAY_MS = 200;

/**
 * The device's store, written a moment later: it would hold up whoever reads a list now, and much of
 * it is written several times in a row. What it holds are copies: a store that is full costs nothing else.
 */
export class DelayedStore {
  private readonly changes = new Map<string, () => unknown>();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly lost?: () => void;

  /** With `lost` it holds what nobody else has: the copies make room for it, and a loss is told. */
  constructor(lost?: () => void) {
    this.lost = lost;
  }

  keys(): string[] {
    return get_all_keys() ?? [];
  }
  /** Null for what is not there or can't be read. */
  read<T>(key: string): T | null {
    const change = this.changes.get(key);
    return (change ? change() : local_storage_get(key, true)) as T | null;
  }
  /** Asked for the value when it is written: null removes the entry, nothing leaves it. */
  write(key: string, value: () => unknown): void {
    this.changes.set(key, value);
    this.timer ??= setTimeout(() => this.write_now(), DELAY_MS);
  }
  remove(key: string): void {
    this.write(key, () => null);
  }

  /** What waits is not written any more. */
  forget(): void {
    this.changes.clear();
  }
  write_now(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const changes = [...this.changes];
    this.changes.clear();
    const put = (key: string, data: unknown) => local_storage_put(key, data, false, false, true);
    let failed: unknown;
    for (const [key, value] of changes) {
      try {
        const data = value();
        if (data === null) remove_entry(key);
        else if (data !== undefined && this.lost) with_room(() => put(key, data));
        else if (data !== undefined) put(key, data);
      } catch (failure) {
        failed ??= failure;
      }
    }
    if (!failed) return;
    warn('Failed to write to local storage', { err: failed });
    this.lost?.();
  }
}
