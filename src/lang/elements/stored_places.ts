import { get_static } from '@/lang/expressions/static_values';
import { shrink } from '@/lang/json/shrinks';
import type { AuthorValue, JSONNode } from '@/lang/types';

/** Where a record may keep what is no property of its type, the first place found first. */
const places = {
  style: ['own', 'properties'],
  element_version: ['own', 'properties'],
} as const;

const read = {
  own: (json: JSONNode, stored_name: string) => json._raw_child(stored_name),
  properties: (json: JSONNode, stored_name: string) =>
    json._raw_gchild(shrink('properties'), stored_name),
};

/** The record's value of `name`, wherever the app keeps it; null when it has none. */
export function stored_member(json: JSONNode, name: keyof typeof places): AuthorValue {
  for (const place of places[name]) {
    const value = get_static(read[place](json, shrink(name)));
    if (value !== null && value !== '') return value;
  }
  return null;
}
