import { error, info, log, warn } from '@/logger';
import { NotReadyError, UnexpectedError } from '@/u/shared/errors';
import { is_edit_mode, running_test } from '@/u/shared/run_environment';
import { Dependency, type DependencyClass } from './dependency_new';
import { describe } from './describe';
import { Block, Fiber } from './k_fiber';
import { ReactiveGlobalState, run_outside } from './reactive_state_new';

export type Name = string | (() => string);

/** Told when a key that it listens to turns on or off, or dies without a change. */
export interface Listener {
  id(): number;
  notify(key: KeyBase): void;
  notify_dead(key: KeyBase): void;
}

const MANY_LISTENERS = 10000;
/** Milliseconds; a timer set for longer fires at once. */
export const LONGEST_TIMER = 2 ** 31 - 1;
let next_id = 0;

/**
 * Something to wait for. It is turned while what it stands for is ready, and dead once that can't
 * change any more; a dead key is always turned.
 */
export abstract class KeyBase {
  private _id?: number;
  private listeners?: Map<number, Listener>;
  private dependency?: DependencyClass;

  abstract is_turned(): boolean;
  abstract is_dead(): boolean;
  /** Milliseconds until the key should turn; negative once it is late. */
  abstract max_expected_time(): number | undefined;

  id(): number {
    this._id ??= next_id++;
    return this._id;
  }

  /** Tells the listener of later changes, not of the present state. */
  listen(listener: Listener): void {
    this.listeners ??= new Map();
    if (this.listeners.has(listener.id())) return;
    this.listeners.set(listener.id(), listener);
    if (this.listeners.size !== MANY_LISTENERS) return;
    if (is_edit_mode() && !globalThis.current_user_is_admin) return;
    warn(`Listener count at ${MANY_LISTENERS}`, { key: this.toString() });
  }

  unlisten(listener: Listener): void {
    this.listeners?.delete(listener.id());
  }

  /** Invalidated when the key turns: a computation that waits for the key registers with it. */
  turned_dependency(): DependencyClass {
    this.dependency ??= Dependency();
    return this.dependency;
  }

  protected _was_updated(): void {
    this.tell((listener) => listener.notify(this));
    if (this.is_turned()) this.dependency?.invalidate();
    if (this.is_dead()) this.forget();
  }

  protected _update_dead(): void {
    if (!this.is_dead()) throw new UnexpectedError('not dead');
    this.tell((listener) => listener.notify_dead(this));
    this.forget();
  }

  /** Reaches those who listened when it began and still do, whatever the others do or throw. */
  private tell(notify: (listener: Listener) => void): void {
    if (!this.listeners?.size) return;
    const present = [...this.listeners].sort(([a], [b]) => a - b);
    for (const [id, listener] of present) {
      if (this.listeners?.get(id) !== listener) continue;
      try {
        notify(listener);
      } catch (failure) {
        log(failure);
      }
    }
  }

  private forget(): void {
    this.listeners = undefined;
    this.dependency = undefined;
  }

  toString(): string {
    return `KeyBase of type ${this.constructor.name}`;
  }
}

/** Turns once. */
export class Key extends KeyBase {
  readonly timeout_seconds: number | null | undefined;
  readonly name: Name | null | undefined;
  /** When it should be turned, in milliseconds since the epoch. */
  readonly end_time?: number;
  private turned = false;
  private cancel_warning?: () => void;

  constructor(timeout_seconds?: number | null, name?: Name | null, on_timeout?: () => void) {
    super();
    this.timeout_seconds = timeout_seconds;
    this.name = name;
    if (timeout_seconds && timeout_seconds !== Infinity) {
      this.end_time = Date.now() + timeout_seconds * 1000;
      this.cancel_warning = timeout_warning(name, timeout_seconds, on_timeout);
    }
  }

  is_turned(): boolean {
    return this.turned;
  }

  is_dead(): boolean {
    return this.turned;
  }

  max_expected_time(): number | undefined {
    if (this.turned) return undefined;
    if (this.timeout_seconds === Infinity) return Infinity;
    return this.end_time === undefined ? undefined : this.end_time - Date.now();
  }

  turn(): void {
    if (this.turned) return;
    this.turned = true;
    this._was_updated();
    this.cancel_warning?.();
  }

  override toString(): string {
    return this.name == null ? 'Anonymous Key' : `Key ${text_of(this.name)}`;
  }
}

/** Turns on and off until it is destroyed, which leaves it on. */
export class Switch extends KeyBase {
  readonly name: string | null | undefined;
  private turned = false;
  private destroyed = false;

  constructor(name?: string | null) {
    super();
    this.name = name;
  }

  is_turned(): boolean {
    return this.turned;
  }

  is_dead(): boolean {
    return this.destroyed;
  }

  max_expected_time(): undefined {}

  turn_off(): void {
    if (!this.turned) return;
    if (this.destroyed) throw new UnexpectedError('cannot turn off a destroyed switch');
    this.turned = false;
    this._was_updated();
  }

  turn_on(): void {
    if (this.turned) return;
    this.turned = true;
    this._was_updated();
  }

  destroy(): void {
    this.destroyed = true;
    if (this.turned) this._update_dead();
    else this.turn_on();
  }

  override toString(): string {
    return this.name ? `Switch ${this.name}` : 'Anonymous Switch';
  }
}

/**
 * Turned while every member is. A transient list serves one wait: it takes in only what isn't
 * turned yet, and lets go of a member as soon as that turns.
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
    for (const { key } of this.members.values()) key.unlisten(this);
    this.members.clear();
    this.unturned = 0;
  }

  protected override _was_updated(): void {
    if (this.turned_before_batch === undefined) super._was_updated();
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
    const times = this.get().flatMap((key) => key.max_expected_time() || []);
    return times.length ? Math.min(...times) : undefined;
  }

  add_key(key: KeyBase): void {
    if (this.destroyed) throw new UnexpectedError('cannot add key to a destroyed list');
    const turned = key.is_turned();
    if (key.is_dead() || this.members.has(key.id()) || (turned && this.transient)) return;
    this.members.set(key.id(), { key, turned });
    key.listen(this);
    if (!turned) this.count_unturned(1);
  }

  notify(key: KeyBase): void {
    const member = this.members.get(key.id());
    if (!member) return;
    const turned = key.is_turned();
    if (key.is_dead() || (turned && this.transient)) {
      this.members.delete(key.id());
      key.unlisten(this);
    }
    if (turned === member.turned) return;
    member.turned = turned;
    this.count_unturned(turned ? -1 : 1);
  }

  notify_dead(key: KeyBase): void {
    this.notify(key);
  }

  private count_unturned(change: 1 | -1): void {
    this.unturned += change;
    if (this.unturned === (change === 1 ? 1 : 0)) this._was_updated();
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
    const waiting = this.get().filter((key) => !key.is_turned());
    return `[KeyList(${this.members.size}) ${waiting.map(with_lateness).join(', ')} ]`;
  }

  destroy(): void {
    this.destroyed = true;
    const turned = this.is_turned();
    this.remove_all();
    if (turned) this._update_dead();
    else this._was_updated();
  }
}

function with_lateness(key: KeyBase): string {
  const late = key instanceof Key && key.end_time !== undefined && key.end_time < Date.now();
  return late ? `${key} timed out after ${key.timeout_seconds} seconds` : key.toString();
}

/** Calls back once, when the key that it listens to turns. */
class Waiter extends KeyBase implements Listener {
  private callback: (() => void) | undefined;

  constructor(callback: () => void) {
    super();
    this.callback = callback;
  }

  is_dead(): boolean {
    return !this.callback;
  }

  is_turned(): boolean {
    return !this.callback;
  }

  max_expected_time(): undefined {}

  notify(): void {
    const callback = this.callback;
    this.callback = undefined;
    if (callback) run_outside(callback);
  }

  notify_dead(): void {}

  override toString(): string {
    return `Waiter {${describe(this.callback)}...}`;
  }
}

/** Without a timeout in seconds the key may stay unturned for ever, and nothing reports it. */
export function MakeKey(
  timeout_seconds?: number | null,
  name?: Name | null,
  on_timeout?: () => void,
): Key {
  if (!name) {
    error(
      "anonymous key created: please name it: k_async.MakeKey(null, 'my name') or k_async.MakeKey(timeout, 'my name')",
    );
  }
  return new Key(timeout_seconds, name, on_timeout);
}

export function MakeSwitch(timeout?: number | null, name?: string | null): Switch {
  if (!name) error('anonymous switch created: please name it');
  if (timeout) throw new UnexpectedError('switch timeout not implemented');
  return new Switch(name);
}

export const MakeKeyList = (keys: Iterable<KeyBase> = []) => new KeyList(keys);
export const TransientKeyList = (keys: Iterable<KeyBase>) => new KeyList(keys, true);

let fake_key: Key | undefined;

/** The one key that is always turned. */
export function FakeKey(): Key {
  if (!fake_key) {
    fake_key = MakeKey(null, 'fake_key');
    fake_key.turn();
  }
  return fake_key;
}

type Keys = KeyBase | readonly KeyBase[];

/**
 * Calls back once all the keys are turned: at once when they are, else from within the call that
 * turns the last of them.
 */
export function WaitFor(...keys_and_callback: [...Keys[], (() => void) | null | undefined]): void {
  const callback = keys_and_callback.pop() as (() => void) | null | undefined;
  if (!callback) return;
  const list = TransientKeyList((keys_and_callback as Keys[]).flat() as KeyBase[]);
  if (list.is_turned()) callback();
  else list.listen(new Waiter(callback));
}

/** Holds the current server fiber until all the keys are turned. */
export function SyncWait(...keys: KeyBase[]): void {
  const list = TransientKeyList(keys);
  if (list.is_turned()) return;
  const block = Block(list.toString());
  WaitFor(list, () => block.success());
  block.wait();
}

/**
 * Whether the key is turned. When it isn't, the computation that runs now will run again as soon
 * as it is: the key is either left with the collector of that computation, and the answer is
 * false, or it is thrown.
 */
export function ensure_ready(key: KeyBase, may_collect = true): boolean {
  if (key.is_turned()) return true;
  if (Fiber && !running_test()) {
    SyncWait(key);
    return true;
  }
  throw_not_ready(key, may_collect);
  return false;
}

let collecting = true;

export function throw_not_ready(key: KeyBase, may_collect = true): void {
  const catcher = ReactiveGlobalState.CurrentNotReadyCatcher;
  if (!(may_collect && collecting && catcher)) throw new NotReadyError(key);
  catcher.push(key);
}

/** For code that must stop at a value still loading, and not go on without it. */
export function run_without_catching_not_ready(fn: () => unknown): void {
  const outer = collecting;
  collecting = false;
  try {
    fn();
  } finally {
    collecting = outer;
  }
}

/** Reports a wait that lasts too long; the result cancels the report. */
export function timeout_warning(
  name: Name | null | undefined,
  wait_seconds?: number | null,
  on_timeout?: () => void,
): () => void {
  const seconds = wait_seconds ?? 40;
  const report_late = () => {
    info('Key failed to return after timeout', { wait_seconds: seconds, name: text_of(name) });
    on_timeout?.();
  };
  const timer = setTimeout(report_late, Math.min(seconds * 1000, LONGEST_TIMER));
  return () => clearTimeout(timer);
}

const text_of = (name: Name | null | undefined) => (typeof name === 'function' ? name() : name);
