import { is_unanswered } from '@/shared/is_retryable';
import { ensure_kestro_error } from '@/u/shared/errors';

/** Milliseconds. */
const LONGEST_PAUSE = 60_000;

/** There was no answer, or none of a server in order: the same request may go well a moment later. */
export function may_pass(failure: unknown): boolean {
  const error = ensure_kestro_error(failure);
  if (is_unanswered(error)) return true;
  const { statusCode } = error.args as { statusCode?: number };
  return statusCode !== undefined && !(statusCode >= 400 && statusCode < 500);
}

/** Has it tried again after a pause, which is longer after each failure. */
export const try_again = (failures: number, attempt: () => void): void =>
  void setTimeout(attempt, Math.min(failures ** 2 * 1000, LONGEST_PAUSE));
