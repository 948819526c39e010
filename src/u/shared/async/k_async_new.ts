// Gives keys their `to_promise`.
import './promise';

export { KeyList, MakeKeyList, TransientKeyList } from './key_list';
export {
  FakeKey,
  Key,
  KeyBase,
  type Listener,
  MakeKey,
  MakeSwitch,
  Switch,
  timeout_warning,
} from './keys';
export {
  ensure_ready,
  misses_something,
  run_without_catching_not_ready,
  throw_not_ready,
} from './not_ready';
export {
  type Inspection,
  Promise,
  PromiseClass,
  promise_array,
  timeout_promise,
} from './promise';
export { retry, retry_on_match } from './retry';
export { SyncWait, WaitFor } from './wait_for';
