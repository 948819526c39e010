import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue, EvaluationResult, StoredJSON } from '@/lang/contracts/values';
import { S } from '@/lang/json/shrinks';
import { kestro_null } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import { get_or_make } from '@/u/shared/get_or_make';
import { is_record, map_values } from '@/u/shared/k_object';

/*
 * An expression about the items of a list is evaluated for each of them, and anew with every letter
 * that somebody types into a search field. What it reads of an item stays the same meanwhile.
 */

/** Works a part of an answer out once: other questions about the same thing may need it, too. */
export type Recall = <T>(part: string, read: () => T) => T;

/** For things of which nothing is remembered. */
export const read_anew: Recall = (_part, read) => read();

/** The value of a stored expression for an item, of the given data type. */
export function evaluate_for_item(
  stored: StoredJSON,
  item: AuthorValue,
  ktype_id: string,
  recall: Recall,
): AuthorValue {
  const { evaluate } = or_throw();
  const of_item = context_of(
    () => item,
    () => ktype_id,
  );
  if (recall === read_anew || !is_record(stored)) return evaluate(stored, of_item)[0];

  const read = (source: StoredJSON): EvaluationResult => {
    const part = parts.get(source);
    return part ? recall(part.name, () => evaluate(part.expression, of_item)) : [item, ktype_id];
  };
  const in_parts = get_or_make(expressions_in_parts, stored, () => with_parts(stored));
  const of_parts = context_of(
    (source) => read(source)[0],
    // An operator that a type lacks ends the expression: nothing has no operators at all.
    (source) => read(source)[1] ?? kestro_null,
  );
  return evaluate(in_parts, of_parts)[0];
}

const context_of = (
  value: (source: StoredJSON) => AuthorValue,
  ktype_id: (source: StoredJSON) => string,
): EvalContext => ({
  advanced_search: true,
  datasources: {
    injected_value: (_properties, _context, source) => value(source),
    injected_value_ktype: (_properties, _context, source) => ktype_id(source),
  },
});

/** What hangs on the item alone. */
interface Part {
  name: string;
  expression: StoredJSON;
}

/** By the expression that stands for the part. */
const parts = new WeakMap<StoredJSON, Part>();
const expressions_in_parts = new WeakMap<StoredJSON, StoredJSON>();

/** The fields of the item, and what simple operators make of them, become parts of the expression. */
function with_parts(stored: StoredJSON): StoredJSON {
  if (!is_record(stored)) return stored;
  if (stored[S.type] !== 'InjectedValue') return with_parts_inside(stored);
  const operators: StoredJSON[] = [];
  let rest = stored[S.next];
  for (; is_record(rest) && is_simple(rest); rest = rest[S.next]) operators.push(rest);
  if (!operators.length) return with_parts_inside(stored);

  const chain = operators.reduceRight<StoredJSON>(
    (next, operator) => ({ ...operator, [S.next]: next }),
    undefined,
  );
  const expression = { ...stored, [S.next]: chain };
  const source = { [S.type]: 'InjectedValue', [S.next]: with_parts(rest) };
  parts.set(source, { name: JSON.stringify(expression), expression });
  return source;
}

/** It needs nothing but what stands before it. */
const is_simple = (operator: StoredJSON): boolean =>
  operator[S.type] === 'Message' && operator[S.args] == null && operator[S.properties] == null;

/** An operator's properties may be about the items of another list. */
function with_parts_inside(stored: StoredJSON): StoredJSON {
  const copy = { ...stored };
  for (const member of [S.args, S.next]) {
    if (is_record(copy[member])) copy[member] = with_parts(copy[member]);
  }
  if (copy[S.type] === 'TextExpression') {
    copy[S.entries] = map_values<StoredJSON, StoredJSON>(copy[S.entries] ?? {}, with_parts);
  }
  return copy;
}
