/*
 * Turns a list into one text in two ways. `join` shows items as their type displays them and puts
 * a fixed separator between them. `format_as_text` evaluates the author's content once per item,
 * in a context where that item is the injected value.
 */
import { EVAL_TYPE } from '@/constants/hydration';
import type { EvalContext } from '@/lang/contracts/context';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { S, shrink } from '@/lang/json/shrinks';
import { with_pause_tick } from '@/u/shared/incremental';
import { own } from '@/u/shared/k_object';
import { cast_to_string } from '@/u/shared/k_string';
import type { ListOperator } from './list_operator';

/**
 * Accepts plain arrays and values with an `all` method; anything else has no items.
 */
export const items_of = (value: AuthorValue): AuthorValue[] =>
  Array.isArray(value) ? value : typeof value?.all === 'function' ? value.all() : [];

/** An item that has no text to show counts as an empty one. */
export const join_texts = (
  value: AuthorValue,
  show: (item: AuthorValue) => AuthorValue,
  separator: string,
): string =>
  items_of(value)
    .map(with_pause_tick((item: AuthorValue) => show(item) ?? '', 10))
    .join(separator === 'line_break' ? '\n' : separator);

/** One text of the texts that show the items. */
export const join = (type: KtypeObject): ListOperator => ({
  description: ' join with ',
  section: 'Operators',
  ret_ktype: 'text',
  arg_ktype: 'text',
  should_include: type.has_runmode_display(),
  editor: { static: true, default: ', ' },
  // The separator is cast to text first, and `join_texts` then turns the word "line_break" into a
  // real line break.
  fn: (list, separator, _properties, _raw, context) =>
    join_texts(list, (item) => type.runmode_display(item, context), cast_to_string(separator)),
});

/** One text of what the author writes about each item. */
export const format_as_text = (): ListOperator => ({
  description: ':format as text',
  section: 'Other Operators',
  ret_ktype: 'text',
  spot_data: 'SlidableAtom',
  no_frozen_state: true,
  field_names: {
    content: { prop_type: EVAL_TYPE.thunk },
    delimiter: { prop_type: EVAL_TYPE.thunk },
  },
  // `content` and `delimiter` arrive as functions of a context, because their value may differ
  // from item to item.
  fn(list, _arg, { content, delimiter }, raw, context) {
    if (typeof list?.get_children !== 'function' || !raw) return this.ret_ktype_null();
    const items: AuthorValue[] = list.all();
    if (!items.length) return this.ret_ktype_null();
    // The type is taken from the list at hand, with text as the fallback.
    const ktype_id = list.get_item_ktype_id() ?? 'text';
    // Looked up in the stored properties, which show whether the author set a delimiter at all.
    const has_delimiter = !!own(raw[S.properties], shrink('delimiter'));
    return items
      .map((item, position) => {
        const about_item = with_item(context, item, ktype_id);
        const is_last = position === items.length - 1;
        // The delimiter follows its item and is evaluated about that item; the last item gets
        // none. Items A, B and C with "; " give "A; B; C".
        const parts = [content(about_item), has_delimiter && !is_last ? delimiter(about_item) : ''];
        return parts.map(cast_to_string).join('');
      })
      .join('');
  },
});

/**
 * Builds a new context for each item, so items don't see each other's value and the surrounding
 * context stays as it was.
 */
const with_item = (context: EvalContext, item: AuthorValue, ktype_id: string): EvalContext => ({
  ...context,
  datasources: {
    ...context.datasources,
    // Placed after the spread so that it takes precedence over an injected value from an outer
    // expression.
    injected_value: () => item,
    injected_value_ktype: () => ktype_id,
  },
});
