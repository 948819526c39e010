import type { DB } from '@/db/db';
import { or_throw } from '@/lib';
import { ensure_kestro_error } from '@/u/shared/errors';
import type { PlanLoadResult } from './plan_kind';

type Loaded = (error: unknown, result?: PlanLoadResult) => void;

/** What can't be read in a reply is a failure of the load: nobody waits for it for ever. */
export const read_reply =
  <Reply>(callback: Loaded, read: (reply: Reply) => PlanLoadResult) =>
  (error: unknown, reply?: Reply): void => {
    let result: PlanLoadResult | undefined;
    let failure = error;
    try {
      if (!error) result = read(reply as Reply);
    } catch (thrown) {
      failure = ensure_kestro_error(thrown);
    }
    callback(failure, result);
  };

/** Milliseconds between looks at whether the server has what was changed here. */
const LOOK_AGAIN = 500;

/**
 * Asks for numbers that the server works out, once it knows what was changed here: nobody can tell
 * whether a number that comes meanwhile counts a thing that was just made. The workflow that has made
 * it may wait much longer, for a service.
 */
export function when_saved(db: DB, type: string, ask: () => void): void {
  const is_edited = () =>
    [...db.local_changes].some((id) => db._get_type(id) === type && !db._local(id).is_saved());
  if (!is_edited()) {
    ask();
    return;
  }
  db.load_waits();
  let looks: ReturnType<typeof setInterval> | undefined;
  const ask_once = () => {
    if (!looks) return;
    clearInterval(looks);
    looks = undefined;
    ask();
  };
  looks = setInterval(() => is_edited() || ask_once(), LOOK_AGAIN);
  setTimeout(() => or_throw().workflow.wait_for_saved(ask_once));
}
