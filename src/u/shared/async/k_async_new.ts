// Gives keys their `to_promise`.
import './promise';

export {
  ensure_ready,
  FakeKey,
  Key,
  KeyBase,
  KeyList,
  type Listener,
  MakeKey,
  MakeKeyList,
  MakeSwitch,
  run_without_catching_not_ready,
  Switch,
  SyncWait,
  TransientKeyList,
  throw_not_ready,
  timeout_warning,
  WaitFor,
} from './keys';
export {
  type Inspection,
  Promise,
  PromiseClass,
  promise_array,
  timeout_promise,
} from './promise';
export { retry, retry_on_match } from './retry';
