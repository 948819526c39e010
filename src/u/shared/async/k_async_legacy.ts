import * as common from './k_async_new';
import { ReactiveGlobalState, type Reader } from './reactive_state_legacy';

// Keys and promises are those of the newer core. The selectors give them this core's state and sources.
export * from './k_async_new';

/** Without batches: whoever listens hears of each change. */
export class KeyList extends common.KeyList {
  override remove_all(): void {
    const was_turned = this.is_turned();
    super.remove_all();
    if (!was_turned) this._was_updated();
  }
}
export const MakeKeyList = (keys: Iterable<common.KeyBase> = []) => new KeyList(keys);
export const TransientKeyList = (keys: Iterable<common.KeyBase>) => new KeyList(keys, true);

declare module './keys' {
  interface KeyBase {
    /** On the older core: whether the reader runs again when the key turns. */
    is_registered(reader?: Reader | null): boolean;
  }
}

common.KeyBase.prototype.is_registered = function (reader = ReactiveGlobalState.CurrentAutoRun) {
  const source = this.turned_dependency() as unknown as { is_registered(reader: unknown): boolean };
  return source.is_registered(reader);
};
