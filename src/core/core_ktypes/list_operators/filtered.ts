/*
 * Makes the operator that narrows a list by constraints and then sorts what is left. Constraints
 * on a field arrive evaluated and are passed on as they are. An expression about the item can't be
 * evaluated beforehand, so its value is blanked before evaluation and later taken from the raw
 * properties, where it is reduced as far as the context allows. The two steps depend on each
 * other: what the first blanks, the second has to restore.
 */
import { ADVANCED_SEARCH_CONSTRAINT } from '@/constants/special_keys';
import {
  constraints_field_names,
  sorting_field_names,
} from '@/core/core_datasources/utilities/core_ds_field_names';
import { get_sorts_list } from '@/core/core_datasources/utilities/sorts_list';
import { resolve_sorts } from '@/db/db_utils';
import type { SearchConstraint } from '@/db/search_constraints';
import { SortedList } from '@/db/values/SortedList';
import type { EvalContext } from '@/lang/contracts/context';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { StoredJSON } from '@/lang/contracts/values';
import { reduce } from '@/lang/evaluation/expression_eval';
import { S, shrink } from '@/lang/json/shrinks';
import { list_type } from '@/lang/ktype_ids';
import { is_record } from '@/u/shared/k_object';
import { type ListOperator, list_or_empty } from './list_operator';

/** The items that pass constraints: on a field, or an expression about the item. */
export const filtered = (type: KtypeObject): ListOperator => ({
  description: ':filtered',
  section: 'Other Operators',
  ret_ktype: list_type(type.id()),
  spot_data: 'SlidableAtom',
  field_names: {
    ignore_empty_constraints: {},
    ...constraints_field_names,
    ...sorting_field_names,
  },
  no_frozen_state: true,
  properties_for_pre_evaluation: ({ _properties }) => without_item_expressions(_properties),
  fn(list, _arg, properties, raw, context) {
    const { constraints, ignore_empty_constraints } = properties;
    // Entries become a plain array in their own order, and an empty constraint stays in it as
    // null.
    const given = Object.entries<SearchConstraint | null>(constraints ?? {}).map(
      ([key, constraint]) => {
        if (constraint?.key !== ADVANCED_SEARCH_CONSTRAINT) return constraint;
        // The evaluated value is null here, so the stored expression is fetched from `raw`. Stored
        // places are shrunk keys, hence `shrink(key)`.
        return about_item(constraint, raw[S.properties][S.constraints][shrink(key)], type, context);
      },
    );
    const found = list_or_empty(list, type).filter(given, !ignore_empty_constraints);
    const sorts = get_sorts_list({ ...properties, type_to_find: type.id() });
    // The list's own `sort` knows no distances.
    const sorts_list = resolve_sorts(sorts, true);
    // Without sorts the filtered list is returned itself, with no wrapper around it.
    return sorts_list.length ? new SortedList(found, { sorts_list }) : found;
  },
});

/** What does not hang on the item is worked out here, once. A thing carries its own type. */
function about_item(
  constraint: SearchConstraint,
  stored: StoredJSON,
  type: KtypeObject,
  context: EvalContext,
): SearchConstraint {
  const value = reduce(stored[S.value], context);
  // Spreading `false` adds nothing, so `self` is present only for types that are not bindable.
  return { ...constraint, value, ...(!type.plugin.bindable && { self: type.id() }) };
}

/** Without an item such an expression has no value. */
function without_item_expressions(properties: StoredJSON): StoredJSON {
  const constraints = properties?.[S.constraints];
  if (!is_record(constraints)) return properties;
  const kept = Object.entries<StoredJSON>(constraints).flatMap(([place, entry]) => {
    // Empty places are dropped before evaluation.
    if (entry == null) return [];
    const is_about_item = entry[S.key] === ADVANCED_SEARCH_CONSTRAINT;
    // Only the value is blanked. The key has to survive, because `fn` recognises an expression
    // about the item by it.
    return [[place, is_about_item ? { ...entry, [S.value]: null } : entry]];
  });
  // Returns a copy, so the stored expression is still there when `fn` reads it.
  return { ...properties, [S.constraints]: Object.fromEntries(kept) };
}
