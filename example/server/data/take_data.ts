import { DatabaseSync } from 'node:sqlite';

/** In milliseconds. A server that is to end finishes first what it has begun. */
const LONGEST_WAIT = 10_000;
/** Of SQLite. */
const BUSY = 5;

export class DataTaken extends Error {}

/**
 * Two servers with the same data would both start what is planned, and neither hears what the other writes. So each
 * locks a file beside the data until it gives them back; of one that was killed, the system does so.
 */
export function take_data(file: string, longest_wait = LONGEST_WAIT): () => void {
  const lock = new DatabaseSync(`${file}-lock`, { timeout: longest_wait });
  try {
    // Nothing is ever written there: a journal would be one more file. The last words fail where the lock can only be
    // read: there SQLite gives it to everybody.
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE; PRAGMA user_version = 1');
  } catch (error) {
    lock.close();
    if ((error as { errcode?: number }).errcode !== BUSY) throw error;
    throw new DataTaken(`Another server has the data in ${file}: it has to end first.`);
  }
  return () => lock.close();
}
