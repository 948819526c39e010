import { inspect } from './inspect';

export type ErrorData = Record<string, unknown>;

/** What all errors of the system share. Tell them apart with `instanceof`, never by name. */
export class KestroError extends Error {
  /** Grows through `extend` and is never replaced: catchers may hold it. */
  readonly args: ErrorData;

  constructor(message: string, args: ErrorData = {}) {
    super(message);
    this.args = { ...args };
  }

  /** Adds context on the way up. */
  extend(data: ErrorData): this {
    Object.assign(this.args, data);
    return this;
  }
}

/** An internal fault. */
export class UnexpectedError extends KestroError {}

/** A problem in the app's definition; `display` in its data is the text for the app's owner. */
export class OwnerError extends KestroError {}

/** A failure explained to the end user; its message is a code such as "BAD_CONNECTION". */
export class UserError extends KestroError {
  constructor(code?: string | null, display?: string) {
    super(code ?? '', display === undefined ? {} : { display });
  }
}

/** The signal that a value is still loading: not a failure, but a key to wait for. */
export class NotReadyError<K = unknown> extends KestroError {
  readonly not_ready_key: K;
  /** Set by a catcher that rethrows a signal whose key is not registered with the computation. */
  suppress_dependency_error?: boolean;

  constructor(key: K) {
    super('Not ready');
    this.not_ready_key = key;
  }
}

export class OfflineError extends KestroError {}
export class AbortError extends KestroError {}
/** A failure that is part of normal operation. */
export class ExpectedError extends KestroError {}
export class Unauthorized extends KestroError {}
export class UnauthorizedEmployee extends KestroError {}
export class DeprecatedVersionError extends KestroError {}

/**
 * A member of the family comes back as the very same object, so that what a catcher adds to it is
 * seen by all who hold it. Anything else that was thrown gets an error that stands for it.
 */
export function ensure_kestro_error(thrown: unknown): KestroError {
  if (thrown instanceof KestroError) return thrown;
  if (!(thrown instanceof Error)) return new UnexpectedError(inspect(thrown));
  const error = new UnexpectedError(thrown.message);
  error.stack = thrown.stack;
  return error;
}
