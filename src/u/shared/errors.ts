import { inspect } from './inspect';
import { enter } from './log_queue';

/** Keys or items that logged data keeps of one record or list. */
export const MAX_OBJECT_KEYS = 100;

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

/** An error as it crosses the wire. */
export interface ErrorRecord {
  error_class: string;
  message?: string;
  args?: ErrorData;
}

type Rebuild = (message: string, args: ErrorData) => KestroError;

const rebuild_by_class = new Map<string, Rebuild>([
  ['OwnerError', (message, args) => new OwnerError(message, args)],
  ['UserError', (message, args) => new UserError(message).extend(args)],
  ['OfflineError', (message, args) => new OfflineError(message, args)],
  ['AbortError', (message, args) => new AbortError(message, args)],
  ['ExpectedError', (message, args) => new ExpectedError(message, args)],
  ['Unauthorized', (message, args) => new Unauthorized(message, args)],
  ['UnauthorizedEmployee', (message, args) => new UnauthorizedEmployee(message, args)],
  ['DeprecatedVersionError', (message, args) => new DeprecatedVersionError(message, args)],
]);

/** For the classes of other modules. */
export function register_error_class(name: string, rebuild: Rebuild): void {
  rebuild_by_class.set(name, rebuild);
}

/** Rebuilds an error of the server. One of a class unknown here is an `UnexpectedError`. */
export function from_json_client({ error_class, message, args }: ErrorRecord): KestroError {
  const rebuild = rebuild_by_class.get(error_class);
  return rebuild?.(message ?? '', args ?? {}) ?? new UnexpectedError(message ?? '', args);
}

/** Runs the function; an error that leaves it says where it was, once. */
export function error_append<T>(text: string, fn: () => T): T {
  try {
    return fn();
  } catch (thrown) {
    const error = ensure_kestro_error(thrown);
    // The same error may pass here again: what failed once is kept and thrown at every reader.
    if (!(error instanceof NotReadyError) && !error.message.endsWith(text)) {
      error.message += ` ${text}`;
    }
    throw error;
  }
}

export function error_append_args<T>(args: ErrorData, fn: () => T): T {
  try {
    return fn();
  } catch (thrown) {
    throw ensure_kestro_error(thrown).extend(args);
  }
}

/** The message and, below it, `depth` frames of the call stack without its innermost ones. */
export function capture_stack(message: string, frames_to_skip = 0, depth = 10): string {
  const limit = Error.stackTraceLimit;
  Error.stackTraceLimit = frames_to_skip + depth + 1;
  const lines = new Error().stack?.split('\n') ?? [];
  Error.stackTraceLimit = limit;
  // The first line names the error, the second is this function.
  const frames = lines.slice(2 + frames_to_skip, 2 + frames_to_skip + depth);
  return [message, ...frames].join('\n');
}

/** Reports an error of a derived value, whose reader goes on with an empty one. */
export function propagated_error(text: string, caught: unknown): void {
  const { message, args, stack } = ensure_kestro_error(caught);
  enter('error', `${text}: ${message}`, { ...args, stack });
}
