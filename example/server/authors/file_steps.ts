import { isDeepStrictEqual } from 'node:util';
import { by_id, merged_steps } from '../../../src/lang/editor_json/workflow_steps.ts';
import { is_plain_record } from '../../../src/u/shared/k_object/kinds.ts';
import { type Stored, value_at } from './editor_places.ts';

type Steps = Map<string, Stored>;
type Ids = Map<string, string>;

/**
 * The steps of a workflow that authors have edited, and a changed file has otherwise by now. What they have edited
 * stays, but not where the file has thrown it away: the step in its place may do the same. The order is theirs if they
 * have changed it, or else the file's.
 *
 * Files number their steps, and authors may do as they do: where one was added or removed, those behind it have the ids
 * of their neighbours. So all get the ids that they have in the file now.
 */
export function steps_with_edits(before: Stored, edited: Stored, now: Stored): Stored {
  const [old, present] = [by_id(before), by_id(now)];
  const own_ids = ids_among(old, by_id(edited), (id, other) => id === other);
  const mine = with_ids(edited, own_ids);
  // What authors have added is in the file only if that has taken it over.
  const ids = ids_among(present, new Map([...by_id(mine), ...old]), (id) => old.has(id));
  const [known, own] = [before, mine].map((steps) => by_id(with_ids(steps, ids))) as [Steps, Steps];
  const is_in_order = isDeepStrictEqual(
    [...own.keys()].filter((id) => known.has(id)),
    [...known.keys()].filter((id) => own.has(id)),
  );
  const [was, edits, file] = [known, own, present].map((steps) => ({ ...[...steps.values()] }));
  const made = by_id(merged_steps(was, edits, file));
  const ordered = is_in_order ? by_id(merged_steps(was, file, edits)) : made;
  return { ...[...ordered.keys()].map((id) => made.get(id)) };
}

/**
 * The ids that steps have among others: that of the one that does the same, or else of one of its type that may be it.
 * What isn't there gets an id that no other has.
 */
function ids_among(
  others: Steps,
  steps: Steps,
  may_be: (id: string, other: string) => boolean,
): Ids {
  const free = new Map(others);
  const ids: Ids = new Map();
  const find = (is_same: (id: string, other: string) => boolean) => {
    for (const id of steps.keys()) {
      if (ids.has(id)) continue;
      const found = [id, ...free.keys()].find((other) => free.has(other) && is_same(id, other));
      if (found === undefined) continue;
      ids.set(id, found);
      free.delete(found);
    }
  };
  const without_id = (step: Stored, id: string) => with_ids(step, new Map([...ids, [id, '']]));
  const does_same = (id: string, other: string) =>
    isDeepStrictEqual(
      without_id(steps.get(id), id),
      with_ids(others.get(other), new Map([[other, '']])),
    );
  const type_of = (step: Stored) => value_at(step, ['%x']);
  find(does_same);
  find((id, other) => may_be(id, other) && type_of(steps.get(id)) === type_of(others.get(other)));
  // Some name those that are known only now.
  find(does_same);
  for (const id of steps.keys()) {
    let own = id;
    while (others.has(own) || (own !== id && steps.has(own))) own += '_before';
    if (!ids.has(id)) ids.set(id, own);
  }
  return ids;
}

/** Later steps name earlier ones by their ids. */
function with_ids(value: Stored, ids: Ids): Stored {
  if (typeof value === 'string') return ids.get(value) ?? value;
  if (!is_plain_record(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, with_ids(part, ids)]));
}
