/*
 * Turns messages of an item type into operators of its lists. A message qualifies when it takes no
 * argument and has a fixed return type; the operator then wraps the list in a TransformList that
 * names the message. Labels are put together from the message's own description, with a prefix
 * where a chain begins.
 */
import { DROPDOWN_DESCRIPTION_CONTEXT } from '@/constants/core';
import { TransformList } from '@/db/values/TransformList';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { Message } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list, list_type } from '@/lang/ktype_ids';
import { type ListOperator, type ListOperators, list_or_empty } from './list_operator';

/** What an item answers without being asked for an argument, the list answers for each item. */
export const mapped_operators = (type: KtypeObject): ListOperators =>
  Object.fromEntries(
    type.get_messages().flatMap((message) => {
      const { arg_ktype, ret_ktype } = message.spec ?? {};
      // A return type that is a function hangs on the raw expression, so no list type could be
      // named for it here.
      if (arg_ktype || typeof ret_ktype !== 'string') return [];
      return [[message.name(), for_each_item(type, message, ret_ktype)]];
    }),
  );

function for_each_item(type: KtypeObject, message: Message, ret_ktype: string): ListOperator {
  const name = message.name();
  // Decides both the declared type and the result, which have to agree: a message that gives a
  // list of texts yields one flat list of texts, not a list of lists.
  const gives_lists = is_list(ret_ktype);
  const { section, spot_data, field_names, description_for_sliding_palette } = message.spec ?? {};
  return {
    description: (node, options) =>
      (begins_mapping(node, options) ? ':each item' : '') + message.description(node, options),
    section,
    spot_data,
    field_names,
    description_for_sliding_palette,
    ret_ktype: gives_lists ? ret_ktype : list_type(ret_ktype),
    arg_ktype: null,
    compound_message: true,
    no_composer: name === 'convert_to_list',
    fn(list, arg, properties, _raw) {
      const each = new TransformList(list_or_empty(list, type), {
        ktype_id: type.id(),
        message: name,
        properties,
        _raw,
        arg,
      });
      return gives_lists ? each.flatten() : each;
    },
  };
}

/** In a chain of such operators ":each item" stands once, on the first. */
function begins_mapping(node: AuthorValue, options: AuthorValue): boolean {
  // An entry in the dropdown is read by itself, so it gets the prefix wherever it stands.
  if (options?.for_consumer === DROPDOWN_DESCRIPTION_CONTEXT) return true;
  // In a list followed by A and then B, the parent of B is A. What stands before A is a list, so B
  // goes without the prefix.
  const parent = options?.parent_node ?? node?.prior?.();
  // Only operators have something before them.
  return !parent?.prior?.().get_ktype?.()?.is_list();
}
