/*
 * Gives the stored option_value unchanged, typed by its option set; without a set the type is
 * 'null'.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';

/** One option of a set. */
export const OneOptionValue: DatasourcePlugin = {
  field_names: { option_set: {}, option_value: {} },
  get_ktype: (get_property) => get_property('option_set') ?? 'null',
  get_runmode_ktype: (_stored, _context, { option_set }) => option_set ?? 'null',
  evaluate: ({ option_value }) => option_value,
  get_unique_string: () => null,
};
