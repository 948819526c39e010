import { CALENDAR_GROUPINGS } from '@/constants/db';
import type { Aggregation, Grouping } from '@/db/plans/plan_kind';
import type { AuthorValue } from '@/lang/contracts/values';
import { visible_entries } from '@/lang/json/json_keys';
import { expand, S } from '@/lang/json/shrinks';
import { static_property } from '@/lang/nodes/static_property';
import { is_record } from '@/u/shared/k_object';

type Entry = Record<string, AuthorValue>;

/**
 * How a list is grouped: read from evaluated properties, and from stored ones, whose keys are short
 * and whose values may be expressions. The type of the rows is told from the stored ones, so both
 * have the same entries. A row that its author left empty is none.
 */
export function create_group_by_data(
  _ktype_id: string,
  properties: { groupings?: AuthorValue; aggregations?: AuthorValue },
): { groupings: Grouping[]; aggregations: Aggregation[] } {
  return {
    groupings: entries_of(properties.groupings).flatMap(({ message, ...options }) => {
      if (!message) return [];
      const calendar = CALENDAR_GROUPINGS.includes(options.fn) && {
        timezone_string: options.timezone_string ?? 'browser',
        interval: options.interval ?? 1,
      };
      return [{ message, ...options, ...calendar }];
    }),
    aggregations: entries_of(properties.aggregations).flatMap(({ fn, message }) =>
      fn ? [{ fn, ...(message && fn !== 'count' && { message }) }] : [],
    ),
  };
}

function entries_of(stored: AuthorValue): Entry[] {
  if (!is_record(stored)) return [];
  return visible_entries<AuthorValue>(stored).flatMap(([, entry]) =>
    is_record(entry) ? [filled_members(entry)] : [],
  );
}

const filled_members = (entry: Entry): Entry =>
  Object.fromEntries(
    visible_entries<AuthorValue>(entry)
      .filter(([, value]) => value != null && value[S.type] !== 'Empty')
      .map(([key, value]) => [
        expand(key),
        NAMES.has(expand(key)) ? static_property(value) : value,
      ]),
  );

/** What names a field or a function is chosen once and for all, in whatever form it is stored. */
const NAMES: ReadonlySet<string> = new Set(['message', 'fn']);
