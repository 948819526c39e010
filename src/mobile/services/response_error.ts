/*
 * Turns a failed reply into one typed error: offline comes first, then the class that a JSON body
 * names, else an UnexpectedError with a record of request and reply.
 */
import type { AjaxOptions } from '@/mobile/ajax';
import { offlineSupportEnabled } from '@/mobile/offline_support';
import '@/server/server_errors';
import {
  type ErrorRecord,
  from_json_client,
  type KestroError,
  OfflineError,
  UnexpectedError,
} from '@/u/shared/errors';

export interface FailedRequest {
  uri: string;
  request_data: AjaxOptions;
  method: string;
  fiber_id: string;
}

/** The error for a final failure of the app's server. */
export function error_of_reply(
  reply: XMLHttpRequest,
  request: FailedRequest,
  is_online: boolean,
): KestroError {
  const record = record_of(reply, request);
  // This stands before the body is read, so without a connection even an error that the reply
  // names gives way to OfflineError.
  if (offlineSupportEnabled() && !is_online) {
    return new OfflineError('device is offline', record);
  }
  const body = error_body(reply);
  if (!body?.error_class) return new UnexpectedError('unexpected server response', record);
  const error = from_json_client(body);
  // Errors of other classes go back as they were made from the body; only this one gets the
  // request's details, without the reply's text and headers.
  if (error instanceof UnexpectedError) {
    const { uri, request_data, method, statusCode } = record;
    error.extend({ uri, request_data, method, statusCode });
  }
  return error;
}

/** Without parameters such as the charset. */
export const media_type = (reply: XMLHttpRequest): string | undefined =>
  reply.getResponseHeader('Content-Type')?.split(';')[0]?.trim().toLowerCase();

function error_body(reply: XMLHttpRequest): ErrorRecord | undefined {
  // An HTML page from a proxy ends here, and the caller makes an UnexpectedError of it.
  if (media_type(reply) !== 'application/json') return undefined;
  try {
    return JSON.parse(reply.responseText);
  } catch {
    return undefined;
  }
}

/** For the log, which masks the secrets in it. */
function record_of(reply: XMLHttpRequest, { fiber_id, ...request }: FailedRequest) {
  return {
    statusCode: reply.status,
    response_body: reply.responseText,
    ...request,
    headers_string: reply.getAllResponseHeaders(),
    code: fiber_id,
  };
}
