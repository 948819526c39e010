import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { S, shrink } from '@/lang/json/shrinks';

const KTYPE = shrink('ktype');

/** A literal value of a named type. */
export const PrimitiveLiteral: DatasourcePlugin = {
  field_names: { ktype: {}, value: {} },
  get_ktype: (get_property) => get_property('ktype'),
  get_runmode_ktype: (stored) => stored[KTYPE] ?? stored[S.properties]?.[KTYPE],
  evaluate: ({ value }) => value,
  // A text may be the key of another value: "CurrentUser".
  get_unique_string: ({ value }) =>
    typeof value === 'number' || typeof value === 'boolean' ? String(value) : null,
};
