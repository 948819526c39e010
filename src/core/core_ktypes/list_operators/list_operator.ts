import { LIST_WRAPPER } from '@/db/values/class_names';
import type { ListWrapper } from '@/db/values/ListWrapper';
import * as value_registry from '@/db/values/value_registry';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';

/** An operator of lists, as it is for items of one type. */
export interface ListOperator extends MessageSpec {
  /** False where the items don't allow it. */
  should_include?: boolean;
}
export type ListOperators = Record<string, ListOperator>;

export const is_list_value = (value: AuthorValue): value is ListWrapper =>
  value_registry.is(value, LIST_WRAPPER);

/** What is no list counts as an empty one. */
export const list_or_empty = (value: AuthorValue, type: KtypeObject): ListWrapper =>
  is_list_value(value) ? value : list_of(type, []);

export const list_of = (type: KtypeObject, items: AuthorValue[]): ListWrapper =>
  or_throw().db_instance().static_list(type.id(), items);

/** Items of a list are things or other values: an option's attributes count as fields too. */
export const has_fields = (type: KtypeObject): boolean =>
  !!type.plugin.bindable || !!type.option_set();
