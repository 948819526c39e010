import { error, info, log, warn } from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import { is_edit_mode } from '@/u/shared/run_environment';
import { Dependency, type DependencyClass } from './dependency';

export type Name = string | (() => string);

/**
 * Told when a key that it listens to turns on or off, or dies without a change. A listener that is
 * a key itself, and changes by that, is the answer: its own listeners are told next.
 */
export interface Listener {
  id(): number;
  notify(key: KeyBase): unknown;
  notify_dead(key: KeyBase): unknown;
}

/** A key that has changed, with those who still have to hear of it, the next one last. */
interface Change {
  key: KeyBase;
  message: 'notify' | 'notify_dead';
  present: Listener[];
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
    KeyBase.spread(this.change('notify'));
  }

  protected _update_dead(): void {
    if (!this.is_dead()) throw new UnexpectedError('not dead');
    KeyBase.spread(this.change('notify_dead'));
  }

  /**
   * Computations come first, and are only marked: so the one that waits for a key is queued before
   * those that wait for it, and what a listener reads is up to date.
   */
  private change(message: Change['message']): Change {
    if (message === 'notify' && this.is_turned()) this.dependency?.invalidate();
    const present = this.listeners ? [...this.listeners.values()] : [];
    if (present.length > 1) present.sort((a, b) => b.id() - a.id());
    return { key: this, message, present };
  }

  /**
   * Tells who listened when the change came and still does, whatever the others do or throw. Key
   * lists may form a chain that is longer than the stack is deep, so the way back is a list, too.
   */
  private static spread(first: Change): void {
    const path = [first];
    for (let change = path.at(-1); change; change = path.at(-1)) {
      const { key, message, present } = change;
      const listener = present.pop();
      if (!listener) {
        if (key.is_dead()) key.forget();
        path.pop();
      } else if (key.listeners?.get(listener.id()) === listener) {
        try {
          const changed = listener[message](key);
          if (changed instanceof KeyBase) path.push(changed.change('notify'));
        } catch (failure) {
          log(failure);
        }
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

let fake_key: Key | undefined;

/** The one key that is always turned. */
export function FakeKey(): Key {
  if (!fake_key) {
    fake_key = MakeKey(null, 'fake_key');
    fake_key.turn();
  }
  return fake_key;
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
