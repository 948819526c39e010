import {
  QUERY_TOO_COMPLEX_MSG,
  TIMEOUT_MSG,
  USER_REQUESTED_CANCEL_CODE,
} from '@/constants/postgres_pool';
import { type ErrorData, OwnerError, UnexpectedError } from '@/u/shared/errors';

/** Whether the server's database gave a query up. */
export function is_timeout_error(error: unknown): error is UnexpectedError {
  if (!(error instanceof UnexpectedError)) return false;
  const { message, args } = error;
  return (
    [TIMEOUT_MSG, QUERY_TOO_COMPLEX_MSG].includes(message) ||
    args.code === USER_REQUESTED_CANCEL_CODE
  );
}

/** A query that takes too long is the app owner's to mend: `label` says which. */
export function enrich_timeout_error(error: unknown, extra: ErrorData = {}): unknown {
  if (!is_timeout_error(error)) return error;
  const { label } = extra;
  const where = label && label !== '[not found]' ? ` on "${label}"` : '';
  const display = `Database query timeout${where}`;
  return new OwnerError(error.message, { ...error.args, ...extra, display });
}
