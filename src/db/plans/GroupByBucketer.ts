/*
 * Ties the general bucketer to the app by supplying how a field is read, how an error is made and
 * what the current time zone is. The work of finding buckets is inherited.
 */
import { dehydrate_tree } from '@/db/hydrate';
import { Bucketer } from '@/db/in_memory/grouping';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import Lib from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import type { Aggregation, Grouping } from './plan_kind';

type Read = (item: AuthorValue, field: string) => AuthorValue;

/** Reads the fields of values of the type, in stored form. */
export function reader_of(ktype_id: string): Read {
  // Looked up once, so that the returned reader can serve many items and fields.
  const type = ktypes.get(ktype_id);
  return (item, field) => dehydrate_tree(type.get_message(field).evaluate_without_cast(item));
}

/** Puts values of one data type into their buckets. */
export class GroupByBucketer extends Bucketer<AuthorValue> {
  readonly aggregations: Aggregation[];

  constructor(
    prev_ktype_id: string,
    groupings: Grouping[],
    aggregations: Aggregation[],
    read = reader_of(prev_ktype_id),
  ) {
    super(groupings, {
      read,
      error: (message, data) => new UnexpectedError(message, { ...data }),
      // Looked up when called and not on construction; it gives undefined while `Lib()` has no
      // instance.
      own_timezone: () => Lib()?.current_timezone(),
    });
    // Can be set only after `super`, so the base constructor must not count on it.
    this.aggregations = aggregations;
  }
}
