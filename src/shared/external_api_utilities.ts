import { KestroError, OwnerError } from '@/u/shared/errors';
import { is_retryable } from './is_retryable';

/** For a service that an app can do without for a while. */
export const not_critical_retry_failure = (service_display: string, reason: unknown): OwnerError =>
  new OwnerError('service unavailable', {
    display: `Sorry, ${service_display} is temporarily unavailable`,
    reason,
  });

interface Failure {
  message: string;
  display?: (text: string) => string;
}
const as_it_is = (text: string) => text;
const SILENT: Failure = { message: 'Could not connect to remote server' };
const BAD_CERTIFICATE: Failure = {
  message: "There is an issue with the remote server's SSL certificate",
};
const OTHER_HOST: Failure = { message: 'SSL Cert mismatch', display: as_it_is };

/** What the network says of a failure, and what the app's owner reads. The first that fits counts. */
const FAILURES: ReadonlyMap<string, Failure> = new Map([
  [
    'ENOTFOUND',
    {
      message: 'Could not find domain',
      display: (text) => `Could not find domain:${text.replace('ENOTFOUND', '')}`,
    },
  ],
  [
    'Failed to establish a connection after',
    { message: 'Failed to establish a connection', display: as_it_is },
  ],
  ['ESOCKETTIMEDOUT', SILENT],
  ['ETIMEDOUT', SILENT],
  ['certificate has expired', { message: "The remote server's SSL certificate has expired" }],
  ['certificate not trusted', BAD_CERTIFICATE],
  ['self signed certificate', { message: "The remote server's SSL certificate is self-signed" }],
  [
    'Invalid protocol',
    { message: "The request protocol is invalid, it should only be 'http' or 'https'" },
  ],
  ['unable to verify the first certificate', BAD_CERTIFICATE],
  ["Hostname/IP doesn't match certificate's altnames", OTHER_HOST],
  ["Hostname/IP does not match certificate's altnames", OTHER_HOST],
  ['Exceeded maxRedirects', { message: 'request maxRedirects', display: as_it_is }],
]);

/** Puts a failure of the network into words for the app's owner; any other comes back as it is. */
export function handle_request_failures<T>(error: T): T | OwnerError {
  const text = String((error as Partial<Error> | null)?.message ?? '');
  for (const [part, { message, display }] of FAILURES) {
    if (text.includes(part)) return standing_for(error, message, display?.(text));
  }
  return is_retryable(error)
    ? standing_for(error, 'Could not connect to the remote server')
    : error;
}

/** The code stays: it tells whether the failure may pass. */
function standing_for(error: unknown, message: string, display?: string): OwnerError {
  const code = error instanceof KestroError ? error.args.code : undefined;
  return new OwnerError(message, {
    ...(display !== undefined && { display }),
    ...(code !== undefined && { code }),
  });
}
