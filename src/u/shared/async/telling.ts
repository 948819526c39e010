import { log } from '@/logger';
import { ensure_kestro_error } from '@/u/shared/errors';
import type { Handler } from './handler';
import type { InvalidationLevel, Subscriber } from './reactive_state_new';

// Whoever fails on hearing of a change is logged, and never keeps the others from hearing of it.

export function report(failure: unknown): void {
  log(ensure_kestro_error(failure));
}

export function tell(sub: Subscriber, level: InvalidationLevel): void {
  try {
    sub._invalidate(level);
  } catch (failure) {
    report(failure);
  }
}

export function call<T>(listener: Handler<T>, argument: T): void {
  try {
    listener(argument);
  } catch (failure) {
    report(failure);
  }
}
