/*
 * Reads one parameter out of the call and casts it to its declared type. The types, the value and
 * the state key all find the parameter through the same id, so they can't disagree about which one
 * is meant.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { AuthorValue } from '@/lang/contracts/values';
import * as state_keys from '@/lang/evaluation/state_keys';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import { api_parameter_type, event_of } from './utilities/event_parameters';

/** Older expressions name the parameter by its key. */
const id_of = ({ param_id, key }: AuthorValue): string => param_id ?? key;

/** What a workflow of the app's server was called with. */
export const APIEventParameter: DatasourcePlugin = {
  field_names: { param_id: {}, key: {} },
  // Here the workflow is found from the expression's node; at run time the context's event_id
  // names it.
  get_ktype(get_property, node) {
    const id = id_of({ param_id: get_property('param_id'), key: get_property('key') });
    return api_parameter_type(event_of(node), id);
  },
  get_runmode_ktype: (_stored, { event_id }, properties) =>
    api_parameter_type(or_throw().app().event(event_id), id_of(properties)),
  // A parameter that the call lacks is cast from null.
  evaluate: (properties, { call_parameters }, ktype) =>
    ktype.cast(own(call_parameters, id_of(properties)) ?? null),
  get_unique_string: (properties) => state_keys.APIEventParameter(id_of(properties)),
};
