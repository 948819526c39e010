import * as server from '@/db/postgres_constraints';
import type { AggregateOptions } from '@/db/query_utils';
import { as_literal } from '@/db/values/literal_lists';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { S } from '@/lang/json/shrinks';
import { list_type } from '@/lang/ktype_ids';
import { verbose } from '@/logger';
import {
  is_list_value,
  type ListOperator,
  type ListOperators,
  list_or_empty,
} from './list_operator';

const section = 'Operators';

/** Operators that count and find items, or take a part of the list. */
export function reading_operators(type: KtypeObject): ListOperators {
  const T = type.id();
  // Shared by both operators, so one is the exact opposite of the other.
  const contains = (list: AuthorValue, item: AuthorValue) =>
    list_or_empty(list, type).contains(item, type);
  const one_item: Pick<ListOperator, 'section' | 'ret_ktype'> = { section, ret_ktype: T };
  const some_items = { section, ret_ktype: list_type(T), arg_ktype: 'number' };
  return {
    count: counts(':count', section),
    contains: {
      description: ' contains ',
      section,
      ret_ktype: 'sys.bool',
      arg_ktype: T,
      fn: contains,
      build_pg_constraint: server.contains,
      build_pg_r_constraint: server.in_array,
      build_pg_relationship: server.contains_both,
    },
    not_contains: {
      description: " doesn't contain ",
      section,
      ret_ktype: 'sys.bool',
      arg_ktype: T,
      // What is no list contains nothing, so the answer for it is true.
      fn: (list, item) => !contains(list, item),
      build_pg_constraint: server.not_contains,
      build_pg_r_constraint: server.not_in,
      build_pg_relationship: server.not_contains_both,
    },
    first_element: {
      ...one_item,
      description: ':first item',
      // A method and not an arrow function, because the empty value of the return type is reached
      // through `this`.
      fn(list) {
        return item_at(list, 0) ?? this.ret_ktype_null();
      },
    },
    last_element: {
      ...one_item,
      description: ':last item',
      fn(list) {
        // For an empty list the index is -1, which `item_at` refuses, so the result is the type's
        // empty value.
        return item_at(list, length_of(list) - 1) ?? this.ret_ktype_null();
      },
    },
    random_element: {
      ...one_item,
      description: ':random item',
      fn(list, _arg, _properties, _raw, { random_generator }) {
        const n = length_of(list);
        // Answered before any number is drawn, since there is no index to choose from.
        if (!n) return this.ret_ktype_null();
        // The generator of the context has precedence. Without one, a list of 3 gives index 0, 1
        // or 2.
        const index = random_generator?.random(0, n) ?? Math.floor(Math.random() * n);
        return item_at(list, index) ?? this.ret_ktype_null();
      },
    },
    specific_item: {
      ...one_item,
      description: ':item #',
      arg_ktype: 'number',
      fn(list, position, _properties, raw) {
        // Written as a negation so that undefined and NaN are caught too; `position < 1` would be
        // false for both.
        if (!is_list_value(list) || !(position >= 1)) return this.ret_ktype_null();
        // Position 2.5 becomes 1.5 and is rounded up to index 2, the third item.
        const index = whole(position - 1, Math.ceil, OFFSET, position, raw);
        return item_at(list, index) ?? this.ret_ktype_null();
      },
    },
    limit_to: {
      ...some_items,
      description: ':items until #',
      fn(list, count, _properties, raw) {
        // A missing number gives an empty list, not the whole one.
        if (is_absent(count)) return list_or_empty(null, type);
        // Rounded down, so a limit of 2.9 keeps two items.
        const max = whole(
          count,
          Math.floor,
          'user trying to cap list at decimal value',
          count,
          raw,
        );
        return as_literal(list_or_empty(list, type).capped(max));
      },
    },
    list_from: {
      ...some_items,
      description: ':items from #',
      fn(list, position, _properties, raw) {
        if (is_absent(position)) return list_or_empty(null, type);
        // Rounded up as for a single item, so position 1 skips nothing and position 2.5 starts at
        // the third item, the same one that `specific_item` would give.
        const offset = whole(position - 1, Math.ceil, OFFSET, position, raw);
        return as_literal(list_or_empty(list, type).offset(offset));
      },
    },
    contains_list: {
      description: ' contains list ',
      section,
      ret_ktype: 'sys.bool',
      arg_ktype: list_type(T),
      // An argument that is no list asks for nothing, so the answer is true even if the list
      // itself is missing.
      fn: (list, items) =>
        !is_list_value(items) || list_or_empty(list, type).contains_all(items, type),
    },
  };
}

export const approximate_count = (): ListOperator => {
  // Takes over everything from the plain count, its cache id included, and replaces only `fn`.
  const { fn, ...count } = counts(':approximate count', 'Other Operators');
  return {
    ...count,
    fn(list, arg, properties, raw, context, options) {
      // `call` hands on `this`, and the extra option is added to a copy so the caller's options
      // stay unchanged.
      return fn?.call(this, list, arg, properties, raw, context, {
        ...options,
        should_approx: true,
      });
    },
  };
};

const is_absent = (value: AuthorValue) => value == null;

/**
 * Asks for a single child at the index and doesn't load the rest of the list.
 */
const item_at = (list: AuthorValue, index: number): AuthorValue =>
  is_list_value(list) && index >= 0 ? list.get_children(index, 1)[0] : null;
const length_of = (list: AuthorValue): number => (is_list_value(list) ? list.length_or_zero() : 0);

const OFFSET = 'user trying to offset list from decimal value';

/** Positions are whole numbers: authors who compute others may want to know. */
function whole(
  position: number,
  round: (position: number) => number,
  complaint: string,
  arg: AuthorValue,
  raw: StoredJSON,
): number {
  const rounded = round(position);
  // The log entry is the only trace of rounding; the operator carries on with the whole number.
  if (rounded !== position) verbose(complaint, { arg, arg_string: String(arg), raw });
  return rounded;
}

/**
 * Who compares a count with 5 needs to know only on which side of 5 it lies, which takes no full
 * count. The operator that follows then gets a number that lies there.
 */
const offsets: ReadonlyMap<string, { when_true: number; when_false: number }> = new Map([
  ['greater_than', { when_true: 1, when_false: -1 }],
  ['greater_or_equal_than', { when_true: 1, when_false: -1 }],
  ['less_than', { when_true: -1, when_false: 1 }],
  ['less_or_equal_than', { when_true: -1, when_false: 1 }],
  ['equals', { when_true: 0, when_false: -1 }],
  ['not_equals', { when_true: -1, when_false: 0 }],
]);

/**
 * Applies only when the next message is one of those above and its argument is stored as a plain
 * number. An argument that is itself an expression leads to a full count.
 */
function following_comparison(raw: StoredJSON) {
  const next = raw?.[S.next];
  const offset = offsets.get(next?.[S.name]);
  const n = next?.[S.args];
  return offset && typeof n === 'number' ? { ...offset, n, name: next[S.name] } : undefined;
}

function count(list: AuthorValue, raw: StoredJSON, options?: AggregateOptions): number {
  // Something without a `length` method counts as 0, before any comparison is looked at.
  if (typeof list?.length !== 'function') return 0;
  const comparison = following_comparison(raw);
  if (!comparison) return list.length(options) ?? 0;
  const { n, name, when_true, when_false } = comparison;
  // For "count > 5" on 8 items, `length_greater_than(5)` is true and 5 + 1 = 6 is returned, so 6 >
  // 5 holds. On 3 items it returns 4, and 4 > 5 fails. The number is fit only for the comparison
  // that follows, not for display.
  return n + (list[`length_${name}`](n, options) ? when_true : when_false);
}

const counts = (description: string, section: string): ListOperator => ({
  description,
  section,
  ret_ktype: 'number',
  can_be_cached: true,
  fn: (list, _arg, _properties, raw, _context, options) => count(list, raw, options),
  // The result depends on the comparison that follows, so it has to be part of the cache key.
  // "count > 5" gets "5_greater_than" and can't be mixed up with a count compared with 7.
  message_cache_id({ raw }) {
    const comparison = following_comparison(raw);
    return comparison ? `${comparison.n}_${comparison.name}` : '';
  },
});
