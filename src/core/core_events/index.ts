import type { ErrorSource } from '@/constants/workflow';

interface UncaughtError {
  original_error: unknown;
  caught_from: ErrorSource;
  cb: (error?: unknown) => void;
}

/** Gives the error back as long as no page has a workflow that catches errors. */
export function handle_uncaught_error({ original_error, cb }: UncaughtError): void {
  cb(original_error);
}
