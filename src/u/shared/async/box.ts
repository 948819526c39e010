import * as k_object from '@/u/shared/k_object';
import { DependencyClass } from './dependency';
import { ensure_ready, MakeSwitch, PromiseClass, type Switch, WaitFor } from './k_async';

/** A value that computations read, and that makes them run again when it is set to another one. */
export class BoxClass<T> extends DependencyClass {
  state: T;
  is_not_ready = false;
  /** Off while the box is not ready. */
  not_ready_switch: Switch | undefined = undefined;

  constructor(initial: T) {
    super();
    this.state = initial;
  }

  not_ready(): void {
    this.is_not_ready = true;
    this.not_ready_switch ??= MakeSwitch(null, 'autorun.Box not_ready_switch');
    this.not_ready_switch.turn_off();
  }

  get(): T {
    if (this.is_not_ready) ensure_ready(this.not_ready_switch as Switch);
    this.register();
    return this.state;
  }

  /** Makes the box ready, also when the value is the one that it has. */
  set(value: T): void {
    if (!k_object.compare(value, this.state)) {
      this.state = value;
      this.invalidate();
    }
    if (!this.is_not_ready) return;
    this.is_not_ready = false;
    this.not_ready_switch?.turn_on();
  }

  dangerously_peek(): T {
    return this.state;
  }

  to_promise(): PromiseClass<T> {
    const promise = new PromiseClass<T>(undefined, this.not_ready_switch ?? 'autorun.Box');
    if (!this.is_not_ready) promise.resolve(this.state);
    else WaitFor(this.not_ready_switch as Switch, () => promise.resolve(this.state));
    return promise;
  }
}

export interface Box<T> {
  /** Reads; given a value, sets it; given `true` as the second argument, marks it not ready. */
  (): T;
  (value: T | null | undefined, not_ready?: boolean): T | undefined;
  /** Sets any value, also an absent one. */
  set(value: T): void;
  get(): T;
  /** Reads without being told of changes, and whether the value is ready or not. */
  dangerously_peek(): T;
  to_promise(): PromiseClass<T>;
}

/** As the second argument of an accessor: the answer is the box behind it. */
const BOX = Symbol('box');

function access<T>(this: BoxClass<T>, value?: T, not_ready?: unknown): unknown {
  if (not_ready === BOX) return this;
  if (not_ready === true) this.not_ready();
  else if (value === undefined) return this.get();
  else this.set(value);
  return undefined;
}

type Accessor = (value: undefined, box: typeof BOX) => BoxClass<unknown>;
const member = <K extends 'set' | 'get' | 'dangerously_peek' | 'to_promise'>(name: K) => ({
  get(this: Accessor) {
    const box = this(undefined, BOX);
    return box[name].bind(box);
  },
});

/** Bound functions inherit what the one behind them inherits, so that members cost a box nothing. */
const members = Object.create(Function.prototype, {
  set: member('set'),
  get: member('get'),
  dangerously_peek: member('dangerously_peek'),
  to_promise: member('to_promise'),
});
Object.setPrototypeOf(access, members);

/** Whoever needs no function takes a `BoxClass`, which is half as large. */
export function Box<T>(initial: T, not_ready?: boolean): Box<T> {
  const box = new BoxClass(initial);
  if (not_ready === true) box.not_ready();
  const accessor = access.bind(box as BoxClass<unknown>);
  // The phones' engine lets them inherit from functions at large.
  if (Object.getPrototypeOf(accessor) !== members) Object.setPrototypeOf(accessor, members);
  return accessor as Box<T>;
}
