import type { EvalContext } from '@/lang/contracts/context';
import type { EvaluationResult, StoredJSON } from '@/lang/contracts/values';
import { S } from '@/lang/json/shrinks';
import { or_throw } from '@/lib';
import { escape as escape_markup } from '@/u/client/dom';

/*
 * What an author's expressions give to an HTML element is markup, as he means it. The page's address
 * is another matter: any link can hold a script. So what begins with a value of the address is text there,
 * whatever operators follow.
 */

/** For what does not become a part of the markup itself, such as the value of a comparison. */
export const without_markup = (context: EvalContext): EvalContext =>
  context.becomes_markup ? { ...context, becomes_markup: false } : context;

export const is_unsafe = (stored: StoredJSON, { becomes_markup }: EvalContext): boolean =>
  !!becomes_markup && stored[S.type] === 'GetParamFromUrl';

const escape_value = (value: unknown) => (typeof value === 'string' ? escape_markup(value) : value);

export function as_text([value, ktype_id]: EvaluationResult): EvaluationResult {
  const is_list = ktype_id?.startsWith('list.') && typeof value?.all === 'function';
  if (!is_list) return [escape_value(value), ktype_id];
  const items = value.all().map(escape_value);
  return [or_throw().db_instance().static_list(value.get_item_ktype_id(), items), ktype_id];
}
