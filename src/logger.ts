import type { Level } from '@/constants/log_levels';
import type { KestroError } from '@/u/shared/errors';
import { enter, type LogData } from '@/u/shared/log_queue';

export { LEVEL_SEVERITY, type Level } from '@/constants/log_levels';
export { type LogBackend, type LogData, register_logger } from '@/u/shared/log_queue';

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
