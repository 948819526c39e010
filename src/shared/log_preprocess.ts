import { LEVEL_SEVERITY, type Level } from '@/constants/log_levels';
import type { AuthorValue } from '@/lang/contracts/values';
import { MAX_OBJECT_KEYS, UnexpectedError } from '@/u/shared/errors';
import { is_unloggable, mask, masker } from './secrets';

export { extract_bad_values, UNLOGGABLE_KEYS } from './secrets';

const TEXT_LIMIT = 10000;
/** Deeper data, or more objects than this, comes from a graph that was never meant for a log. */
const DEPTH_LIMIT = 50;
const OBJECT_LIMIT = 50000;

export const TRUNCATED_LIST_SIZE_TEXT = 'Truncated list of';

const MODES = new Set(['run', 'plugin', 'edit', 'script', 'server']);

export const isValidLoggingMode = (mode: string): boolean => MODES.has(mode);

/** False as soon as one of the two is no level. */
export function level_gte(a: string | null | undefined, b: string | null | undefined): boolean {
  return is_level(a) && is_level(b) && LEVEL_SEVERITY[a] >= LEVEL_SEVERITY[b];
}

const is_level = (name: string | null | undefined): name is Level =>
  name != null && Object.hasOwn(LEVEL_SEVERITY, name);

/**
 * Log data made fit to leave the device: cut to size, with secrets and `bad_values` masked. Texts
 * are masked at full length before they are cut, so that no half of a secret escapes. `as_plain`
 * gives the form in which an object of a class is logged.
 */
export function preprocess(
  data: unknown,
  bad_values: readonly string[] = [],
  as_plain: (value: object) => unknown = (value) => value,
): AuthorValue {
  const mask_text = masker(bad_values);
  let objects = 0;
  let is_writable = true;

  function clean(value: unknown, around: readonly object[]): unknown {
    if (value == null) return undefined;
    if (typeof value === 'string') return cut_text(mask_text(value));
    if (typeof value === 'bigint') {
      is_writable = false;
      return `${value}n`;
    }
    if (typeof value !== 'object') return value;
    objects += 1;
    if (around.includes(value)) return '[contains itself]';
    if (around.length === DEPTH_LIMIT || objects > OBJECT_LIMIT) return '[left out]';
    const within = [...around, value];
    const plain = as_plain(value);
    if (plain !== value) return clean(plain, within);
    return Array.isArray(value) ? clean_list(value, within) : clean_record(value, within);
  }

  function clean_list(list: unknown[], within: readonly object[]): unknown[] {
    const items = list.slice(0, MAX_OBJECT_KEYS).map((item) => clean(item, within));
    if (list.length > MAX_OBJECT_KEYS) {
      items.push(
        `${TRUNCATED_LIST_SIZE_TEXT} ${original_length(list)} to ${MAX_OBJECT_KEYS} items`,
      );
    }
    return items;
  }

  function clean_record(record: object, within: readonly object[]): unknown {
    const entries = Object.entries(record);
    const kept = entries.slice(0, MAX_OBJECT_KEYS).map(([key, value]): [string, unknown] => {
      if (!is_unloggable(key)) return [key, clean(value, within)];
      // That a secret is missing may be what went wrong.
      if (value == null) return [key, value];
      return [key, mask(typeof value === 'string' ? value : json(clean(value, within)))];
    });
    if (entries.length > MAX_OBJECT_KEYS) {
      const message = `Truncated object of ${entries.length} to ${MAX_OBJECT_KEYS} items`;
      kept.push(['truncation_message', message]);
    }
    return Object.fromEntries(kept);
  }

  const cleaned = clean(data, []);
  if (is_writable) return cleaned;
  throw new UnexpectedError('could not sanitize message not JSON stringifyable', {
    message: json(cleaned),
  });
}

const json = (value: unknown) => JSON.stringify(value) ?? '';

/** A list that was cut before tells its first length in its last item. */
function original_length(list: unknown[]): string | number {
  const last = list.at(-1);
  return (typeof last === 'string' && last.match(/\d+/)?.[0]) || list.length;
}

function cut_text(text: string): string {
  if (text.length <= TEXT_LIMIT) return text;
  return `${text.slice(0, TEXT_LIMIT)} [truncated, was ${text.length}]`;
}
