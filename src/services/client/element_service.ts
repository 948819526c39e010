import { EventEmitter } from 'eventemitter3';
import type { AuthorValue } from '@/lang/contracts/values';
import { MakeKey } from '@/u/shared/async/k_async';

export interface ReadyChecker {
  /** Whether an element, and all below it, counts as loaded whatever it waits for. */
  shouldSkip(instance: AuthorValue, entire: boolean): boolean;
}

export function initialize(): void {}

/** Owns the page that a web page shows, and tells whether a view has loaded. */
export class ElementService extends EventEmitter {
  /** Turned once the app has drawn. */
  readonly ready_key = MakeKey(null, 'ElementService ready');
  readonly ready_checker: ReadyChecker;

  constructor(ready_checker: ReadyChecker) {
    super();
    this.ready_checker = ready_checker;
  }

  /** Nothing on a phone, where the native bridge knows the view that has focus. */
  get_page(): AuthorValue {
    return undefined;
  }

  /** Reactive: a computation that reads it runs again when the answer changes. */
  page_done_loading(_instance: AuthorValue, _entire?: boolean): boolean {
    this.ready_key.turned_dependency().register();
    return this.ready_key.is_turned();
  }
}
