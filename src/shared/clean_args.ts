import type { AuthorValue } from '@/lang/contracts/values';
import Lib from '@/lib';
import { KestroError } from '@/u/shared/errors';
import { is_plain_record, is_record, json_parse } from '@/u/shared/k_object';
import type { LogData } from '@/u/shared/log_queue';
import { extract_bad_values, mask_text, preprocess } from './log_preprocess';

/** An entry as it may leave the device: its data made plain and cut to size, its secrets masked. */
export function clean_entry(message: string | undefined, args: LogData) {
  const secrets = secrets_around(args);
  return { message: message && mask_text(message, secrets), data: clean(args, secrets) };
}

export function clean_args({ args }: { args: LogData }): LogData {
  return clean(args, secrets_around(args));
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

/** The secrets that the failed request carried, and those that outside services were called with. */
function secrets_around({ request_data }: LogData): string[] {
  const sent = is_record(request_data) ? request_data.data : undefined;
  const body = typeof sent === 'string' ? json_parse(sent, true) : sent;
  const secrets = [...extract_bad_values(body), ...(Lib()?.bad_values_in_logs ?? [])];
  return secrets.filter((secret) => typeof secret === 'string' && secret !== '');
}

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
