import { batch } from './autorun_scheduler';
import { Computation } from './computation';

/**
 * Has these run again with all that they rest on. While a source waits for data, its readers keep
 * what they made of its last outcome: after this they wait as well.
 */
export function run_anew(readers: Iterable<unknown>): void {
  const found = new Set<Computation>();
  const add = (one: unknown) => one instanceof Computation && found.add(one);
  for (const reader of readers) add(reader);
  // Those that are added meanwhile come later in the same walk.
  for (const { deps } of found) for (let link = deps; link; link = link.nextDep) add(link.dep);
  batch(() => {
    for (const computation of found) computation._invalidate(2);
  });
}
