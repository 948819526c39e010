import { Computation } from './computation';
import { ReactiveGlobalState } from './reactive_state_new';

/**
 * Whether the running computation, were it to read the source, would depend on itself: each of the
 * two would then have the other evaluated again, without end. A computation that nobody reads yet
 * closes no ring, and neither does what it has read before.
 */
export function closes_ring(source: unknown): boolean {
  const reader = ReactiveGlobalState.CurrentAutoRun;
  if (!(source instanceof Computation && reader instanceof Computation && reader.subs))
    return false;
  const expected = reader.depsTail ? reader.depsTail.nextDep : reader.deps;
  return expected?.dep !== source && depends_on(source, reader);
}

function depends_on(source: Computation, reader: Computation): boolean {
  const found = new Set([source]);
  for (const computation of found) {
    if (computation === reader) return true;
    for (let link = computation.deps; link; link = link.nextDep) {
      if (link.dep instanceof Computation) found.add(link.dep);
    }
  }
  return false;
}
