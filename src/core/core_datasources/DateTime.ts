/*
 * Gives the stored parsed_date cast to a date; the type is 'date' whatever the properties hold.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';

/** A date that the author picked. */
export const DateTime: DatasourcePlugin = {
  field_names: { parsed_date: {} },
  get_ktype: () => 'date',
  get_runmode_ktype: () => 'date',
  evaluate: ({ parsed_date }, _context, ktype) => ktype.cast(parsed_date),
  get_unique_string: () => null,
};
