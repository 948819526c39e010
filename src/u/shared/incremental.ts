import type { AuthorValue } from '@/lang/contracts/values';
import { Fiber, optional_pause } from './async/k_fiber';
import { on_server } from './run_environment';

/*
 * On the server a long loop pauses now and then, so that other fibers run. Elsewhere a pause does
 * nothing, and these are plain loops.
 */

type Loop<T, Result> = (item: T, index: number, list: T[]) => Result;

const usual_period = 50;

export function incremental_map<T, Result>(
  ...args: [period: number, list: T[], fn: Loop<T, Result>] | [list: T[], fn: Loop<T, Result>]
): Result[] {
  const [period, list, fn] = args.length === 3 ? args : [usual_period, ...args];
  return list.map((item, index) => {
    const result = fn(item, index, list);
    if ((index + 1) % period === 0) optional_pause();
    return result;
  });
}

export function incremental_for_each<T>(
  ...args: [period: number, list: T[], fn: Loop<T, unknown>] | [list: T[], fn: Loop<T, unknown>]
): void {
  incremental_map(...args);
}

/** Visits the items of all inner lists. */
export function incremental_for_each_2<T>(
  ...args: [period: number, lists: T[][], fn: (item: T) => void] | [T[][], (item: T) => void]
): void {
  const [period, lists, fn] = args.length === 3 ? args : [usual_period, ...args];
  incremental_map(period, lists.flat() as T[], (item) => fn(item));
}

/** Counts small steps: a hundred of them are worth a pause. */
export function optional_pause_tick(count = 1, label?: string): void {
  const fiber = on_server() ? Fiber : undefined;
  if (!fiber) return;
  fiber.optional_pause_ticks = (fiber.optional_pause_ticks ?? 0) + count;
  if (fiber.optional_pause_ticks < 100) return;
  fiber.optional_pause_ticks = 0;
  optional_pause(label);
}

export function with_pause_tick<Args extends unknown[], Result>(
  fn: (...args: Args) => Result,
  count = 1,
): (...args: Args) => Result {
  return (...args) => {
    const result = fn(...args);
    optional_pause_tick(count);
    return result;
  };
}

/** Nothing for the empty text; shorter texts than the threshold are read in one go. */
export function incremental_json_parse(text: string, threshold = 10000): AuthorValue {
  if (text === '') return undefined;
  if (!on_server() || text.length < threshold) return JSON.parse(text);
  return JSON.parse(text, (_, value) => {
    optional_pause_tick(1, 'incremental json parse');
    return value;
  });
}

type Replacer = (this: AuthorValue, key: string, value: AuthorValue) => AuthorValue;

export function incremental_json_stringify(
  value: AuthorValue,
  replacer?: Replacer,
  indent?: string | number,
): string {
  if (!on_server()) return JSON.stringify(value, replacer, indent);
  const step: Replacer = function (key, member) {
    optional_pause_tick(1, 'incremental json stringify');
    return replacer ? replacer.call(this, key, member) : member;
  };
  return JSON.stringify(value, step, indent);
}

export function incremental_json_deep_copy<T>(value: T): T {
  return incremental_json_parse(incremental_json_stringify(value));
}

export { incremental_json_length } from './json_length';
export { json_to_csv } from './json_to_csv';
