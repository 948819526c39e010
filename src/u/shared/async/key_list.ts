import { UnexpectedError } from '@/u/shared/errors';
import { Key, KeyBase, type Listener, MakeKey, type Name } from './keys';

/**
 * Turned while every member is. A transient list serves one wait: it takes in only what isn't
 * turned yet, and lets go of a member as soon as that turns.
 *
 * A list may hold lists, in a chain that is longer than the stack is deep: nothing here calls the
 * same operation of a member list.
 */
export class KeyList extends KeyBase implements Listener {
  /** By id, each with its state as last counted: changes may be reported out of order. */
  private readonly members = new Map<number, { key: KeyBase; turned: boolean }>();
  private readonly transient: boolean;
  private unturned = 0;
  private destroyed = false;
  private turned_before_batch?: boolean;

  constructor(keys: Iterable<KeyBase>, transient = false) {
    super();
    this.transient = transient;
    for (const key of keys) this.add_key(key);
  }

  is_turned(): boolean {
    return this.unturned === 0;
  }

  is_dead(): boolean {
    return this.destroyed;
  }

  make_transient(): KeyList {
    return new KeyList(this.get(), true);
  }

  /** Without a notification: for use inside a batch, which reports the outcome. */
  remove_all(): void {
    if (!this.members.size) return;
    for (const { key } of this.members.values()) key.unlisten(this);
    this.members.clear();
    this.unturned = 0;
  }

  protected override _was_updated(): void {
    if (!this.in_batch()) super._was_updated();
  }

  private in_batch(): boolean {
    return this.turned_before_batch !== undefined;
  }

  /** Holds notifications back until `notify_batch`, which sends one if the state has changed. */
  batch_notifications(): void {
    this.turned_before_batch = this.is_turned();
  }

  notify_batch(): void {
    const before = this.turned_before_batch;
    if (before === undefined) throw new UnexpectedError('batch_notification not called');
    this.turned_before_batch = undefined;
    if (this.is_turned() !== before) this._was_updated();
  }

  max_expected_time(): number | undefined {
    let earliest: number | undefined;
    // The set grows by the members of the lists that are met.
    const keys = new Set<KeyBase>([this]);
    for (const key of keys) {
      if (key instanceof KeyList) for (const member of key.members.values()) keys.add(member.key);
      else {
        const time = key.max_expected_time();
        if (time) earliest = Math.min(time, earliest ?? time);
      }
    }
    return earliest;
  }

  add_key(key: KeyBase): void {
    if (this.destroyed) throw new UnexpectedError('cannot add key to a destroyed list');
    const turned = key.is_turned();
    if (key.is_dead() || this.members.has(key.id()) || (turned && this.transient)) return;
    this.members.set(key.id(), { key, turned });
    key.listen(this);
    if (!turned && ++this.unturned === 1) this._was_updated();
  }

  notify(key: KeyBase): KeyList | undefined {
    const member = this.members.get(key.id());
    if (!member) return undefined;
    const turned = key.is_turned();
    if (key.is_dead() || (turned && this.transient)) {
      this.members.delete(key.id());
      key.unlisten(this);
    }
    if (turned === member.turned) return undefined;
    member.turned = turned;
    this.unturned += turned ? -1 : 1;
    const has_changed = this.unturned === (turned ? 0 : 1);
    return has_changed && !this.in_batch() ? this : undefined;
  }

  notify_dead(key: KeyBase): KeyList | undefined {
    return this.notify(key);
  }

  add_promise(promise: { ready_key(): KeyBase }): void {
    this.add_key(promise.ready_key());
  }

  make(timeout_seconds?: number | null, name?: Name | null, on_timeout?: () => void): Key {
    const key = MakeKey(timeout_seconds, name, on_timeout);
    this.add_key(key);
    return key;
  }

  get(): KeyBase[] {
    return [...this.members.values()].map(({ key }) => key).sort((a, b) => a.id() - b.id());
  }

  override toString(): string {
    const text: string[] = [];
    const named = new Set<KeyBase>();
    const left: (KeyBase | string)[] = [this];
    for (let part = left.pop(); part !== undefined; part = left.pop()) {
      if (!(part instanceof KeyList)) text.push(String(part));
      else if (named.has(part)) text.push(`[KeyList(${part.members.size}) ... ]`);
      else {
        named.add(part);
        left.push(...part.parts().reverse());
      }
    }
    return text.join('');
  }

  /** The list's text, in which the members themselves stand for theirs. */
  private parts(): (KeyBase | string)[] {
    const waiting = this.get().filter((key) => !key.is_turned());
    const named = waiting.flatMap((key, at) => [at ? ', ' : '', key, lateness(key)]);
    return [`[KeyList(${this.members.size}) `, ...named, ' ]'];
  }

  destroy(): void {
    this.destroyed = true;
    const turned = this.is_turned();
    this.remove_all();
    if (turned) this._update_dead();
    else this._was_updated();
  }
}

function lateness(key: KeyBase): string {
  const late = key instanceof Key && key.end_time !== undefined && key.end_time < Date.now();
  return late ? ` timed out after ${key.timeout_seconds} seconds` : '';
}

export const MakeKeyList = (keys: Iterable<KeyBase> = []) => new KeyList(keys);
export const TransientKeyList = (keys: Iterable<KeyBase>) => new KeyList(keys, true);
