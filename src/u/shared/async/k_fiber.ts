import { UnexpectedError } from '@/u/shared/errors';

export { QUEUE_TIMEOUT, SYSTEM_FIBER } from './fiber_constants';

/**
 * The client's face of the server's fibers. Code shared with the server asks `Fiber` whether it
 * runs in one; on a client it never does, and only the operations that such code calls on every
 * road may be called.
 */
export const Fiber: { optional_pause_ticks?: number } | undefined = undefined;
export const handlers = {};
export const state = { open_fibers: 0 };

/** A wait that holds its fiber until somebody settles it. */
export interface BlockingWait<T = unknown> {
  success(value?: T): void;
  fail(error: unknown): void;
  wait(): T;
}

function nothing(..._: unknown[]): void {}

export {
  nothing as add_metrics_headers,
  nothing as increment_fiber_sampling,
  nothing as increment_fiber_sampling_with_timer,
  nothing as optional_pause,
};

function refuse(..._: unknown[]): never {
  throw new UnexpectedError('Function should only be called on the server');
}

export const Block: (name: string, prefetching?: boolean) => BlockingWait = refuse;
export const pause: (milliseconds: number, description?: string) => void = refuse;
export const suspend_fiber_timeout: <T>(timeout: number, fn: () => T) => T = refuse;

export {
  refuse as appnames_that_currently_cannot_take_new_background_request,
  refuse as assign_fiber_ownership,
  refuse as await,
  refuse as BackgroundSyncRun,
  refuse as FiberTimeout,
  refuse as fiber_elapsed_time_ns,
  refuse as fiber_finalize,
  refuse as fiber_lock,
  refuse as fiber_queue_shutdown,
  refuse as fiber_queue_soft_clean,
  refuse as GetFiberTimeout,
  refuse as get_capacity_units,
  refuse as get_capacity_units_as_number_display,
  refuse as get_current_fiber_activity,
  refuse as get_current_fiber_workload_used_units,
  refuse as get_tabulated_metrics,
  refuse as has_time_left,
  refuse as has_time_left_for_new_request,
  refuse as initialize_fiber_metrics,
  refuse as kill_fiber,
  refuse as next_request_allowed_at,
  refuse as on_fiber_created,
  refuse as on_post_fiber_run,
  refuse as Parallel,
  refuse as peek_has_time_left_for_background_bucket,
  refuse as RootBackgroundSyncRun,
  refuse as RootSyncRun,
  refuse as Sync,
  refuse as SyncRun,
  refuse as set_fiber_queue,
  refuse as set_global_fiber_timeout,
  refuse as set_running_app,
  refuse as spend_time,
  refuse as tabulate_metrics,
  refuse as tag_fiber,
  refuse as time_left_for_each_capacity_bucket,
};
