import type { Level } from '@/constants/log_levels';
import type { LogData } from './log_queue';

/** What this run logged as a warning or worse, for tools that look into a running app. */
export const all_page_errors: Array<{
  message: string | undefined;
  stack: unknown;
  data: LogData;
  level: Level;
}> = [];
