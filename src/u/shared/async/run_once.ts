import { clean_stack } from '@/shared/clean_args';
import {
  ensure_kestro_error,
  type KestroError,
  NotReadyError,
  UnexpectedError,
  UserError,
} from '@/u/shared/errors';
import { inspect } from '@/u/shared/inspect';
import { on_native_app } from '@/u/shared/run_environment';
import type { Status } from './autorun_class';
import { describe } from './describe';
import type { Handler } from './handler';
import { type KeyBase, MakeKey, MakeKeyList, PromiseClass } from './k_async';
import { ReactiveGlobalState, run_for } from './reactive_state';
import { TimeLimit } from './visible_time';

/** Milliseconds between looks at the time limit: awaited keys may come with a limit of their own. */
const CHECK_EVERY = 10000;

/** What is asked of the watcher of either core. */
interface OnceWatcher<T> {
  once_value(listener: Handler<T>): void;
  once_error(listener: Handler<KestroError>): void;
  get_current_status(): Status<T>;
  max_expected_time(): number | null | undefined;
  stop_track_scheduling(): void;
  destroy(): void;
  readonly _debug_turned_key: KeyBase | undefined;
  readonly _dirty: boolean;
}
type Watch = <T>(fn: () => T) => OnceWatcher<T>;

/** Turned while no call of `run_once` waits, but for the untracked ones. */
export const no_outstanding_run_once = MakeKeyList();

/**
 * Gives code outside all computations the first value of a function that may read values still
 * loading. Once it gave a value it never runs again.
 */
export const make_run_once = (watch: Watch) =>
  function run_once<T>(
    timeout_seconds: number,
    fn: () => T,
    callback?: ((error: KestroError | null, value?: T) => void) | null,
    untracked = false,
    only_visible_time = false,
  ): PromiseClass<T> {
    if (typeof timeout_seconds !== 'number') {
      throw new UnexpectedError('calling run_once with non-numeric value for timeout_seconds');
    }
    const at_once = attempt(fn);
    if (at_once) {
      if (callback) at_once.callback(callback);
      return at_once;
    }
    const source = describe(fn);
    const promise = new PromiseClass<T>(undefined, `Running once: ${source}`);
    const run_key = MakeKey(timeout_seconds + 5, `run once: ${source}`);
    if (!untracked) no_outstanding_run_once.add_key(run_key);
    const watcher = watch(fn);
    if (untracked) watcher.stop_track_scheduling();
    const page = only_visible_time && !on_native_app() ? globalThis.document : undefined;
    const limit = new TimeLimit(timeout_seconds * 1000, page);
    let next_check: ReturnType<typeof setTimeout> | undefined;

    function end(): void {
      if (run_key.is_turned()) console.error('Watcher for run_once was not destroyed immediately');
      run_key.turn();
      watcher.destroy();
      limit.stop();
      clearTimeout(next_check);
    }

    function check_time(): void {
      if (run_key.is_turned()) return;
      const remaining = watcher.max_expected_time() ?? limit.remaining();
      if (remaining >= 0) {
        // A key that is due at this very moment tells no time, so the next look comes after it.
        next_check = setTimeout(check_time, Math.min(CHECK_EVERY, remaining + 1));
        return;
      }
      const waiting_on = describe_wait(watcher);
      const data = { timeout_seconds, fn_source: source, waiting_on };
      end();
      promise.reject(
        ReactiveGlobalState.server_connection_problems
          ? new UserError('BAD_CONNECTION')
          : new UnexpectedError('autorun.run_once timeout', data),
      );
    }

    watcher.once_value((value) => {
      end();
      promise.resolve(value);
    });
    watcher.once_error((failure) => {
      console.error('run_once failed with error', clean_stack(failure));
      end();
      promise.reject(failure);
    });
    check_time();
    if (callback) promise.callback(callback);
    return promise;
  };

/** Most values are there. Nothing that could wait is made for these: workflows ask thousands of times. */
function attempt<T>(fn: () => T): PromiseClass<T> | undefined {
  const promise = new PromiseClass<T>(undefined, 'Running once');
  const awaited: KeyBase[] = [];
  try {
    const value = run_for(null, awaited, fn);
    if (awaited.length) return undefined;
    promise.resolve(value);
  } catch (failure) {
    if (awaited.length || failure instanceof NotReadyError) return undefined;
    console.error('run_once failed with error', clean_stack(failure));
    promise.reject(ensure_kestro_error(failure));
  }
  return promise;
}

function describe_wait(watcher: OnceWatcher<unknown>): string {
  const outcome = watcher.get_current_status();
  if (outcome.status === 'error') return 'WAS AN ERR, WHY DID WE NOT CALL ERROR HANDLER?';
  if (outcome.status === 'ready') {
    return `WATCHER IS READY, WHY DID WE NOT CALL ONCE_VALUE: ${inspect(outcome.value)}`;
  }
  const keys = outcome.ready_keys;
  if (!keys) return '<NO READY KEYS>';
  if (!keys.is_turned()) return `waiting on ${keys}`;
  return `Watcher is marked not ready but keys are turned. _debug_turned_key = ${watcher._debug_turned_key}. IS SCHEDULED: ${watcher._dirty}`;
}
