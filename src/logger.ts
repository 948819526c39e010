import type { Level } from '@/constants/log_levels';
import {
  AbortError,
  ExpectedError,
  ensure_kestro_error,
  type KestroError,
  OfflineError,
  OwnerError,
  UserError,
} from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { enter, type LogData } from '@/u/shared/log_queue';

export { LEVEL_SEVERITY, type Level } from '@/constants/log_levels';
export { clean_args } from '@/shared/clean_args';
export { human_friendly } from '@/shared/human_friendly';
export { type LogBackend, type LogData, register_logger } from '@/u/shared/log_queue';

/** Entries of these are written for a person, not for the platform's engineers. */
export type UserLevel = 'user_error' | 'owner_warn' | 'owner_error';

type Subject = string | KestroError;

function at(level: Level, user_level?: UserLevel) {
  return (subject: Subject, data: LogData = {}): void => {
    if (typeof subject !== 'string') enter_error(level, subject, user_level);
    else enter(level, subject, user_level ? for_person(data, user_level) : data);
  };
}

/** Adds to the error itself, so that whoever holds it learns the `code` that its entry gets. */
function enter_error(level: Level, thrown: unknown, user_level?: UserLevel): void {
  const error = ensure_kestro_error(thrown);
  error.extend({ stack: error.stack, ...(user_level && tagged(error.args, user_level)) });
  enter(level, error.message, error.args);
}

/** A record of its own, whose code the caller's record learns as it does from other entries. */
function for_person(data: LogData, user_level: UserLevel): LogData {
  if (Object.isExtensible(data)) data.code ??= UUID();
  return { ...data, ...tagged(data, user_level) };
}

/** A level that the data names already is kept. */
const tagged = (data: LogData, user_level: UserLevel) => ({
  tags: { user_level, ...(data.tags as LogData | undefined) },
});

export const error = at('error');
export const warn = at('warn');
export const info = at('info');
export const verbose = at('verbose');
export const debug = at('debug');
export const owner_error = at('error', 'owner_error');
export const owner_warn = at('warn', 'owner_warn');
/** For what the app's owner wrote into a page, and its visitors should not be told of. */
export const owner_only_error = owner_error;

/** What is part of normal operation, or is told to a person, needs no engineer. */
const levels_by_class: Array<[type: new (...args: never[]) => KestroError, Level, UserLevel?]> = [
  [OwnerError, 'error', 'owner_error'],
  [UserError, 'info', 'user_error'],
  [ExpectedError, 'info'],
  [OfflineError, 'info'],
  [AbortError, 'info'],
];

/** Logs whatever was thrown, at the level that its class calls for. */
export function log(thrown: unknown): void {
  const [, level, user_level] = levels_by_class.find(([type]) => thrown instanceof type) ?? [];
  enter_error(level ?? 'error', thrown, user_level);
}
