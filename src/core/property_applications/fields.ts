import type { FieldRecord } from '@/lang/contracts/fields';

type Fields = Record<string, FieldRecord>;

function map_values<T, Result>(record: Record<string, T>, fn: (value: T) => Result) {
  const mapped: Record<string, Result> = {};
  for (const name of Object.keys(record)) mapped[name] = fn(record[name] as T);
  return mapped;
}

/** Each field with its default. */
export const with_defaults = (defaults: Record<string, unknown>): Fields =>
  map_values(defaults, (value) => (value === undefined ? {} : { default: value }));

/**
 * Where an element stands and how large it is belongs to the element alone. A style that carried it
 * would win over elements of old versions, also with nothing in it.
 */
export const of_element_alone = (fields: Fields): Fields =>
  map_values(fields, (field) => ({ ...field, prop_not_in_style: true }));

/** What the editor's property panel shows among the fields. */
export const edit_only = (...names: string[]): Fields =>
  Object.fromEntries(names.map((name) => [name, { no_states: true, only_edit_mode: true }]));
