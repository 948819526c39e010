import type { Level } from '@/constants/log_levels';

export type LogData = Record<string, unknown>;

export interface LogBackend {
  /** May write to the data: it fills in a missing `code`. */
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

/** The way from every front to the backend. Modules that the logger itself needs log through it. */
export function enter(...entry: Entry): void {
  if (backend) backend.log(...entry);
  else waiting.push(entry);
}
