import type { AskedCall } from '@/lang/contracts/service';
import { not_critical_retry_failure } from '@/shared/external_api_utilities';
import { is_retryable } from '@/shared/is_retryable';
import { QUEUE_TIMEOUT } from '@/u/shared/async/fiber_constants';
import { ensure_kestro_error, UnexpectedError, UserError } from '@/u/shared/errors';
import type { ExternalCall } from './ExternalCall';

/** The error with which a call fails when its request did. A service may have a say of its own. */
export function failure_of_request(call: ExternalCall, asked: AskedCall, failure: unknown) {
  const { service } = call;
  if (service.handle_request_failures) return service.handle_request_failures(failure);
  const error = ensure_kestro_error(failure);
  // A refusal of the outside service is explained already, and so is what the user has to mend.
  if (error.args.statusCode !== undefined || error instanceof UserError) return error;
  if (service.not_production_critical && is_retryable(error)) {
    return not_critical_retry_failure(service.human, error);
  }
  if (error.message === QUEUE_TIMEOUT) return error;
  const { prev, properties } = asked;
  const { code } = error.args;
  return new UnexpectedError('execute_async error', {
    err: error,
    // Tells a phone whether it may pass.
    ...(code !== undefined && { code }),
    prev,
    properties,
    service_display: service.human,
    service_name: service.name,
  });
}
