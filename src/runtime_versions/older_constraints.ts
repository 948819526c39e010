/*
 * Resolves search constraints in the ways that runtime versions 4 and 6 register. Both resolvers
 * pass through resolve_each, which walks the entries and drops those that come out undefined, and
 * both leave the value itself to resolve_value. The one for version 6 can first rewrite empty
 * values into constraints of another type.
 */
import { ADVANCED_SEARCH_CONSTRAINT, UNIQUE_ID } from '@/constants/special_keys';
import type { ConstraintEntries } from '@/core/core_datasources/utilities/core_ds_db_ops_utilities';
import type { SearchConstraint, SearchConstraintType } from '@/db/search_constraints';
import * as search_constraints from '@/db/search_constraints';
import { is_blank } from '@/u/shared/k_object';

/**
 * An unknown type counts as taking a value.
 */
const takes_value = (type: string) => !search_constraints.get(type)?.takes_no_value();

/** A constraint whose value is empty never applies. */
export function resolve_constraints_4(entries?: ConstraintEntries): SearchConstraint[] {
  return resolve_each(entries, (entry, type) => {
    const { key, constraint_type } = entry;
    if (!takes_value(type)) return entry;
    const resolved = resolve_value(entry, type);
    // For types that take a list, only key, type and value are kept. A dropped constraint stays
    // undefined.
    return resolved && search_constraints.get(type)?.takes_list()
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
    // Read after the rewriting, which may have changed it: equals with '' goes on as is_empty.
    const type = entry.constraint_type as string;
    const { key, constraint_type, self } = entry;
    if (!takes_value(type)) return { key, constraint_type, self };
    // It goes through unresolved, because resolving its empty value could drop it and the search
    // would then find too much.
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
    // The default is written into the given entry itself, and has to come before the next line,
    // which skips entries without a type.
    if (entry.key === UNIQUE_ID) entry.constraint_type ??= 'equals';
    if (entry.constraint_type) resolved.push(resolve(entry, entry.constraint_type));
    if (entry.key === ADVANCED_SEARCH_CONSTRAINT) resolved.push(entry);
  }
  return resolved.filter((constraint) => constraint !== undefined);
}

/** As today, but an empty list after "in" or "not in" applies too. An unknown type needs a value. */
function resolve_value(entry: SearchConstraint, type: string): SearchConstraint | undefined {
  const { resolve_constraint } =
    search_constraints.get(type) ?? (search_constraints.get('equals') as SearchConstraintType);
  return resolve_constraint({ entry, null_not_dropped: ['in', 'not in'].includes(type) });
}

/** An absent value was never configured; only an empty one is searched for. */
function search_for_empty(entry: SearchConstraint, type: string): SearchConstraint {
  // Undefined doesn't count as empty, so such an entry is returned as it came.
  const is_empty = entry.value === null || entry.value === '';
  if (is_empty && type === 'equals') return { ...entry, constraint_type: 'is_empty' };
  // Null under another type that takes a value can match nothing, and neither can a geographic
  // search whose origin address is blank.
  const finds_nothing =
    (is_empty && takes_value(type)) ||
    (type === 'geographic_search' && entry.value && is_blank(entry.value.origin_address));
  return finds_nothing ? { ...entry, constraint_type: 'return_empty_set' } : entry;
}
