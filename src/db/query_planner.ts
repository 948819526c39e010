import { ADVANCED_SEARCH_CONSTRAINT } from '@/constants/special_keys';
import { create_sort_function } from '@/u/shared/compare';
import { dehydrate_tree } from './hydrate';
import type { SearchConstraint } from './search_constraints';

/** What the phone can test by itself. */
const IN_MEMORY_CONSTRAINT_TYPES: ReadonlySet<string | undefined> = new Set([
  'equals',
  'not equal',
  'is_empty',
  'is_not_empty',
  'in',
  'not in',
  'contains',
  'not contains',
  'empty',
  'not empty',
  'greater than',
  'gte',
  'less than',
  'lte',
  'not true',
]);

export function can_execute_in_memory(constraint: SearchConstraint): boolean {
  const { key, constraint_type, opts = [] } = constraint;
  if (key === ADVANCED_SEARCH_CONSTRAINT) return true;
  if (constraint_type === 'and' || constraint_type === 'or') {
    return opts.every(can_execute_in_memory);
  }
  return IN_MEMORY_CONSTRAINT_TYPES.has(constraint_type);
}

const sort_text = ({ key, constraint_type, value }: SearchConstraint) =>
  `${key}${constraint_type}${JSON.stringify(dehydrate_tree(value ?? null))}`;

/**
 * Sorts the list in place into the one order that stands for these constraints, on the server too;
 * what the phone can test comes last.
 */
export function sort_constraints(constraints: SearchConstraint[]): SearchConstraint[] {
  const ranks = new Map(
    constraints.map((one) => [one, `${Number(can_execute_in_memory(one))}${sort_text(one)}`]),
  );
  return constraints.sort(create_sort_function((one) => ranks.get(one)));
}
