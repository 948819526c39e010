/*
 * Brings values into the form of typed lists and builds the two operators that ask whether a value
 * is in a list. Both go through is_in, which casts the list and the value to the same type before
 * comparing.
 */
import { LIST_WRAPPER } from '@/db/values/class_names';
import type { ListWrapper } from '@/db/values/ListWrapper';
import * as value_registry from '@/db/values/value_registry';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';

/** The null value of list types. */
export const list_get_kestro_null = () => null;

/** A list whose items are of the type, made from an array where need be, or the null value. */
export function cast_to_list(ktype_id: string, value: AuthorValue): ListWrapper | null {
  if (value_registry.is(value, LIST_WRAPPER)) {
    // A wrapped list is taken or refused as a whole; its items are not cast one by one, as those
    // of an array are.
    return ktypes.get(value.get_item_ktype_id()).matches(ktype_id) ? value : list_get_kestro_null();
  }
  return Array.isArray(value) ? array_to_static_list(ktype_id, value) : list_get_kestro_null();
}

export function process_list_arg(ktype_id: string, value: AuthorValue): ListWrapper {
  // Null or a list of another type becomes an empty list, so "is in" answers false and "is not in"
  // true.
  return cast_to_list(ktype_id, value) ?? array_to_static_list(ktype_id, []);
}

/** Items that the type can't take are left out. */
export function array_to_static_list(ktype_id: string, array: AuthorValue[]): ListWrapper {
  const type = ktypes.get(ktype_id);
  // Only null and undefined are dropped after the cast; 0, false and an empty text stay.
  const items = array.map((item) => type.cast(item)).filter((item) => item != null);
  return or_throw().db_instance().static_list(ktype_id, items);
}

export function build_is_contained_by_list(ktype_id: string): MessageSpec {
  return {
    description: ' is in ',
    section: 'Other Operators',
    ret_ktype: 'sys.bool',
    arg_ktype: list_type(ktype_id),
    fn: (value, list) => is_in(ktype_id, value, list),
  };
}

export function build_is_not_contained_by_list(ktype_id: string): MessageSpec {
  return {
    ...build_is_contained_by_list(ktype_id),
    description: ' is not in ',
    // Has to follow the spread, which brings in the opposite test.
    fn: (value, list) => !is_in(ktype_id, value, list),
  };
}

function is_in(ktype_id: string, value: AuthorValue, list: AuthorValue): boolean {
  const type = ktypes.get(ktype_id);
  return process_list_arg(ktype_id, list).contains(type.cast(value), type);
}
