import { rehydrate_tree } from '@/db/hydrate';
import type { AuthorValue, EvaluationResult, StoredJSON } from '@/lang/contracts/values';
import { S } from '@/lang/json/shrinks';
import { or_throw } from '@/lib';

/** Stands for the data type of what is not computed yet: a stored expression. */
export const REDUCED = 'reduced';

/** What `evaluate_properties` gives when a property stayed symbolic: compare by identity. */
export const REDUCED_MARKER = {};

/** The expression with one more operator at the end of its chain. */
export function append(expression: StoredJSON, operator: StoredJSON): StoredJSON {
  const first = { ...expression };
  let last = first;
  while (last[S.next]) {
    last[S.next] = { ...last[S.next] };
    last = last[S.next];
  }
  last[S.next] = operator;
  return first;
}

/** The plain value that a recorded constant stands for; anything else as it is. */
export function unpack(value: AuthorValue): AuthorValue {
  if (value?.[S.type] !== 'Dehydrated' || value[S.next]) return value;
  const { val, value_id } = value[S.properties];
  return rehydrate_tree(or_throw().db_instance(), val, value_id);
}

/**
 * Joins what is known and what is not by "and" or "or": the known side either decides, or leaves
 * the other one alone.
 */
export function join(name: string, known: AuthorValue, symbolic: StoredJSON): EvaluationResult {
  const is_true = unpack(known) === true;
  return is_true === (name === 'or_') ? [is_true, 'sys.bool'] : [symbolic, REDUCED];
}
