/*
 * Draws an id, creates an empty thing of the wanted type under it and then fills in the starting
 * values. Before that, the properties are prepared and given the default fields of the type.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import {
  apply_default_fields,
  pre_process_properties,
} from '../utilities/generic_actions_utilities';
import { update_thing } from '../utilities/update_thing';

/** Makes a thing here and on the server, under the same id. */
export const NewThing: ActionDefinition = {
  field_names: { thing_type: {}, initial_values: {} },
  server_method: 'new_thing',
  fall_back_to_server: true,
  is_mergeable: true,
  return_ktype: (action) => action.get_static_property('thing_type'),
  preprocess_properties(properties) {
    const { thing_type } = properties;
    pre_process_properties(properties, 'initial_values', thing_type);
    return apply_default_fields('initial_values', thing_type, properties);
  },
  run(_action, { thing_type, initial_values }, context, callback) {
    const id = context.UUID_SEED.UUID();
    context.changed_things.add(id);
    const thing = or_throw().db_instance().create(thing_type, undefined, id);
    // The thing goes to the callback next to the error, so a failed update still hands over what
    // was created.
    update_thing(thing, initial_values, null, context).callback((error) => callback(error, thing));
  },
};
