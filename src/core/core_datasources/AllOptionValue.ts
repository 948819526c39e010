/*
 * Gives the options of the chosen set, typed as a list of that set.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { list_type } from '@/lang/ktype_ids';
import { all_options } from './utilities/all_options';

/**
 * As long as no set is chosen the type is 'null', and evaluate hands back the empty option_set.
 */
const type_of = (option_set: string | null | undefined) =>
  option_set ? list_type(option_set) : 'null';

/** All options of a set. */
export const AllOptionValue: DatasourcePlugin = {
  field_names: { option_set: {} },
  get_ktype: (get_property) => type_of(get_property('option_set')),
  get_runmode_ktype: (_stored, _context, { option_set }) => type_of(option_set),
  evaluate: ({ option_set }) => option_set && all_options(option_set),
  get_unique_string: () => null,
};
