import type { CallReply, CallRequest } from '@/lang/contracts/service';
import { KestroError, OfflineError } from '@/u/shared/errors';
import { string_contains } from '@/u/shared/k_string';

const PASSING_CODES: ReadonlySet<unknown> = new Set([
  'ECONNRESET',
  'ECONNREFUSED',
  'ETIMEDOUT',
  'EHOSTUNREACH',
  'ENETUNREACH',
  'EPROTO',
]);
const PASSING_TEXTS = [
  'Failed to establish a connection',
  'socket hang up',
  'SSL3_GET_RECORD:decryption failed or bad record mac',
];
const PASSING_STATUSES = [429, 502, 503, 504];

/** Whether a request has failed for something that may be over when it is made again. */
export function is_retryable(
  error?: unknown,
  reply?: Partial<CallReply> | null,
  custom_retry_handler?: CallRequest['custom_retry_handler'] | null,
  but_no_silence = false,
): boolean {
  if (custom_retry_handler?.(reply as CallReply | undefined, error)) return true;
  const message = (error as Error | undefined)?.message;
  const code = error instanceof KestroError ? error.args.code : undefined;
  return (
    PASSING_CODES.has(code) ||
    (code === 'ESOCKETTIMEDOUT' && !but_no_silence) ||
    PASSING_TEXTS.some((text) => string_contains(message, text)) ||
    PASSING_STATUSES.includes(reply?.statusCode ?? 0)
  );
}

/** The service has not even been reached, or was too busy to begin. */
const NOT_BEGUN: ReadonlySet<unknown> = new Set([
  ...[429, 503, 'ECONNREFUSED', 'ENOTFOUND', 'EHOSTUNREACH', 'ENETUNREACH', 'EAI_AGAIN'],
]);

/** Whether a request that had no success can't have been carried out all the same. */
export const was_not_begun = ({ statusCode, code }: CallReply): boolean =>
  NOT_BEGUN.has(statusCode) || (!statusCode && NOT_BEGUN.has(code));

/** The message of a request that the app's own server has not answered in time. */
export const NOT_REACHED = 'Could not reach server';

export const is_unanswered = (error: Error): boolean =>
  error instanceof OfflineError || error.message === NOT_REACHED;
