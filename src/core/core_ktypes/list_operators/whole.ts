/*
 * Builds three operators that treat a list as one value: its distinct items, a fixed copy, and a
 * cached run of another operator. Each builder takes the item type and returns a record for the
 * operator table. The first two know their result type from the item type alone, while the third
 * finds its target by name when asked and borrows that target's result type, function and cache
 * id.
 */
import { as_literal } from '@/db/values/literal_lists';
import { UniqueList } from '@/db/values/UniqueList';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { Message } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { S, shrink } from '@/lang/json/shrinks';
import { kestro_null, list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { static_property } from '@/lang/nodes/static_property';
import { is_list_value, type ListOperator, list_of, list_or_empty } from './list_operator';

const section = 'Other Operators';

export const unique = (type: KtypeObject): ListOperator => ({
  description: ':unique elements',
  section,
  ret_ktype: list_type(type.id()),
  fn: (list) => as_literal(new UniqueList(list_or_empty(list, type))),
});

/** The items as they are now, whatever the list becomes. */
export const make_static = (type: KtypeObject): ListOperator => ({
  description: ':make static ',
  section,
  ret_ktype: list_type(type.id()),
  fn(list) {
    // A list is kept only when its own item type matches this one. A single value, nothing at all,
    // or a list of some other type gives an empty list of this type.
    const is_ours = is_list_value(list) && ktypes.get(list.get_item_ktype_id()).matches(type.id());
    return list_of(type, is_ours ? list.all() : []);
  },
});

/** Another operator of the list, whose answer the server may have kept from earlier. */
export function cached_aggregation(type: KtypeObject): ListOperator {
  const operator = (operation: AuthorValue): Message | undefined => {
    // Its own name would lead back here without end.
    if (typeof operation !== 'string' || operation === 'cached_aggregation') return undefined;
    // Looked up when asked, not while the table is being built, because this operator is itself an
    // entry of the table it searches.
    const message = ktypes.get(list_type(type.id())).get_message(operation);
    return message.is_not_found() ? undefined : message;
  };
  return {
    description: (node) => `:cached ${node?.get_static_property('operation') || 'aggregation'}`,
    section,
    ret_ktype: (raw) =>
      operator(static_property(raw?.[S.properties]?.[shrink('operation')]))?.ret_ktype() ??
      kestro_null,
    spot_data: 'SlidableAtom',
    field_names: { operation: {} },
    fn(list, arg, properties, raw, context) {
      const message = operator(properties.operation);
      // The message is passed as "this", since operator functions may ask it for their result
      // type.
      return message?.spec?.fn?.call(message, list, arg, properties, raw, context, {
        cacheable: true,
      });
    },
    message_cache_id: ({ raw, properties }) =>
      operator(properties?.operation)?.message_cache_id({ raw, properties: {} }) ?? '',
  };
}
