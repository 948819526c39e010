import { ADVANCED_SEARCH_CONSTRAINT, UNIQUE_ID } from '@/constants/special_keys';
import {
  type ConstraintEntries,
  constraints_without_values,
} from '@/core/core_datasources/utilities/core_ds_db_ops_utilities';
import type { SearchConstraint } from '@/db/search_constraints';
import { from_address } from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/types';

const membership = ['in', 'not in'];
const ranges = [
  'range_contains',
  'range_contained_by',
  'range_overlaps',
  'range_greater_than',
  'range_less_than',
];
const lists = [...membership, ...ranges];

const is_blank = (value: AuthorValue) => value === null || value === undefined || value === '';
const takes_value = (type: string) => !constraints_without_values.includes(type);

/** A constraint whose value is empty never applies. */
export function resolve_constraints_4(entries?: ConstraintEntries): SearchConstraint[] {
  return resolve_each(entries, (entry, type) => {
    const { key, constraint_type } = entry;
    if (!takes_value(type)) return entry;
    const resolved = resolve_value(entry, type);
    return resolved && lists.includes(type)
      ? { key, constraint_type, value: resolved.value }
      : resolved;
  });
}

/** With `keep_empty`, an empty value is searched for. */
export function resolve_constraints_6(
  entries?: ConstraintEntries,
  keep_empty = false,
): SearchConstraint[] {
  return resolve_each(entries, (given, given_type) => {
    const entry = keep_empty ? search_for_empty(given, given_type) : given;
    const type = entry.constraint_type as string;
    const { key, constraint_type, self } = entry;
    if (!takes_value(type)) return { key, constraint_type, self };
    return type === 'return_empty_set' ? entry : resolve_value(entry, type);
  });
}

function resolve_each(
  entries: ConstraintEntries | undefined,
  resolve: (entry: SearchConstraint, type: string) => SearchConstraint | undefined,
): SearchConstraint[] {
  const resolved: (SearchConstraint | undefined)[] = [];
  for (const entry of Object.values(entries ?? {})) {
    if (!entry) continue;
    if (entry.key === UNIQUE_ID) entry.constraint_type ??= 'equals';
    if (entry.constraint_type) resolved.push(resolve(entry, entry.constraint_type));
    if (entry.key === ADVANCED_SEARCH_CONSTRAINT) resolved.push(entry);
  }
  return resolved.filter((constraint) => constraint !== undefined);
}

function resolve_value(entry: SearchConstraint, type: string): SearchConstraint | undefined {
  if (lists.includes(type)) {
    const value = Array.isArray(entry.value) ? entry.value : (entry.value?.all?.() ?? []);
    return value.length || membership.includes(type) ? { ...entry, value } : undefined;
  }
  if (type !== 'geographic_search') return is_blank(entry.value) ? undefined : entry;
  const origin = entry.value?.origin_address;
  if (is_blank(origin)) return undefined;
  return { ...entry, value: { ...entry.value, origin_address: from_address(origin) } };
}

/** An absent value was never configured; only an empty one is searched for. */
function search_for_empty(entry: SearchConstraint, type: string): SearchConstraint {
  const is_empty = entry.value === null || entry.value === '';
  if (is_empty && type === 'equals') return { ...entry, constraint_type: 'is_empty' };
  const finds_nothing =
    (is_empty && takes_value(type)) ||
    (type === 'geographic_search' && entry.value && is_blank(entry.value.origin_address));
  return finds_nothing ? { ...entry, constraint_type: 'return_empty_set' } : entry;
}
