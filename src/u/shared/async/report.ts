import { log } from '@/logger';
import { ensure_kestro_error } from '@/u/shared/errors';

/** Logs a failure of code that was told of a change, so that the others are still told. */
export function report(failure: unknown): void {
  log(ensure_kestro_error(failure));
}
