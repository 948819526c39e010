import * as k_object from '@/u/shared/k_object';
import { DependencyClass } from './dependency_new';
import { ensure_ready, MakeSwitch, PromiseClass, type Switch, WaitFor } from './k_async_new';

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

export function Box<T>(initial: T, not_ready?: boolean): Box<T> {
  const box = new BoxClass(initial);
  if (not_ready === true) box.not_ready();
  const access = ((value?: T, mark_not_ready?: boolean) => {
    if (mark_not_ready === true) box.not_ready();
    else if (value === undefined) return box.get();
    else box.set(value);
    return undefined;
  }) as Box<T>;
  access.set = (value) => box.set(value);
  access.get = () => box.get();
  access.dangerously_peek = () => box.dangerously_peek();
  access.to_promise = () => box.to_promise();
  return access;
}
