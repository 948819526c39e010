import { enable_new_autorun } from './enable_new_autorun';
import * as older from './k_async_legacy';
import * as newer from './k_async_new';

export type * from './k_async_new';

/** For web pages: the members of the core that the page runs on. */
export const {
  ensure_ready,
  FakeKey,
  Key,
  KeyBase,
  KeyList,
  MakeKey,
  MakeKeyList,
  MakeSwitch,
  misses_something,
  Promise: promise_of,
  PromiseClass,
  promise_array,
  retry,
  retry_on_match,
  run_without_catching_not_ready,
  Switch,
  SyncWait,
  throw_not_ready,
  timeout_promise,
  timeout_warning,
  TransientKeyList,
  WaitFor,
} = enable_new_autorun ? newer : (older as unknown as typeof newer);
export { promise_of as Promise };
