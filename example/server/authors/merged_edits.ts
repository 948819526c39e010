import { isDeepStrictEqual } from 'node:util';
import { is_plain_record } from '../../../src/u/shared/k_object/kinds.ts';
import {
  are_steps,
  entries_of,
  id_of,
  is_position,
  type Part,
  type Parts,
  put_together,
  TYPE,
  taken_apart,
} from './definition_parts.ts';
import { type Stored, value_at } from './editor_places.ts';
import { steps_with_edits } from './file_steps.ts';

const PROPERTIES = '%p';

/** As it was before both have changed it, as the authors have it, and as the file has it now. */
type Three = [known: Parts, own: Parts, present: Parts];

/**
 * What authors have made of a definition, made of the one that takes its place. Where both have changed the same,
 * the authors' edit stays: somebody looks at it before it is live.
 */
export function with_edits(before: Stored, edited: Stored, now: Stored): Stored {
  const three = taken_apart(before, edited, now) as Three;
  const made = [...left_of(placed(three), three)].map(([id, part]): [string | undefined, Part] => {
    const [old, own, other] = three.map((parts) => parts.get(id)?.content ?? null);
    return [id, { ...part, content: own && other ? merged(old, own, other) : (own ?? other) }];
  });
  return put_together(new Map(made));
}

/** Each part is where the file has it now, unless authors have moved it, or it would hold itself. */
function placed([known, own, present]: Three): Parts {
  const made: Parts = new Map(own);
  const is_within = (id: string | undefined, other: string | undefined): boolean =>
    id !== undefined && (id === other || is_within(made.get(id)?.holder, other));
  for (const [id, part] of present) {
    const [old, mine] = [known.get(id), own.get(id)];
    const is_as_before = old?.holder === mine?.holder && isDeepStrictEqual(old?.place, mine?.place);
    if (is_as_before && made.has(part.holder) && !is_within(part.holder, id)) made.set(id, part);
  }
  return made;
}

/** What the file has thrown away stays, as a whole, if something in it is edited or has no other place. */
function left_of(made: Parts, [known, own, present]: Three): Parts {
  const is_gone = (id: string | undefined) => known.has(id) && !present.has(id);
  const gone_with = (id: string | undefined): string | undefined => {
    const holder = made.get(id)?.holder;
    return is_gone(holder) ? gone_with(holder) : id;
  };
  const has_to_stay = (id: string | undefined) =>
    !is_gone(id) || !isDeepStrictEqual(known.get(id), own.get(id));
  const stay = new Set([...made.keys()].filter(has_to_stay).map(gone_with));
  return new Map([...made].filter(([id]) => stay.has(gone_with(id))));
}

/** The parts of an expression mean something only together, and those of a list have only their positions. */
const is_whole = (value: Stored): boolean =>
  !id_of(value) &&
  entries_of(value).some(([key, part]) => key === TYPE || (is_position(key) && !id_of(part)));

function merged(before: Stored, edited: Stored, now: Stored, key = ''): Stored {
  if (isDeepStrictEqual(before, edited)) return now;
  if (isDeepStrictEqual(before, now)) return edited;
  if (are_steps(key, edited) && are_steps(key, now)) return steps_with_edits(before, edited, now);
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
