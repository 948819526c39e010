import { STEPS } from '../../../src/lang/editor_json/workflow_steps.ts';
import { is_plain_record } from '../../../src/u/shared/k_object/kinds.ts';
import { type Path, type Stored, value_at, with_value } from './editor_places.ts';

/** An element, view or workflow by itself: those that it holds are parts of their own. */
export interface Part {
  content: Stored;
  /** The id of the part that holds it, and where it is there. */
  holder?: string;
  place: Path;
}

/** By their ids, from the outside in. */
export type Parts = Map<string | undefined, Part>;

/** The id of the definition itself, which holds all others. */
const DEFINITION = '';
export const TYPE = '%x';

export const entries_of = (value: Stored): Array<[key: string, value: Stored]> =>
  Object.entries(is_plain_record(value) ? value : {});

/** By it an element is the same wherever somebody puts it. */
export const id_of = (value: Stored): string | undefined =>
  is_plain_record(value) && TYPE in value && typeof value.id === 'string' ? value.id : undefined;

export const is_position = (key: string): boolean => /^\d+$/.test(key);

/** Elements and data types may have that name, too. */
export const are_steps = (key: string, value: Stored): boolean =>
  key === STEPS && entries_of(value).every(([at]) => is_position(at));

/**
 * Takes definitions of one app apart. Where two parts have one id, nobody can tell which is meant: both stay where
 * they are.
 */
export function taken_apart(...definitions: Stored[]): Parts[] {
  const repeated = new Set(definitions.flatMap((definition) => repeated_in(ids_in(definition))));
  return definitions.map((definition) => parts_of(definition, repeated));
}

function parts_of(definition: Stored, repeated: Set<string>): Parts {
  const parts: Parts = new Map();
  function add(id: string, value: Stored, place: Path, holder?: string): void {
    const part: Part = { content: null, place, holder };
    parts.set(id, part);
    part.content = alone(value, id, []);
  }
  function alone(value: Stored, holder: string, path: Path): Stored {
    if (!is_plain_record(value)) return value;
    const own = entries_of(value).flatMap(([key, inside]) => {
      if (are_steps(key, inside)) return [[key, inside]];
      const place = [...path, key];
      const id = id_of(inside);
      if (id === undefined || repeated.has(id)) return [[key, alone(inside, holder, place)]];
      add(id, inside, place, holder);
      return [];
    });
    return Object.fromEntries(own);
  }
  add(DEFINITION, definition, []);
  return parts;
}

const ids_in = (value: Stored): string[] =>
  entries_of(value).flatMap(([key, inside]) =>
    are_steps(key, inside) ? [] : [id_of(inside) ?? [], ids_in(inside)].flat(),
  );

function repeated_in(ids: string[]): string[] {
  const seen = new Set<string>();
  return ids.filter((id) => seen.has(id) || !seen.add(id));
}

/** Where a page has another id in the file now, and authors have edited the old one, both are there. */
export function put_together(parts: Parts): Stored {
  const held = Map.groupBy(parts, ([, { holder }]) => holder);
  const whole = (id: string | undefined): Stored =>
    (held.get(id) ?? []).reduce((all, [inner, { place }]) => {
      const is_taken = value_at(all, place) !== null;
      const own_place = is_taken ? [...place.slice(0, -1), String(inner)] : place;
      return with_value(all, own_place, whole(inner));
    }, parts.get(id)?.content);
  return whole(DEFINITION);
}
