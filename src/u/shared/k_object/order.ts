import { BUILTIN_FIELDS } from '@/constants/builtin_fields';
import type { AuthorValue } from '@/lang/contracts/values';
import * as sorting from '@/u/shared/compare';
import { is_record } from './kinds';

type Dynamic = Record<string, AuthorValue>;

/*
 * Keys that are whole numbers come first in every record, in rising order; the functions here can
 * place only the others.
 */

/** A repeated key keeps its first place and takes its last value. */
export function to_object<T>(pairs: Iterable<readonly [PropertyKey, T]>): Record<string, T> {
  return Object.fromEntries(pairs);
}

export function map_values<T, R>(
  record: Record<string, T>,
  fn: (value: T, key: string) => R,
): Record<string, R> {
  return to_object(Object.entries(record).map(([key, value]) => [key, fn(value, key)]));
}

/** One level deep. */
export function flatten<T>(list: ReadonlyArray<T | readonly T[]> | null | undefined): T[] {
  return (list?.flat() as T[] | undefined) ?? [];
}

/** The keys in the order of their lower-cased forms. Of keys that differ only there the last stays. */
export function sort_obj<T>(record: Record<string, T>): Record<string, T> {
  const last = new Map(Object.keys(record).map((key) => [key.toLowerCase(), key]));
  const keys = [...last].sort(([a], [b]) => sorting.compare(a, b));
  return to_object(keys.map(([, key]) => [key, record[key] as T]));
}

/** Members with texts first, in the order of their lower-cased texts; those without a value last. */
export function get_sorted_object_by_values<T>(record: Record<string, T>): Record<string, T> {
  const rank = (value: unknown) => (typeof value === 'string' ? 0 : value == null ? 2 : 1);
  const text = (value: unknown) => (typeof value === 'string' ? value.toLowerCase() : '');
  const entries = Object.entries(record);
  entries.sort(([, a], [, b]) => rank(a) - rank(b) || sorting.compare(text(a), text(b)));
  return to_object(entries);
}

/** Orders the choices of a field list by label, with the built-in fields at the end. */
export function sort_data_fields<F extends { display: string; value: string }>(
  fields: readonly F[],
): F[] {
  const built_in = (field: F) => field.value === '_id' || BUILTIN_FIELDS.includes(field.value);
  const own = fields.filter((field) => !built_in(field));
  own.sort((a, b) => sorting.compare(a.display.toLowerCase(), b.display.toLowerCase()));
  return [...own, ...fields.filter(built_in)];
}

/** The same data with the keys in one order, so that equal data gives equal JSON texts. */
export function stableSort(value: AuthorValue): AuthorValue {
  return Array.isArray(value) ? value.map(stableSort) : with_sorted_keys(value, stableSort);
}

/** As `stableSort`, but lists stay as they are. */
export function stableSortLanguages(value: AuthorValue): AuthorValue {
  return Array.isArray(value) ? value : with_sorted_keys(value, stableSortLanguages);
}

function with_sorted_keys(value: AuthorValue, sort: (member: AuthorValue) => AuthorValue) {
  if (!is_record(value)) return value;
  const keys = Object.keys(value).sort();
  return to_object(keys.map((key) => [key, sort(value[key])]));
}

/** Only the members with truthy values; with `deep`, in everything that is kept too. */
export function stripFalsy(record: Dynamic, deep = false): Dynamic {
  const kept = Object.entries(record).filter(([, value]) => value);
  if (!deep) return to_object(kept);
  const strip = (value: AuthorValue) =>
    is_record(value) || typeof value === 'function' ? stripFalsy(value, true) : value;
  return to_object(kept.map(([key, value]) => [key, strip(value)]));
}
