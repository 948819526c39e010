import { isDeepStrictEqual } from 'node:util';
import { merged_steps, STEPS } from '../../../src/lang/editor_json/workflow_steps.ts';
import { is_plain_record } from '../../../src/u/shared/k_object/kinds.ts';
import { type Path, type Stored, value_at, with_value } from './editor_places.ts';

const PROPERTIES = '%p';
const TYPE = '%x';

const entries_of = (value: Stored) => Object.entries(is_plain_record(value) ? value : {});

/** Elements, views and workflows have ids, by which they are the same wherever somebody puts them. */
const id_of = (value: Stored) =>
  is_plain_record(value) && TYPE in value && typeof value.id === 'string' ? value.id : undefined;

/** The parts of an expression mean something only together, and those of a list have only their positions. */
const is_whole = (value: Stored): boolean =>
  !id_of(value) &&
  entries_of(value).some(([key, part]) => key === TYPE || (/^\d+$/.test(key) && !id_of(part)));

/**
 * What authors have made of a definition, made of the one that takes its place. Where both have changed the same,
 * the authors' edit stays: its place is in the editor, where they see it, and nobody else has it yet.
 */
export function with_edits(before: Stored, edited: Stored, now: Stored): Stored {
  const [places_before, own_places] = [before, edited].map((tree) => new Map(places_in(tree)));
  let made = merged(before, edited, now);
  for (const [id, place] of places_in(now)) {
    const [old_place, own_place] = [places_before?.get(id), own_places?.get(id)];
    // Thrown away, wherever the file has it by now.
    if (old_place && !own_place) made = with_value(made, place, null);
    if (!own_place || isDeepStrictEqual(place, own_place)) continue;
    // What the file has moved stands at its new place, and with its edits at the old one.
    const is_twice = [place, own_place].every((path) => id_of(value_at(made, path)) === id);
    if (!is_twice) continue;
    const has_moved = !isDeepStrictEqual(old_place, own_place);
    const [stays, goes] = has_moved ? [own_place, place] : [place, own_place];
    const old = old_place ? value_at(before, old_place) : null;
    const whole = merged(old, value_at(edited, own_place), value_at(now, place));
    made = with_value(with_value(made, goes, null), stays, whole);
  }
  return made;
}

function merged(before: Stored, edited: Stored, now: Stored, key = ''): Stored {
  if (isDeepStrictEqual(before, edited)) return now;
  if (isDeepStrictEqual(before, now)) return edited;
  if (key === STEPS) return merged_steps(before, edited, now);
  const can_be_split = [edited, now].every((value) => is_plain_record(value) && !is_whole(value));
  if (!can_be_split) return edited;
  const names = new Set([...entries_of(now), ...entries_of(edited)].map(([name]) => name));
  const members = [...names].map((name) => {
    const [old, own, other] = [before, edited, now].map((value) => value_at(value, [name]));
    const is_untouched = isDeepStrictEqual(old, own);
    const takes_all = key === PROPERTIES && !is_untouched;
    return [name, takes_all ? own : merged(old, own, other, name)] as const;
  });
  return Object.fromEntries(members.filter(([, value]) => value !== null));
}

/** From the outside in. The steps of workflows are merged by their ids. */
function places_in(stored: Stored, path: Path = []): Array<[id: string, place: Path]> {
  return entries_of(stored).flatMap(([key, value]) => {
    if (key === STEPS) return [];
    const place = [...path, key];
    const id = id_of(value);
    const inside = places_in(value, place);
    return id ? [[id, place], ...inside] : inside;
  });
}
