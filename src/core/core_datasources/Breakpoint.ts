/*
 * Gives the size of one of the app's breakpoints, found by its id.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';

const find = (id: string) => own(or_throw().app().app_breakpoints(), id);

/** The width at which views change their layout. */
export const Breakpoint: DatasourcePlugin = {
  field_names: { breakpoint_id: {} },
  // An unknown id makes the type 'null' here; at run time the type stays 'number' and the value is
  // its null.
  get_ktype: (get_property) => (find(get_property('breakpoint_id')) ? 'number' : 'null'),
  get_runmode_ktype: () => 'number',
  evaluate: ({ breakpoint_id }, _context, ktype) =>
    find(breakpoint_id)?.size ?? ktype.get_kestro_null(),
  get_unique_string: () => null,
};
