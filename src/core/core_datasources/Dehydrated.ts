import { rehydrate_tree } from '@/db/hydrate';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { or_throw } from '@/lib';

/** A value that was worked out before: a constant of a reduced expression. */
export const Dehydrated: DatasourcePlugin = {
  field_names: { val: {}, value_id: {} },
  get_ktype: (get_property) => get_property('value_id'),
  get_runmode_ktype: (_stored, _context, { value_id }) => value_id,
  evaluate: ({ val, value_id }, _context, ktype) =>
    ktype.cast(rehydrate_tree(or_throw().db_instance(), val, value_id)),
  get_unique_string: () => null,
};
