import { describe } from './describe';
import { Block } from './k_fiber';
import { TransientKeyList } from './key_list';
import { KeyBase, type Listener } from './keys';
import { run_outside } from './reactive_state';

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
