import EventEmitter from 'eventemitter3';
import { UnexpectedError, UserError } from '@/u/shared/errors';
import { LUID } from '@/u/shared/ids';
import { browser_store } from './entries';

/** "pre_clear" just before a full browser store is wiped, "clear" just after. */
export const events = new EventEmitter<'pre_clear' | 'clear'>();

export interface WriteOptions {
  /** Explains to the user that this browser keeps nothing. */
  show_warning?: boolean;
  /** Called, in place of wiping a full browser store, with the characters that would fit. */
  on_quota_exceeded_fn?: (room: number) => void;
}

/** Writes the data as JSON text. On a phone a failure of the store reaches the caller. */
export function write_entry(key: string, data: unknown, options: WriteOptions = {}): void {
  const text = JSON.stringify(data) ?? 'null';
  const browser = browser_store();
  if (!browser) {
    local_storage_fallback('set', key, text);
    return;
  }
  try {
    browser.setItem(key, text);
  } catch (error) {
    const { message, stack } = error as Error;
    if (options.on_quota_exceeded_fn && message.includes('exceeded the quota')) {
      const present = browser.getItem(key);
      const freed = present === null ? 0 : present.length + key.length;
      options.on_quota_exceeded_fn(room_left(browser) + freed);
      return;
    }
    console.log(stack);
    console.log('clearing local storage');
    events.emit('pre_clear');
    browser.clear();
    events.emit('clear');
    write_again(browser, key, text, options.show_warning);
  }
}

function write_again(browser: Storage, key: string, text: string, show_warning = false): void {
  try {
    browser.setItem(key, text);
  } catch (error) {
    if (show_warning) {
      // Other browsers name Safari too, beside themselves.
      const in_safari = /Safari/.test(navigator.userAgent) && !/Chrom/.test(navigator.userAgent);
      const who = in_safari ? 'Safari in private mode' : 'This browser';
      throw new UserError(
        null,
        `${who} does not support local storage, which prevents the workflow from running properly.`,
      );
    }
    throw new UnexpectedError(
      `cannot store ${text.length} characters: ${(error as Error).message}; ${key}: ${text.slice(0, 2000)}`,
    );
  }
}

let capacity: number | undefined;

function room_left(browser: Storage): number {
  const stored = Object.entries(browser).reduce(
    (sum, [key, value]) => sum + key.length + value.length,
    0,
  );
  capacity ??= measure(browser, stored);
  return capacity - stored;
}

/** Halves the range in which the number of characters lies that the browser accepts. */
function measure(browser: Storage, stored: number): number {
  const probe = LUID();
  let low = stored;
  let high = 10_000_000;
  while (high - low > 1000) {
    const middle = Math.floor((low + high) / 2);
    try {
      browser.setItem(probe, '0'.repeat(middle - stored));
      low = middle;
    } catch {
      high = middle;
    }
  }
  browser.removeItem(probe);
  return low;
}
