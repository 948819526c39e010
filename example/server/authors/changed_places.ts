import { isDeepStrictEqual } from 'node:util';
import { entries_of, type Parts, taken_apart } from './definition_parts.ts';
import type { Stored } from './editor_places.ts';

/** What differs in two definitions of one app: the elements and workflows by their ids, all else by its name. */
export function changed_places(one: Stored, other: Stored): string[] {
  const [own, theirs] = taken_apart(one, other).map(places_in) as [Places, Places];
  const names = new Set([...own.keys(), ...theirs.keys()]);
  return [...names].filter((name) => !isDeepStrictEqual(own.get(name), theirs.get(name)));
}

type Places = Map<string, Stored>;

/** Editors work it out. */
const INDEX = '_index';

const places_in = (parts: Parts): Places =>
  new Map(
    [...parts].flatMap(([id, { content }]) => (id ? [[id, content]] : beside_parts(content))),
  );

/** Data types and other entries of tables; the settings are two tables in one. */
const beside_parts = (definition: Stored): Array<[name: string, value: Stored]> =>
  entries_of(definition)
    .filter(([table]) => table !== INDEX)
    .flatMap(([table, entries]) =>
      table === 'settings'
        ? entries_of(entries).flatMap(([, settings]) => entries_of(settings))
        : entries_of(entries),
    );
