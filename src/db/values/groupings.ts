/*
 * Tests groupings and aggregations against what the type of the items supports, and throws an
 * UnexpectedError at the first that does not fit. Groupings come back as copies with their range
 * bounds dehydrated, while aggregations come back as the array that was passed in.
 */
import { CALENDAR_GROUPINGS, SUPPORTED_AGGREGATIONS } from '@/constants/db';
import { can_aggregate_on, can_group_on, can_group_with } from '@/db/db_utils';
import { dehydrate_tree } from '@/db/hydrate';
import type { Aggregation, Grouping } from '@/db/plans/plan_kind';
import { UnexpectedError } from '@/u/shared/errors';

/** What the items of the type can be grouped by; the bounds of a range in plain form. */
export function checked_groupings(groupings: Grouping[], ktype_id: string): Grouping[] {
  return groupings.map((grouping) => {
    const { fn, message, timezone_string } = grouping;
    const data = { fn, ktype_id, message };
    if (!can_group_on(ktype_id).includes(message)) {
      throw new UnexpectedError('bad grouping message', data);
    }
    if (fn && !can_group_with(ktype_id, message).includes(fn)) {
      throw new UnexpectedError('bad grouping function', data);
    }
    if (fn && CALENDAR_GROUPINGS.includes(fn) && !timezone_string) {
      throw new UnexpectedError(`grouping fn ${fn} requires a timezone string`);
    }
    // A shallow copy takes the new bounds, so the caller's grouping keeps its own start and end.
    const plain = { ...grouping };
    for (const end of ['start', 'end'] as const) {
      // The loose test skips null and undefined but lets a bound of 0 through.
      if (plain[end] != null) plain[end] = dehydrate_tree(plain[end]);
    }
    return plain;
  });
}

export function checked_aggregations(aggregations: Aggregation[], ktype_id: string): Aggregation[] {
  for (const { fn, message } of aggregations) {
    if (!SUPPORTED_AGGREGATIONS.includes(fn)) {
      throw new UnexpectedError(`bad aggregation function: ${fn}`);
    }
    // An aggregation without a message passes on its function alone.
    if (message && !can_aggregate_on(fn, ktype_id).includes(message)) {
      throw new UnexpectedError('bad aggregation message', { fn, ktype_id, message });
    }
  }
  return aggregations;
}
