import { EventEmitter } from 'eventemitter3';
import { ELEMENT_INSTANCE_DEHYDRATE } from '@/constants/hydration';
import { ElementInstance } from '@/core/element_instance';
import * as value_registry from '@/db/values/value_registry';
import { Watcher } from '@/u/shared/async/autorun';
import { type KeyBase, MakeKey, WaitFor } from '@/u/shared/async/k_async';
import { run_outside } from '@/u/shared/async/reactive_state';

export interface ReadyChecker {
  /** Whether an element, and all below it, counts as loaded whatever it waits for. */
  shouldSkip(instance: ElementInstance, entire: boolean): boolean;
}

/** Milliseconds from what a view has waited for to the next look: it may go on loading. */
const TIME_TO_SETTLE = 100;

/** Texts that name an element instance are read back as the instance. */
export function initialize(): void {
  value_registry.add(ELEMENT_INSTANCE_DEHYDRATE, ElementInstance);
}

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
  get_page(): ElementInstance | undefined {
    return undefined;
  }

  /**
   * Whether the view of that root instance has loaded: for good, once it has. Reactive: a computation
   * that reads it runs again when the answer changes.
   */
  page_done_loading(instance: ElementInstance | null | undefined, entire = false): boolean {
    if (!instance) return false;
    const answer = this._loading_key(entire);
    run_outside(() => {
      if (instance.state(answer) !== undefined) return;
      instance.state(answer, false);
      this._check_if_page_is_done(instance, entire, true);
    });
    return instance.state(answer);
  }

  on_page_done_loading(entire: boolean, callback: () => void): void {
    const watcher = Watcher(() => this.page_done_loading(this.get_page(), entire));
    watcher.once_condition(true, () => {
      watcher.destroy();
      callback();
    });
  }

  _loading_key(entire: boolean): string {
    return entire ? 'page_done_loading_entire' : 'page_done_loading';
  }

  _check_if_page_is_done(instance: ElementInstance, entire: boolean, first = false): boolean {
    const keys = [this.ready_key, instance.get_skeleton_ready_key()];
    if (first && keys.every((key) => key.is_turned())) return this.check(instance, entire);
    // The timer ends with the view.
    WaitFor(keys, () => {
      if (instance.destroy_started()) return;
      instance.setTimeout(() => this.check(instance, entire), TIME_TO_SETTLE);
    });
    return false;
  }

  private check(instance: ElementInstance, entire: boolean): boolean {
    const awaited = this.find_loading(instance, entire);
    if (awaited) WaitFor(awaited, () => this._check_if_page_is_done(instance, entire));
    else instance.state(this._loading_key(entire), true);
    return !awaited;
  }

  /** What the first element that is still loading waits for. */
  private find_loading(instance: ElementInstance, entire: boolean): KeyBase | undefined {
    if (instance.destroy_started() || this.ready_checker.shouldSkip(instance, entire)) {
      return undefined;
    }
    for (const watcher of Object.values(instance._watchers ?? {})) {
      const outcome = watcher.get_current_status();
      if (outcome.status === 'not_ready' && outcome.ready_keys) return outcome.ready_keys;
    }
    if (instance.is_ready && !instance.element.can_have_children()) return undefined;
    const drawn = instance.get_children_drawn_key();
    if (!drawn.is_turned()) return drawn;
    for (const child of instance.current_children) {
      const awaited = this.find_loading(child, entire);
      if (awaited) return awaited;
    }
    return undefined;
  }
}
