/*
 * Serves a list written into the node itself, by slices from a cursor that starts at `from`.
 */
import { ALL_MAX } from '@/constants/db';
import type { AuthorValue } from '@/lang/contracts/values';
import * as logger from '@/logger';
import type { PlanKind } from './plan_kind';

/** A literal list. */
export const Static: PlanKind = {
  get_ret_ktype: ({ ktype_id, value_id }) => ktype_id ?? value_id ?? null,
  fn({ data, ktype_id }, from) {
    // Missing data counts as an empty list; only data that is no array is rebuilt.
    const items = Array.isArray(data ?? []) ? (data ?? []) : rebuild(data, ktype_id);
    let position = from;
    return (count = ALL_MAX) => {
      const batch = items.slice(position, position + count);
      position += count;
      return batch;
    };
  },
};

/** Some stored lists came back as records keyed by position. */
function rebuild(data: AuthorValue, ktype_id: unknown): AuthorValue[] {
  logger.error('Bad array rehydrated', { data, ktype_id });
  const list: AuthorValue[] = [];
  for (const [key, value] of Object.entries(data)) {
    if (/^\d{1,6}$/.test(key)) list[Number(key)] = value;
  }
  // Fills the gaps, which `Array.from` visits as undefined: keys 0 and 2 give three items, the
  // middle one null.
  return Array.from(list, (item) => item ?? null);
}
