import { UnexpectedError } from '@/u/shared/errors';
import { jitter } from '@/u/shared/jitter';
import { pause, QUEUE_TIMEOUT } from './k_fiber';

interface Retry<T> {
  /** How often to try again after the first attempt. */
  retries: number;
  /** Milliseconds between attempts; only a server fiber can wait in place. */
  delay?: number | null;
  try_fn: () => T;
  /** Told of each failure, or of each result: does the attempt call for another one? */
  match_fn?: ((failure: unknown, result?: T) => unknown) | null;
  before_retry_fn?: ((failure: unknown) => void) | null;
}

/** Tries until an attempt succeeds or the retries are used up; the last failure is thrown. */
export function retry_on_match<T>(options: Retry<T>): T {
  const { retries, delay, try_fn, match_fn, before_retry_fn } = options;
  if (typeof retries !== 'number') throw new UnexpectedError('k_async.retry bad retries');
  if (typeof try_fn !== 'function') throw new UnexpectedError('k_async.retry bad function param');

  for (let left = retries; ; left--) {
    const { result, failure, failed } = attempt(try_fn);
    if (failed && match_fn && !match_fn(failure)) throw failure;
    if (!failed && !match_fn?.(null, result)) return result as T;
    const reason = failed ? failure : new UnexpectedError('retry_on_match is looping');

    const server_is_busy = reason instanceof Error && reason.message.includes(QUEUE_TIMEOUT);
    if (server_is_busy || !(left > 0)) throw reason;
    if (delay) pause(jitter(delay), 'retry on match delay');
    before_retry_fn?.(reason);
  }
}

function attempt<T>(try_fn: () => T): { result?: T; failure?: unknown; failed: boolean } {
  try {
    return { result: try_fn(), failed: false };
  } catch (failure) {
    return { failure, failed: true };
  }
}

export const retry = <T>(retries: number, delay: number | null | undefined, try_fn: () => T): T =>
  retry_on_match({ retries, delay, try_fn });
