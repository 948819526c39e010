/*
 * Makes the operators that add, remove and intersect whole items for lists of one type. Adding an
 * item and merging two lists take the same path: concatenate, then drop repeats. Removing one item
 * is a filter, tried first on the items at hand and otherwise expressed as a constraint on the
 * list. Most results pass through `as_literal` on their way out.
 */
import { ADVANCED_SEARCH_CONSTRAINT, UNIQUE_ID } from '@/constants/special_keys';
import { process_list_arg } from '@/core/core_ktypes/utilities/list_utilities';
import { ConcatList } from '@/db/values/ConcatList';
import { IntersectList } from '@/db/values/IntersectList';
import type { ListWrapper } from '@/db/values/ListWrapper';
import { as_literal, filter_literal } from '@/db/values/literal_lists';
import { MinusList } from '@/db/values/MinusList';
import { UniqueList } from '@/db/values/UniqueList';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { create_reduced } from '@/lang/expression_utils';
import { S } from '@/lang/json/shrinks';
import { list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { UnexpectedError } from '@/u/shared/errors';
import { type ListOperators, list_of, list_or_empty } from './list_operator';

/** Operators that add, remove and compare whole items. */
export function combining_operators(type: KtypeObject): ListOperators {
  const T = type.id();
  const gives_list = { section: 'Other Operators', ret_ktype: list_type(T) };
  const with_item = { ...gives_list, arg_ktype: T };
  const with_list = { ...gives_list, arg_ktype: list_type(T) };
  // Both removing operators hang on this, so addresses can be added and merged but not removed.
  const can_remove = T !== 'geographic_address';
  // Brings both sides to list wrappers, so a missing side acts as an empty list and not as an
  // error.
  const both = (list: AuthorValue, other: AuthorValue): [ListWrapper, ListWrapper] => [
    list_or_empty(list, type),
    list_or_empty(other, type),
  ];
  return {
    plus_element: {
      ...with_item,
      description: ':plus item ',
      fn(list, arg) {
        // A cast that gives undefined becomes null, and null adds nothing. The list then still
        // goes through `merged`, so it comes back as a unique list and not as the one that was
        // given.
        const item = type.cast(arg) ?? null;
        return merged(both(list, list_of(type, item === null ? [] : [item])));
      },
    },
    minus_element: {
      ...with_item,
      description: ':minus item ',
      should_include: can_remove,
      fn: (list, arg) => minus_element(type, list_or_empty(list, type), type.cast(arg)),
    },
    minus_list: {
      ...with_list,
      description: ':minus list ',
      should_include: can_remove,
      fn(list, removed) {
        // The order counts: the first list is the one taken from, the second holds what goes.
        const lists = [process_list_arg(T, list), process_list_arg(T, removed)];
        return as_literal(new UniqueList(new MinusList(lists)));
      },
    },
    merged_with: {
      ...with_list,
      description: ' merged with ',
      fn: (list, other) => merged(both(list, other)),
    },
    intersect_with: {
      ...with_list,
      description: ' intersect with ',
      fn: (list, other) => as_literal(new IntersectList(both(list, other))),
    },
  };
}

/**
 * Uniqueness is applied after joining, since an item may stand once in either list and still be
 * double in the two together.
 */
const merged = (lists: ListWrapper[]) => as_literal(new UniqueList(new ConcatList(lists)));

function minus_element(type: KtypeObject, list: ListWrapper, item: AuthorValue): ListWrapper {
  // With nothing to remove, the caller gets the very list it passed in.
  if (item == null) return list;
  // Things are recognised by their `_id` method and compared by id, so two objects for the same
  // thing count as equal whatever else they hold.
  if (typeof item._id === 'function') {
    const value = item._id();
    // The test in memory also drops empty items. When `filter_literal` gives no list, the same
    // exclusion is put as a constraint on the unique id.
    return (
      filter_literal(list, (thing) => !!thing && thing._id() !== value) ??
      list.filter([{ key: UNIQUE_ID, constraint_type: 'not equal', value }])
    );
  }
  const self = comparable_type(type, item);
  const differs = self.get_message('not_equals');
  // The comparison in stored form: the injected list item, then the `not_equals` message with the
  // removed item as its argument. It must say the same as the `evaluate` call below, or the result
  // would depend on which of the two paths a list takes.
  const stored_test = {
    [S.type]: 'InjectedValue',
    [S.next]: {
      [S.type]: 'Message',
      [S.name]: differs.name(),
      [S.args]: create_reduced(item, self.id()),
    },
  };
  return (
    filter_literal(list, (other) => differs.evaluate(other, item)) ??
    list.filter([{ key: ADVANCED_SEARCH_CONSTRAINT, value: stored_test, self: self.id() }])
  );
}

/** Values that are known by a text are compared as texts. */
function comparable_type(type: KtypeObject, item: AuthorValue): KtypeObject {
  if (!type.get_message('not_equals').is_not_found()) return type;
  // Only a text item of a type with a `uid_field` may borrow the comparison of texts; any other
  // type without `not_equals` ends in the error below.
  if (typeof item === 'string' && type.plugin.uid_field) return ktypes.get('text');
  throw new UnexpectedError(
    `minus_element called on a ktype that doesn't have not_equals: ${type.id()}`,
  );
}
