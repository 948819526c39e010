import is_equal from 'fast-deep-equal';
import { is_record } from '../../u/shared/k_object/kinds.ts';

/*
 * The steps of a workflow are stored by their positions. Who adds, moves or removes one gives the others new
 * positions, while a colleague still writes to the old ones. So an edit of steps tells how its author had them
 * before, and what he has changed is found by their ids. Servers run this, too.
 */

/** The key under which a workflow holds its steps. */
export const STEPS = 'actions';

type Parts = Map<string, unknown>;

const parts_of = (value: unknown): Parts => new Map(is_record(value) ? Object.entries(value) : []);

export const by_id = (steps: unknown): Parts =>
  new Map([...parts_of(steps)].map(([at, step]) => [String(parts_of(step).get('id') ?? at), step]));

/** The steps after an author's edit, where colleagues have made of those `before` what they are `now`. */
export function merged_steps(before: unknown, after: unknown, now: unknown): unknown {
  if (is_equal(before, now)) return after;
  const [known, edited, present] = [before, after, now].map(by_id) as [Parts, Parts, Parts];
  const ids = [...edited.keys()].filter((id) => present.has(id) || !known.has(id));
  // What colleagues have added stays behind the same step.
  let place = 0;
  for (const id of present.keys()) {
    const at = ids.indexOf(id);
    if (at >= 0) place = at + 1;
    else if (!known.has(id)) ids.splice(place++, 0, id);
  }
  return { ...ids.map((id) => merged(known.get(id), edited.get(id), present.get(id))) };
}

/** Records within records in which two authors may write: a step, and its properties. */
const SHARED = 2;

/** Of two who write the same the author wins. A property is one's or the other's: it may be an expression. */
function merged(before: unknown, after: unknown, now: unknown, shared = SHARED): unknown {
  if (is_equal(before, after)) return now;
  if (!shared || !is_record(after) || !is_record(now)) return after;
  const [known, edited, present] = [before, after, now].map(parts_of) as [Parts, Parts, Parts];
  const parts = [...new Map([...present, ...edited]).keys()].map((key): [string, unknown] => [
    key,
    merged(known.get(key), edited.get(key), present.get(key), shared - 1),
  ]);
  return Object.fromEntries(parts.filter(([, part]) => part != null));
}
