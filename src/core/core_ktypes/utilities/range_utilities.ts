/*
 * Supplies what range types have in common, whatever their ends are: reading, casting, comparing,
 * and a table of operators. A caller passes to_number and from_number, and all comparing is done
 * on numbers between the two. Nearly everything goes through ordered_ends, which puts the smaller
 * end first and gives null for a range that can't be read, so the tests of the operators can rely
 * on low <= high. The functions given here work on values at hand, while the constraints from the
 * server module are attached beside them.
 */
import * as server from '@/db/postgres_constraints';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { compares, equals, is_empty, is_not_empty, not_equals } from './common_messages';
import { RANGE_OPERATORS as name } from './stored_names';

/**
 * Null or undefined says that the end can't be read, which makes the whole range count as empty.
 */
type ToNumber = (end: AuthorValue) => number | null | undefined;
type FromNumber = (number: number) => AuthorValue;

/** Both ends as they are stored, in that order. */
export function get_array_from_range(range: AuthorValue): [start: AuthorValue, end: AuthorValue] {
  // Takes a runtime range with an all method as well as a plain array. Null gives two undefined
  // ends.
  const ends = typeof range?.all === 'function' ? range.all() : range;
  return [ends?.[0], ends?.[1]];
}

/** The smaller end first, or nothing when an end can't be read. */
function ordered_ends(range: AuthorValue, to_number: ToNumber): [number, number] | null {
  // Since map also passes the index, to_number must not have a second parameter with a meaning of
  // its own. The same holds for from_number in cast_range.
  const [start, end] = get_array_from_range(range).map(to_number);
  if (typeof start !== 'number' || typeof end !== 'number') return null;
  // [9, 3] becomes [3, 9].
  return start <= end ? [start, end] : [end, start];
}

/** A range that can't be read whole is empty. */
export function cast_range(
  range: AuthorValue,
  to_number: ToNumber,
  from_number: FromNumber,
): AuthorValue[] {
  return ordered_ends(range, to_number)?.map(from_number) ?? [];
}

/** As plugin code gets an empty range, and gives it back. */
export const is_empty_list = (value: AuthorValue): boolean =>
  Array.isArray(value) && value.length === 0;

/** Two unreadable ranges are equal; the order of the ends doesn't matter. */
export function same_range(a: AuthorValue, b: AuthorValue, to_number: ToNumber): boolean {
  const [one, other] = [ordered_ends(a, to_number), ordered_ends(b, to_number)];
  // Two nulls compare undefined with undefined and are equal; null against [3, 9] compares
  // undefined with 3 and is not.
  return one?.[0] === other?.[0] && one?.[1] === other?.[1];
}

/** The operators of a range type whose ends are of the type `end_ktype`. */
export function create_range_ktype_messages(
  end_ktype: string,
  to_number: ToNumber,
  from_number: FromNumber,
): Record<string, MessageSpec> {
  // "date" gives "date_range", so a type of that name has to exist for the arguments.
  const range_ktype = `${end_ktype}_range`;

  const end_of = (description: string, index: 0 | 1): MessageSpec => ({
    description,
    section: 'Operators',
    ret_ktype: end_ktype,
    fn(range) {
      const ends = ordered_ends(range, to_number);
      // The index counts ordered ends, not stored ones: the start of [9, 3] is 3.
      return ends ? from_number(ends[index]) : null;
    },
  });
  /** False as soon as one side is empty. */
  const with_range = (
    description: string,
    build_pg_constraint: unknown,
    test: (range: [number, number], other: [number, number]) => boolean,
  ) => ({
    ...compares(description, range_ktype, (value, arg) => {
      const [range, other] = [ordered_ends(value, to_number), ordered_ends(arg, to_number)];
      return !!range && !!other && test(range, other);
    }),
    build_pg_constraint,
  });
  const with_point = (
    description: string,
    build_pg_constraint: unknown,
    test: (range: [number, number], point: number) => boolean,
  ) => ({
    ...compares(description, end_ktype, (value, arg) => {
      const [range, point] = [ordered_ends(value, to_number), to_number(arg)];
      // The type is tested and not the truth of the value, because 0 is a valid point.
      return !!range && typeof point === 'number' && test(range, point);
    }),
    build_pg_constraint,
  });

  // Touching ends count differently by type. Number ranges [1, 5] and [5, 8] overlap, since 5 <=
  // 5, but date ranges with such ends don't, since 5 < 5 fails. "Greater than" needs a gap: [6, 8]
  // is greater than [1, 5], [5, 8] is not. The two tests for emptiness replace the common fn, so
  // that a range with one unreadable end is empty too.
  return {
    [name.start]: end_of("'s start", 0),
    [name.end]: end_of("'s end", 1),
    [name.equals]: equals(range_ktype, (a, b) => same_range(a, b, to_number)),
    [name.not_equals]: not_equals(range_ktype, (a, b) => same_range(a, b, to_number)),
    [name.contains_point]: with_point(
      ' contains ',
      server.range_contains,
      ([low, high], at) => low <= at && at <= high,
    ),
    [name.contains]: with_range(
      ' contains range ',
      server.range_contains,
      (a, b) => a[0] <= b[0] && b[1] <= a[1],
    ),
    [name.contained_by]: with_range(
      ' is contained in ',
      server.range_contained_by,
      (a, b) => b[0] <= a[0] && a[1] <= b[1],
    ),
    [name.overlaps]: with_range(
      ' overlaps with ',
      server.range_overlaps,
      // A booking may begin when the last one ends.
      end_ktype === 'date'
        ? (a, b) => a[0] < b[1] && b[0] < a[1]
        : (a, b) => a[0] <= b[1] && b[0] <= a[1],
    ),
    [name.greater_than]: with_range(' > ', server.range_greater_than, (a, b) => a[0] > b[1]),
    [name.greater_than_point]: with_point(
      ' begins after ',
      server.range_greater_than,
      ([low], at) => low > at,
    ),
    [name.less_than]: with_range(' < ', server.range_less_than, (a, b) => a[1] < b[0]),
    [name.less_than_point]: with_point(
      ' ends before ',
      server.range_less_than,
      ([, high], at) => high < at,
    ),
    [name.is_empty]: { ...is_empty(), fn: (range) => !ordered_ends(range, to_number) },
    [name.is_not_empty]: { ...is_not_empty(), fn: (range) => !!ordered_ends(range, to_number) },
  };
}
