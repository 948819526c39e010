import { log } from '@/logger';
import type { Handler } from './handler';
import type { InvalidationLevel, Subscriber } from './reactive_state_new';

// Whoever fails on hearing of a change is logged, and never keeps the others from hearing of it.

export function tell(sub: Subscriber, level: InvalidationLevel): void {
  try {
    sub._invalidate(level);
  } catch (failure) {
    log(failure);
  }
}

export function call<T>(listener: Handler<T>, argument: T): void {
  try {
    listener(argument);
  } catch (failure) {
    log(failure);
  }
}
