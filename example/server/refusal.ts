import { print_log } from './log.ts';

/** A request that can't be granted. The phone builds an error of the same class from the reply. */
export class Refusal extends Error {
  readonly status: number;
  readonly error_class: string;
  readonly args: { display?: string };

  constructor(status: number, error_class: string, message: string, display?: string) {
    super(message);
    this.status = status;
    this.error_class = error_class;
    this.args = { display };
  }
}

export const bad_request = (message: string) => new Refusal(400, 'ClientError', message);

/** Told to somebody whose session has ended, when he saves. */
export const SIGN_IN_FIRST = 'You are signed out. Please sign in, then try again.';

/** Told to somebody who goes on filling in what another has deleted meanwhile. */
export const IS_GONE = 'Somebody has deleted this, so your change can’t be saved.';

/** As the phone reads it. */
export const error_record = (error: unknown) =>
  error instanceof Refusal
    ? { error_class: error.error_class, message: error.message, args: error.args }
    : { error_class: 'UnexpectedError', message: String(error), args: {} };

/** What goes wrong inside the server is told here, and not to phones. */
export function error_reply(error: unknown): Response {
  if (error instanceof Refusal) {
    const { status, message } = error;
    if (status >= 500) print_log('error', 'A request has to come again', message);
    return Response.json(error_record(error), { status });
  }
  // The stack is only so deep, and "%" alone is no letter.
  if (error instanceof RangeError || error instanceof URIError) {
    return error_reply(bad_request(`The request can't be read: ${error.message}`));
  }
  print_log('error', 'A request has failed', error);
  return Response.json(error_record('The server has failed'), { status: 500 });
}
