import { log } from '@/logger';
import { ask_for_idle_time } from '@/platform/idle';

/** Does one piece, and tells whether there are more: a touch in between waits for no more than that. */
type Work = () => boolean;

const waiting = new Set<Work>();
let has_begun = false;
let has_asked = false;

/**
 * For work that nobody waits for. The first view, touches, data that have come and drawing go first. What was
 * asked for before is done before. The function that it gives drops the rest.
 */
export function work_when_idle(work: Work): () => void {
  waiting.add(work);
  ask();
  return () => void waiting.delete(work);
}

/** To be called once the first view is seen, or when there will be none. */
export function begin_idle_work(): void {
  has_begun = true;
  ask();
}

function ask(): void {
  if (!has_begun || has_asked || !waiting.size) return;
  has_asked = true;
  ask_for_idle_time(go_on);
}

function go_on(time: IdleDeadline): void {
  do {
    const [work] = waiting;
    if (work && !has_more(work)) waiting.delete(work);
  } while (waiting.size && time.timeRemaining() > 0);
  has_asked = false;
  ask();
}

/** Whatever fails, the others are done. */
function has_more(work: Work): boolean {
  try {
    return work();
  } catch (failure) {
    log(failure);
    return false;
  }
}
