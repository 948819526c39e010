import { RANDOM_SORTING, UNSORTED } from '@/constants/special_keys';
import { ensure_valid_location } from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_api_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { shuffle_array } from '@/u/shared/arrays';
import { OwnerError, UnexpectedError } from '@/u/shared/errors';
import { inspect } from '@/u/shared/inspect';
import { own } from '@/u/shared/k_object';
import { distance } from '../search_constraint_defs';
import { compare_values, sort_by } from './value_order';

type Id = string | null | undefined;

/** One sorting of a list; later ones decide between items that are equal under it. */
export interface SortSpec {
  /** A field, a special key, or a place to measure the distance from. */
  sort_field?: string | DistanceSort | null;
  descending?: boolean | null;
  /** By the item itself. */
  self?: boolean;
  sort_on_id?: boolean;
}
export interface DistanceSort {
  location_field: string;
  geo_reference: AuthorValue;
}

/** Sorts things, or values of the type, in place. */
export function sort_in_memory<T extends AuthorValue>(
  items: T[],
  sorts_list: SortSpec[],
  ktype_id?: Id,
): T[] {
  const [first] = sorts_list;
  if (first?.sort_field === RANDOM_SORTING) return shuffle_array(items);
  if (first?.sort_field === UNSORTED) return items;
  const sorts = first ? sorts_list : [{ sort_on_id: true }];
  return sort_by(
    items,
    sorts.map((sort) => ({ extract: extractor(sort, ktype_id), descending: !!sort.descending })),
  );
}

/** What the server compares too: the stored value. */
function extractor(sort: SortSpec, ktype_id: Id): (item: AuthorValue) => unknown {
  const { sort_field, self, sort_on_id } = sort;
  if (sort_on_id) return (item) => item?._id?.();
  if (self) return (item) => item;
  if (!sort_field) return () => null;
  if (typeof sort_field !== 'string') return distance_to(sort_field);
  const options = ktypes.get(ktype_id).option_set();
  if (options) {
    return (item) => (item ? options.value(item).attr(sort_field) : null);
  }
  return (item) => {
    if (!item) return null;
    if (typeof item.child === 'function') return item.child(sort_field).raw();
    return api_value(item, sort_field, ktype_id);
  };
}

function distance_to({ location_field, geo_reference }: DistanceSort) {
  const start = ensure_valid_location(geo_reference, true);
  return (item: AuthorValue) => {
    const end = ensure_valid_location(item?.child?.(location_field).raw(), true);
    return start && end && distance(start, end);
  };
}

function api_value(sort_item: AuthorValue, sort_field: string, ktype_id: Id): AuthorValue {
  if (!is_api_type(ktype_id)) {
    throw new UnexpectedError('Trying to sort on a bad object', {
      ktype_id,
      sort_item,
      string_entry: inspect(sort_item),
    });
  }
  const message = ktypes.get(ktype_id).get_message(sort_field);
  if (!message.is_not_found()) return message.evaluate_without_cast(sort_item);
  throw new OwnerError('Sorting on this type of thing is currently not supported', {
    ktype_id,
    sort_field,
  });
}

/** What places a thing in a sorted list: one entry for each sort. */
export type SortScore = unknown[];

/** A distance is known to the server alone, so it counts as equal. */
export const calculate_sort_score = (
  raw_data: AuthorValue,
  sorts_list?: SortSpec[] | null,
): SortScore =>
  (sorts_list ?? []).map(({ sort_field }) =>
    typeof sort_field === 'string' ? own(raw_data, sort_field) : 0,
  );

/** Whether `a` stands before `b`. Where the server alone knows the order, the scores are positions. */
export function is_less_than(
  sorts_list: SortSpec[] | null | undefined,
  id_a: string,
  score_a: SortScore,
  id_b: string,
  score_b: SortScore,
  server_sorted?: boolean,
): boolean {
  if (server_sorted) return (score_a[0] as number) < (score_b[0] as number);
  for (const [index, { descending }] of (sorts_list ?? []).entries()) {
    const order = compare_values(score_a[index], score_b[index], !!descending);
    if (order) return order < 0;
  }
  return id_a < id_b;
}
