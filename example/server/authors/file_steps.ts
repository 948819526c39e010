import { isDeepStrictEqual } from 'node:util';
import { by_id, merged_steps } from '../../../src/lang/editor_json/workflow_steps.ts';
import { is_plain_record } from '../../../src/u/shared/k_object/kinds.ts';
import { type Stored, value_at } from './editor_places.ts';

type Ids = Map<string, string>;

/**
 * The steps of a workflow that authors have edited, and a changed file has otherwise by now. What they have edited
 * stays, but not where the file has thrown it away: the step in its place may do the same. The order is theirs if they
 * have changed it, or else the file's.
 */
export function steps_with_edits(before: Stored, edited: Stored, now: Stored): Stored {
  const ids = new_ids(before, edited, now);
  const known = by_id(with_ids(before, ids));
  const own = by_id(with_ids(edited, ids));
  const present = by_id(now);
  const is_in_order = isDeepStrictEqual(
    [...own.keys()].filter((id) => known.has(id)),
    [...known.keys()].filter((id) => own.has(id)),
  );
  const [old, mine, theirs] = [known, own, present].map((steps) => ({ ...[...steps.values()] }));
  const made = by_id(merged_steps(old, mine, theirs));
  const ordered = is_in_order ? by_id(merged_steps(old, theirs, mine)) : made;
  return { ...[...ordered.keys()].map((id) => made.get(id)) };
}

/**
 * The ids that the steps have in the file now. Files number them: where one was added or removed, those behind it have
 * the ids of their neighbours. So a step is found by all that it does, or else, if the file had it before, by its type.
 */
function new_ids(before: Stored, edited: Stored, now: Stored): Ids {
  const known = by_id(before);
  const added = new Map([...by_id(edited)].filter(([id]) => !known.has(id)));
  const present = by_id(now);
  const free = new Map(present);
  const ids: Ids = new Map();
  const without_id = (step: Stored, id: string) => with_ids(step, new Map([...ids, [id, '']]));
  const find = (steps: typeof known, is_same: (one: Stored, other: Stored) => boolean) => {
    for (const [id, step] of steps) {
      if (ids.has(id)) continue;
      const found = [id, ...free.keys()].find(
        (other) =>
          free.has(other) &&
          is_same(without_id(step, id), with_ids(free.get(other), new Map([[other, '']]))),
      );
      if (found === undefined) continue;
      ids.set(id, found);
      free.delete(found);
    }
  };
  find(known, isDeepStrictEqual);
  find(added, isDeepStrictEqual);
  find(known, (one, other) => value_at(one, ['%x']) === value_at(other, ['%x']));
  // Another step of the file has its id now.
  for (const id of [...known.keys(), ...added.keys()]) {
    if (!ids.has(id) && present.has(id)) ids.set(id, `${id}_before`);
  }
  return ids;
}

/** Later steps name earlier ones by their ids. */
function with_ids(value: Stored, ids: Ids): Stored {
  if (typeof value === 'string') return ids.get(value) ?? value;
  if (!is_plain_record(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, with_ids(part, ids)]));
}
