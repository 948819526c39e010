import type { KestroError } from './u/shared/errors';

export type Level = 'debug' | 'verbose' | 'info' | 'warn' | 'error' | 'fatal';
export type LogData = Record<string, unknown>;

export interface LogBackend {
  log(level: Level, message: string | undefined, data: LogData): void;
}

type Entry = Parameters<LogBackend['log']>;

let backend: LogBackend | undefined;
let waiting: Entry[] = [];

/** Installs the backend and hands it what was logged before. */
export function register_logger(installed: LogBackend): void {
  backend = installed;
  const entries = waiting;
  waiting = [];
  for (const entry of entries) backend.log(...entry);
}

function enter(...entry: Entry): void {
  if (backend) backend.log(...entry);
  else waiting.push(entry);
}

function at(level: Level, tags?: LogData) {
  return (subject: string | KestroError, data: LogData = {}): void => {
    if (typeof subject === 'string') enter(level, subject, tags ? { ...data, tags } : data);
    else
      enter(level, subject.message, {
        ...subject.args,
        stack: subject.stack,
        ...(tags && { tags }),
      });
  };
}

export const error = at('error');
export const warn = at('warn');
export const info = at('info');
export const verbose = at('verbose');
export const debug = at('debug');
export const owner_error = at('error', { user_level: 'owner_error' });
export const owner_warn = at('warn', { user_level: 'owner_warn' });

/** Logs an error object. */
export const log: (error: KestroError) => void = error;
