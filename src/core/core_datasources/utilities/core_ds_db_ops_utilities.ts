/*
 * Prepares search constraints for use and turns the answers of outside calls into typed values.
 * Stored constraints pass one by one through resolve, which leaves the decision about values to
 * the constraint's type. The answer of a call is converted by the plugin of its type, singly or
 * item by item. Helpers for sorting are passed on from their own module.
 */
import { ADVANCED_SEARCH_CONSTRAINT, UNIQUE_ID } from '@/constants/special_keys';
import type { SearchConstraint } from '@/db/search_constraints';
import * as search_constraints from '@/db/search_constraints';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { error_append_args, UnexpectedError } from '@/u/shared/errors';

export {
  _get_sortable_ktypes,
  get_key_value,
  get_sorts_list,
  is_field_okay,
} from './sorts_list';

/** As a definition stores them: a list, or a record of them. */
export type ConstraintEntries =
  readonly (SearchConstraint | null)[] | Record<string, SearchConstraint | null> | null;

export const constraints_without_values = search_constraints
  .all()
  .filter((type) => type.takes_no_value())
  .map(({ name }) => name);

/** The constraints that apply. One without a value does not, unless `null_not_dropped`. */
export function resolve_constraints(
  entries?: ConstraintEntries,
  null_not_dropped = false,
): SearchConstraint[] {
  // Object.values treats a list and a record alike. Null entries and those that resolve to nothing
  // become an empty array, which flatMap removes.
  return Object.values(entries ?? {}).flatMap(
    (entry) =>
      (entry && error_append_args({ entry }, () => resolve(entry, null_not_dropped))) || [],
  );
}

function resolve(entry: SearchConstraint, null_not_dropped: boolean): SearchConstraint | undefined {
  if (entry.key === ADVANCED_SEARCH_CONSTRAINT) return entry;
  // Has to come before the next check, which would otherwise drop a unique id constraint stored
  // without a type.
  if (entry.key === UNIQUE_ID) entry.constraint_type ??= 'equals';
  if (!entry.constraint_type) return undefined;
  const type = search_constraints.get(entry.constraint_type);
  // A type that is missing means an unfinished entry and is skipped, but one that is named and
  // unknown is an error.
  if (!type) throw new UnexpectedError(`Unknown search constraint ${entry.constraint_type}`);
  return type.resolve_constraint({ entry, null_not_dropped });
}

/** What a call of an outside service gave, as a value of the call's type or a list of such. */
export function convert_api_call_to_db_object(
  result: AuthorValue,
  { ktype_id, is_list }: { ktype_id: string; is_list?: boolean },
): AuthorValue {
  const { plugin } = ktypes.get(ktype_id);
  // The converter is looked for only when an item is converted, so an empty list passes even if
  // the type has none.
  const convert = (item: AuthorValue) => {
    if (plugin.convert_to_kestro_instance) return plugin.convert_to_kestro_instance(item);
    const { appname } = or_throw();
    throw new UnexpectedError(`value ${ktype_id} missing convert_to_kestro_instance`, {
      ktype_id,
      appname: appname(),
      result,
    });
  };
  if (!is_list) return convert(result);
  return or_throw()
    .db_instance()
    .static_list(ktype_id, Array.from(result ?? [], convert));
}
