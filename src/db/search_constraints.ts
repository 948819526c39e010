/*
 * Turns a constraint as evaluated from the app's definition into the one that a search carries, or
 * into undefined when it is to be dropped. A handful of resolvers differ in how they treat an
 * empty value, and null_not_dropped decides between dropping the constraint and searching for
 * emptiness. When the module loads, the table of names by resolver is flattened into one map,
 * which get and all read.
 */
import { from_address } from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_blank } from '@/u/shared/k_object';

/** One condition on the things of a search. All of a list apply. */
export interface SearchConstraint {
  /** A field, or one of the special keys; absent where `opts` joins others. */
  key?: string;
  constraint_type?: string;
  value?: AuthorValue;
  opts?: SearchConstraint[];
  /** The id of the type of the tested value. */
  self?: string;
}

interface Given {
  /** As evaluated from the app's definition. */
  entry: SearchConstraint;
  /** An empty value is searched for; else the constraint does not apply. */
  null_not_dropped?: boolean;
}
/**
 * Undefined means that the constraint sets no condition; it does not mean that nothing is found.
 */
type Resolve = (given: Given) => SearchConstraint | undefined;

export interface SearchConstraintType {
  name: string;
  takes_no_value(): boolean;
  takes_list(): boolean;
  resolve_constraint: Resolve;
}

/** No thing meets it, so that the search needs no server. */
const find_nothing = ({ key }: SearchConstraint) => ({ key, constraint_type: 'return_empty_set' });

const without_value: Resolve = ({ entry: { key, constraint_type, self } }) => ({
  key,
  constraint_type,
  self,
});

/**
 * A value that is not blank passes on the entry itself, not a copy.
 */
const with_value: Resolve = ({ entry, null_not_dropped }) => {
  if (!is_blank(entry.value)) return entry;
  return null_not_dropped ? find_nothing(entry) : undefined;
};

/**
 * Unlike with_value, an empty list that must not be dropped stays an empty list: 'in' then finds
 * nothing, but 'not in' excludes nothing. A value that is neither an array nor has an all() counts
 * as empty.
 */
const with_list: Resolve = ({ entry, null_not_dropped }) => {
  const value = Array.isArray(entry.value) ? entry.value : (entry.value?.all?.() ?? []);
  return value.length || null_not_dropped ? { ...entry, value } : undefined;
};

/**
 * A blank value with null_not_dropped becomes 'is_empty' without a value. Otherwise the flag is
 * not handed on, so that with_value drops a blank.
 */
const equals: Resolve = ({ entry, null_not_dropped }) =>
  null_not_dropped && is_blank(entry.value)
    ? without_value({ entry: { ...entry, constraint_type: 'is_empty' } })
    : with_value({ entry });

const geographic_search: Resolve = ({ entry, null_not_dropped }) => {
  const origin = entry.value?.origin_address;
  if (is_blank(origin)) return null_not_dropped ? find_nothing(entry) : undefined;
  // Both levels are copied, so the evaluated entry keeps its origin as it was, and range and unit
  // are carried along.
  return { ...entry, value: { ...entry.value, origin_address: from_address(origin) } };
};

/**
 * A name belongs in one group only; in a second one, the later group would win.
 */
const names_by_resolution = new Map<Resolve, string[]>([
  [equals, ['equals']],
  [geographic_search, ['geographic_search']],
  [
    without_value,
    ['is_empty', 'is_not_empty', 'empty', 'not empty', 'not true', 'is_true', 'is_false'],
  ],
  [
    with_list,
    [
      'in',
      'not in',
      'range_contains',
      'range_contained_by',
      'range_overlaps',
      'range_greater_than',
      'range_less_than',
    ],
  ],
  [
    with_value,
    [
      'not equal',
      'contains',
      'not contains',
      'greater than',
      'gte',
      'less than',
      'lte',
      'text contains',
      'not text contains',
      'text contains string',
      'not text contains string',
      'contains_all_fields',
      'prefix_search',
      'match_phrase_prefix',
      'email_equals',
      'email_contains_string',
      'email_prefix_search',
      'range_contains_point',
      'range_greater_than_point',
      'range_less_than_point',
    ],
  ],
]);

const types = new Map<string, SearchConstraintType>();
for (const [resolve_constraint, names] of names_by_resolution) {
  // Told by the resolver's identity: 'equals' answers false, although it may call without_value.
  const takes_no_value = () => resolve_constraint === without_value;
  const takes_list = () => resolve_constraint === with_list;
  for (const name of names) {
    types.set(name, { name, takes_no_value, takes_list, resolve_constraint });
  }
}

export const get = (name: string): SearchConstraintType | undefined => types.get(name);
export const all = (): SearchConstraintType[] => [...types.values()];
