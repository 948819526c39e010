import * as server from '@/db/postgres_constraints';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_blank } from '@/u/shared/k_object';
import { on_server } from '@/u/shared/run_environment';

/** Operators that many data types offer in the same words. */

export const is_empty = (section = 'Operators'): MessageSpec => ({
  description: ' is empty',
  section,
  ret_ktype: 'sys.bool',
  fn: is_blank,
  build_pg_constraint: server.is_empty,
});

export const is_not_empty = (section = 'Operators'): MessageSpec => ({
  description: ' is not empty',
  section,
  ret_ktype: 'sys.bool',
  fn: (value) => !is_blank(value),
  build_pg_constraint: server.is_not_empty,
});

type Comparison = (value: AuthorValue, arg: AuthorValue) => boolean;

export const compares = (
  description: string,
  arg_ktype: string,
  fn: Comparison,
  section = 'Operators',
): MessageSpec => ({ description, section, ret_ktype: 'sys.bool', arg_ktype, fn });

export const equals = (arg_ktype: string, same: Comparison = identical): MessageSpec => ({
  ...compares(' is ', arg_ktype, same),
  build_pg_constraint: server.equals,
  build_pg_r_constraint: server.equals,
  build_pg_relationship: server.equals_both,
});

export const not_equals = (arg_ktype: string, same: Comparison = identical): MessageSpec => ({
  ...compares(' is not ', arg_ktype, (value, arg) => !same(value, arg)),
  build_pg_constraint: server.not_equals,
  build_pg_r_constraint: server.not_equals,
  build_pg_relationship: server.not_equals_both,
});

export const identical: Comparison = (value, arg) => value === arg;

/** What the author chose for an operator's property, or "..." while nothing is chosen. */
export function chosen(node: AuthorValue, property: string): string {
  const place = node?.property(property);
  return (place && !place.is_empty() && place.get_static()) || '...';
}

/** Ends a description: with a blank and the choice, as `name` puts it, or with "...". */
export function ending_with(
  node: AuthorValue,
  property: string,
  name = (choice: string) => choice,
): string {
  const choice = chosen(node, property);
  return choice === '...' ? choice : ` ${name(choice)}`;
}

/**
 * For what only the server can compute. Recorded in a workflow's frozen state, the phone's stand-in
 * would be taken for the real value.
 */
export const only_server_knows = () => !on_server();
