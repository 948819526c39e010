/*
 * Gives a single option as it is stored or, when option_value is the ALL_OPTIONS marker, the list
 * of the set's options. type_of tests the same marker, so a list value comes with a list type.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { AuthorValue } from '@/lang/contracts/values';
import { list_type } from '@/lang/ktype_ids';
import { ALL_OPTIONS } from '@/lang/option_sets/all_options';
import { or_throw } from '@/lib';
import { all_options } from './utilities/all_options';

function type_of({ option_set, option_value }: AuthorValue): string {
  if (!option_set) return 'null';
  return option_value === ALL_OPTIONS ? list_type(option_set) : option_set;
}

/** One option of a set, or all of them. */
export const OptionValue: DatasourcePlugin = {
  field_names: { option_set: {}, option_value: {} },
  get_ktype: (get_property) =>
    type_of({
      option_set: get_property('option_set'),
      option_value: get_property('option_value'),
    }),
  get_runmode_ktype: (_stored, _context, properties) => type_of(properties),
  evaluate({ option_set, option_value }) {
    if (option_value !== ALL_OPTIONS || !option_set) return option_value;
    // A set for which all_options has no answer gives an empty list, not null.
    return all_options(option_set) ?? or_throw().db_instance().static_list(option_set, []);
  },
  get_unique_string: () => null,
};
