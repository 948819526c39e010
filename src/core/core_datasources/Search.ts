/*
 * Finds the things of one type that meet constraints, in a given order. search resolves the
 * constraints and drops those on fields that aren't okay; then it returns a database list or, if
 * an id is demanded, fetches that one thing and filters it by the constraints. The key is made of
 * the type, the constraints that count and the sorts.
 */
import { UNIQUE_ID } from '@/constants/special_keys';
import type { SearchConstraint } from '@/db/search_constraints';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { AuthorValue } from '@/lang/contracts/values';
import * as state_keys from '@/lang/evaluation/state_keys';
import { list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { get_sorts_list, is_field_okay } from './utilities/core_ds_db_ops_utilities';
import { constraints_field_names, sorting_field_names } from './utilities/core_ds_field_names';

const type_of = (searched: string | null | undefined) => (searched ? list_type(searched) : 'null');

/** The things of a type that meet some constraints. The list asks for them when it is read. */
export const Search: DatasourcePlugin = {
  field_names: {
    type_to_find: {},
    ignore_empty_constraints: {},
    ...constraints_field_names,
    ...sorting_field_names,
  },
  get_ktype: (get_property) => type_of(get_property('type_to_find')),
  get_runmode_ktype: (_stored, _context, { type_to_find }) => type_of(type_to_find),
  get_unique_string: (properties) =>
    state_keys.Search(
      properties.type_to_find,
      constraints_that_count(properties),
      get_sorts_list(properties, true),
    ),
  evaluate: (properties, _context, ktype) =>
    (or_throw().is_edit_mode() ? null : search(properties)) ?? ktype.get_kestro_null(),
};

type Properties = Record<string, AuthorValue>;

/** Two searches that differ in what they do with empty constraints find different things. */
function constraints_that_count({
  constraints,
  ignore_empty_constraints,
}: Properties): Record<string, SearchConstraint | null> | null | undefined {
  if (!ignore_empty_constraints || !constraints) return constraints;
  const { resolve_constraints } = or_throw().rv();
  return Object.fromEntries(
    Object.entries<SearchConstraint | null>(constraints).filter(
      ([, constraint]) => resolve_constraints([constraint], false).length,
    ),
  );
}

function search(properties: Properties): AuthorValue {
  const lib = or_throw();
  const type: string = properties.type_to_find;
  // Unless empty constraints are ignored, one without a value can turn into 'return_empty_set',
  // which ends the search below.
  const resolved: SearchConstraint[] = lib
    .rv()
    .resolve_constraints(properties.constraints, !properties.ignore_empty_constraints);
  // An option set, for example, has no custom type and gives null before the database is asked.
  if (!ktypes.get(type).custom_type()?.exists()) return null;
  const constraints = resolved.filter(({ key }) => is_field_okay(key ?? '', type));
  const sorts_list = get_sorts_list(properties, true);

  let wanted: AuthorValue;
  for (const { key, constraint_type, value } of constraints) {
    if (constraint_type === 'return_empty_set') return lib.db_instance().static_list(type, []);
    if (key !== UNIQUE_ID || constraint_type !== 'equals') continue;
    // The same id twice is one demand; two different ids can't both hold.
    if (wanted !== undefined && wanted !== value) return null;
    wanted = value;
  }
  const is_id = typeof wanted === 'string' && wanted !== '';
  // An empty or non-text id is left to the general search, as one constraint among the others.
  if (!is_id) return lib.db_instance().find(type, constraints, sorts_list);
  const thing = lib.db_instance().get(wanted);
  // The id may be that of a thing of another type.
  if (!thing.exists() || thing._type() !== type) return null;
  // What was to be dropped is gone: the empty values that are left let nothing through.
  return lib.db_instance().static_list(type, [thing]).filter(constraints, true);
}
