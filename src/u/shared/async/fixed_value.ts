import { forget_sources } from './dependency_new';
import type { KeyBase } from './keys';
import { run_for, type Subscriber } from './reactive_state_new';

/**
 * The function's value in a record, when it read nothing that can change. Most of what a page shows is
 * so, and this costs less than a computation that is given up again.
 */
export function fixed_value<T>(fn: () => T): { value: T } | undefined {
  const reader: Subscriber = { deps: null, depsTail: null, recomputing: false, _invalidate() {} };
  const awaited: KeyBase[] = [];
  try {
    const value = run_for(reader, awaited, fn);
    if (!reader.deps && !awaited.length) return { value };
  } catch {
    // Whoever follows the function then meets the failure again, and reports it.
  }
  forget_sources(reader);
  return undefined;
}
