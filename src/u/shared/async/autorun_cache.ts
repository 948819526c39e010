import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { has_unique_string, is_record } from '@/u/shared/k_object';
import { to_loggable } from '@/u/shared/to_loggable';
import { type Autorun, Watcher } from './autorun';
import type { Equality } from './handler';

const MAX_ARGUMENTS = 3;

/**
 * The function with one watcher for each combination of arguments, and of the receiver when that
 * has a unique string: whoever asks for the same reads the same value. Watchers are kept for ever,
 * so the combinations must be bounded, as those in an app's definition are.
 */
export function autorun_cache<This, Arguments extends unknown[], T>(
  source:
    | ((this: This, ...args: Arguments) => T)
    | { fn: (this: This, ...args: Arguments) => T; compare_fn?: Equality<T> | null },
): (this: This, ...args: Arguments) => T {
  const { fn, compare_fn } = typeof source === 'function' ? { fn: source } : source;
  const watchers = new Map<string, Autorun<T>>();

  return function (...args) {
    if (args.length > MAX_ARGUMENTS) {
      throw new UnexpectedError('autorun_cache only supports 3 args right now');
    }
    const receiver = has_unique_string(this) ? this : null;
    const key = JSON.stringify([receiver, args[0], args[1], args[2]].map(key_text));
    return get_or_make(watchers, key, () =>
      Watcher({ fn: () => fn.apply(this, args), compare: compare_fn }),
    ).get();
  };
}

/** Texts are quoted, which keeps them apart from numbers. */
function key_text(part: unknown): string {
  if (has_unique_string(part)) return `"${part.toUniqueString()}`;
  if (typeof part === 'string') return `"${part}`;
  if (is_record(part) || typeof part === 'function') {
    throw new UnexpectedError('passed in object to autorun_cache', {
      the_object: to_loggable(part),
    });
  }
  return String(part ?? '');
}
