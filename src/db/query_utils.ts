import { NO_DB_CONSTRAINTS } from '@/constants/db';
import { ADVANCED_SEARCH_CONSTRAINT, ALL_DB_FIELDS, UNIQUE_ID } from '@/constants/special_keys';
import * as ktypes from '@/lang/ktypes';
import { base64 } from '@/u/client/buffer';
import type { QueryNode } from './db';
import { dehydrate_tree } from './hydrate';
import { decimal_sum } from './in_memory/numeric_operations';
import type { SortSpec } from './in_memory/sorting';
import type { Aggregation, BatchFunction, Grouping } from './plans/plan_kind';
import type { SearchConstraint } from './search_constraints';

export * from './in_memory/local_constrain';
export * from './in_memory/sorting';
export { locale_compare, make_sort_comparer } from './in_memory/value_order';
export { EMAIL_CONSTRAINTS } from './search_constraint_defs';

const SERVER_TESTS_OF_IDS: ReadonlySet<string | undefined> = new Set([
  'equals',
  'not equal',
  'in',
  'not in',
  'less than',
  'greater than',
]);

/**
 * The constraints as a query holds them. Date ranges that only touch don't overlap, since a booking may begin when
 * the last one ends: what is sought ends a millisecond earlier, and begins one later.
 */
export function plain_constraints(ktype_id: string, given: SearchConstraint[]): SearchConstraint[] {
  const constraints: SearchConstraint[] = dehydrate_tree(given);
  return constraints.map((constraint) => {
    const { key = '', constraint_type, value } = constraint;
    if (constraint_type !== 'range_overlaps' || !(value?.[1] - value?.[0] > 1)) return constraint;
    const is_of_dates = ktypes.get(ktype_id).get_message(key).ret_ktype_id() === 'date_range';
    return is_of_dates ? { ...constraint, value: [value[0] + 1, value[1] - 1] } : constraint;
  });
}

/** Whether the server can apply the constraint to a search of the type. */
export function can_execute_in_db(ktype_id: string, constraint: SearchConstraint): boolean {
  const { key, constraint_type } = constraint;
  if (ktype_id === 'user') {
    if (key === 'StripeCustomerID' || key === 'user_signed_up') return true;
    if (key === 'email') {
      return constraint_type === 'email_equals' || constraint_type === 'email_contains_string';
    }
  }
  if (constraint_type === 'and' || constraint_type === 'or') return true;
  if (key === UNIQUE_ID) return SERVER_TESTS_OF_IDS.has(constraint_type);
  if (key === ALL_DB_FIELDS) return true;
  if (!key || key === ADVANCED_SEARCH_CONSTRAINT) return false;
  const message = ktypes.get(ktype_id).get_message(key);
  return !!message.is_lookup() && !NO_DB_CONSTRAINTS.includes(message.ret_ktype_id());
}

export const ID_LIKE_SORT_FIELDS: readonly unknown[] = [UNIQUE_ID];

/** Whether a search may go on after the last id that it gave. */
export const can_use_cursor_pagination = ({ sorts_list }: QueryNode): boolean =>
  (sorts_list ?? []).every(({ sort_field }: SortSpec) => ID_LIKE_SORT_FIELDS.includes(sort_field));

/** Gives the one value of a plan, once, to a reader of one item at its beginning. */
export function ensure_single<T>(
  _plan: QueryNode,
  from: number,
  compute: () => T[],
): BatchFunction<T> {
  let answered = from > 0;
  return (count = 1) => {
    if (answered || count !== 1) return [];
    answered = true;
    return compute();
  };
}

export interface AggregateOptions {
  should_approx?: boolean;
  /** The server may answer with an earlier result. */
  cacheable?: boolean;
}

/** Under this name the planner notes that the server was asked for the aggregate. */
export const aggregate_started_key = (
  name: string,
  field?: string | null,
  options?: AggregateOptions | null,
): `CallAggregate_started_${string}` =>
  `CallAggregate_started_${name}${field ? `_${field}` : ''}${
    options?.should_approx ? '_approximate' : ''
  }${options?.cacheable ? '_cached' : ''}`;

type LocalChange = (
  was_in: boolean,
  is_in: boolean,
  old_value: number | null | undefined,
  new_value: number | null | undefined,
  current: number,
) => number;

/** What an aggregate becomes when one thing changes. The others must be asked of the server anew. */
export const AGGREGATE_LOCAL_CHANGE: ReadonlyMap<string, LocalChange> = new Map([
  ['count', (was_in, _is_in, _old, _new, current) => current + (was_in ? -1 : 1)],
  [
    'sum',
    (_was, _is, old_value, new_value, current) =>
      decimal_sum([current, new_value ?? 0, -(old_value ?? 0)]),
  ],
  [
    'product',
    (_was, _is, old_value, new_value, current) => (current * (new_value ?? 1)) / (old_value ?? 1),
  ],
] satisfies [string, LocalChange][]);

/** The type of the rows of a grouped list, which holds their definition. */
export function get_group_by_ktype_id(
  ktype_id: string,
  groupings: Grouping[],
  aggregations: Aggregation[],
): string {
  const type = ktypes.get(ktype_id);
  const describe = (name: string, prefix = ''): [string, string] => {
    const field = type.get_message(name);
    return [prefix + field.description(undefined, true), field.ret_ktype_id()];
  };
  const definition = Object.fromEntries([
    ...groupings.map(({ message }, index) => [`grouping${index}`, describe(message)]),
    ...aggregations.map(({ fn, message }, index) => [
      `agg${index}`,
      message ? describe(message, `${fn} of `) : [fn, 'number'],
    ]),
  ]);
  return `struct.${base64(JSON.stringify({ caption: 'Grouping', definition }))}`;
}
