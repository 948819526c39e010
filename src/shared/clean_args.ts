import type { AuthorValue } from '@/lang/contracts/values';
import Lib from '@/lib';
import { ensure_kestro_error, KestroError } from '@/u/shared/errors';
import { is_plain_record } from '@/u/shared/k_object';
import type { LogData } from '@/u/shared/log_queue';
import { preprocess } from './log_preprocess';
import { masker, secrets_in } from './secrets';

/** An entry as it may leave the device: its data made plain and cut to size, its secrets masked. */
export function clean_entry(message: string | undefined, args: LogData) {
  const secrets = secrets_around(args);
  return { message: message && masker(secrets)(message), data: clean(args, secrets) };
}

export function clean_args({ args }: { args: LogData }): LogData {
  return clean(args, secrets_around(args));
}

/** A failure as a console may show it, since others can read that: its stack without secrets. */
export function clean_stack(thrown: unknown): string {
  const error = ensure_kestro_error(thrown);
  return masker(secrets_around({ error }))(error.stack ?? error.message);
}

function clean(args: LogData, secrets: string[]): LogData {
  try {
    return { ...preprocess(args, secrets, as_plain), code: args.code };
  } catch (failure) {
    // The diagnostic text of what could not be written is clean already.
    const { message, args: found } = failure as KestroError;
    return { code: args.code, not_loggable: found?.message ?? message };
  }
}

/** Those that failed requests carried, and those that outside services were called with. */
const secrets_around = (args: LogData): string[] => [
  ...(args ? secrets_in(args) : []),
  ...(Lib()?.bad_values_in_logs ?? []),
];

/** Elements, workflow nodes and other objects hold half the app: what they are called must do. */
function as_plain(value: object): unknown {
  if (value instanceof KestroError) {
    return { message: value.message, ...value.args, stack: value.stack };
  }
  if (value instanceof Error) return { message: value.message, stack: value.stack };
  if (Array.isArray(value) || is_plain_record(value)) return value;
  const object: AuthorValue = value;
  return (
    attempt(() => object.toJSON()) ?? {
      object: Object.getPrototypeOf(value).constructor?.name,
      name: attempt(() => object.element.get_name()) ?? attempt(() => object.display()),
      id: attempt(() => object.toUniqueString()),
    }
  );
}

function attempt(read: () => unknown): unknown {
  try {
    return read();
  } catch {
    return undefined;
  }
}
