import type { AuthorValue } from '@/lang/contracts/values';
import { create_with_original_eval_node } from '@/lang/evaluation/eval_node_state';
import { run_once } from '@/u/shared/async/autorun_legacy';
import { Dependency, type DependencyClass } from '@/u/shared/async/dependency_legacy';
import { ReactiveGlobalState, type Reader, run_for } from '@/u/shared/async/reactive_state_legacy';
import { NotReadyError, UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { ClientDBShared } from './client_db_shared';
import { open_databases } from './databases';
import type { QueryNode } from './db';

export { reauth, recheck_uid, server_time_offset_key } from './client_db_shared';

/** In seconds: how long a range may take to be worked out again while its readers keep the last one. */
const TIMEOUT = 120;

/** What a range gave last, and before that. */
interface Holder {
  current_result?: RangeResult;
  old_result?: RangeResult;
}

/** The results of one range of a query, and the reader of all that they were made of. */
class RangeResult implements Reader {
  readonly id: string;
  _is_destroyed = false;
  invalidated = false;
  /** Told to those who read the range. */
  dependency: DependencyClass = Dependency();
  results: AuthorValue[] = [];
  private readonly changed: (result: RangeResult) => void;

  constructor(id: string, changed: (result: RangeResult) => void) {
    this.id = id;
    this.changed = changed;
  }

  invalidate(): void {
    if (this.invalidated) return;
    this.invalidated = true;
    this._is_destroyed = true;
    this.changed(this);
  }
}

/** The app's data on web pages that run on the older reactive core. Nothing is kept on the device. */
export class ClientDB extends ClientDBShared {
  /** By the query's JSON text and the range. */
  readonly result_dependency_cache = new Map<string, Holder>();

  execute_with_dependency(query: QueryNode, from?: number, n?: number): AuthorValue[] {
    const range_id = `${JSON.stringify(query)}_${from}_${n}`;
    const holder = get_or_make(this.result_dependency_cache, range_id, (): Holder => ({}));
    if (!holder.current_result) {
      // Who misses something already runs again, and may want something else by then.
      if (ReactiveGlobalState.CurrentNotReadyCatcher?.length) return [];
      const in_evaluation = create_with_original_eval_node();
      const again = () => in_evaluation(() => this.execute_with_dependency(query, from, n));
      this.compute(range_id, holder, again, () => this.execute_query(query, from, n));
    }
    const { dependency, results } = holder.current_result as unknown as RangeResult;
    dependency.register();
    return results;
  }

  private compute(
    range_id: string,
    holder: Holder,
    again: () => unknown,
    execute: () => AuthorValue[],
  ): void {
    const result = new RangeResult(range_id, () => this.change(range_id, holder, result, again));
    try {
      result.results = run_for(result, null, execute);
    } catch (failure) {
      const reader = ReactiveGlobalState.CurrentAutoRun;
      if (failure instanceof NotReadyError && failure.not_ready_key) {
        reader?.misses?.(failure.not_ready_key as Parameters<NonNullable<Reader['misses']>>[0]);
      } else result.dependency.register();
      throw failure;
    }
    if (result.invalidated) {
      const message = 'assertion error: current_result invalidated too soon';
      throw new UnexpectedError(message, { query: range_id });
    }
    const { old_result } = holder;
    holder.old_result = undefined;
    holder.current_result = result;
    if (!old_result) return;
    result.dependency = old_result.dependency;
    const is_same = JSON.stringify(old_result.results) === JSON.stringify(result.results);
    if (!is_same) result.dependency.invalidate();
  }

  /** The readers run again only when the new results are others, or when there are none. */
  private change(
    range_id: string,
    holder: Holder,
    result: RangeResult,
    again: () => unknown,
  ): void {
    const { dependency } = result;
    if (holder.current_result !== result) {
      // It had failed: whoever was told so may have better luck now.
      dependency.invalidate();
      return;
    }
    if (!dependency.needed()) {
      this.result_dependency_cache.delete(range_id);
      return;
    }
    holder.old_result = result;
    holder.current_result = undefined;
    setTimeout(() => {
      run_once(TIMEOUT, again, (failure) => failure && dependency.invalidate(), true);
    });
  }

  protected has_reader(dependency: unknown): boolean {
    return (dependency as DependencyClass).needed();
  }
  populate_from_storage(): void {
    throw new UnexpectedError('populate_from_storage called from old clientdb');
  }
  store_res_cache_entry(): void {
    throw new UnexpectedError('store_res_cache_entry called from old clientdb');
  }
}

export const { instance, new_instance, current_user } = open_databases(ClientDB);
