/*
 * Changes one thing, or creates it if it is missing and the author allows that. Preprocessing
 * evaluates the changes against the thing and adds defaults for a new one; run then creates the
 * thing if needed, updates it and returns it. Both halves decide on creation by the same condition
 * and must stay in step.
 */
import { EVAL_TYPE } from '@/constants/hydration';
import type { ActionDefinition } from '@/lang/contracts/action';
import { with_eval_node } from '@/lang/evaluation/eval_node_state';
import type { Expression } from '@/lang/expressions/Expression';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { debug } from '@/logger';
import { action_update_thing } from '@/monitoring/investigations';
import {
  apply_default_fields,
  change_field_names,
  get_data_to_refresh_for_change_action,
  pre_process_properties,
} from '../utilities/generic_actions_utilities';
import { with_injected_thing } from '../utilities/injected_thing';
import { update_thing } from '../utilities/update_thing';

const type_of_thing = (action: Action): string =>
  action.property('to_change').get_eval_value().id();

/** The thing itself is looked up before there is one that its changes could ask. */
const injected_type = (action: Action, expression: Expression): string =>
  expression.path().includes('properties.to_change') ? kestro_null : type_of_thing(action);

/** Writes into a thing, or makes one where there is none and the author wants that. */
export const ChangeThing: ActionDefinition = {
  field_names: {
    to_change: {},
    create_if_missing: {},
    ...change_field_names(EVAL_TYPE.thunk),
  },
  server_method: 'change_thing',
  fall_back_to_server: true,
  is_mergeable: true,
  return_ktype: type_of_thing,
  get_injected_ktype: injected_type,
  // The label follows the injected type, so it differs inside to_change.
  get_injected_display: (action, expression) =>
    `This ${ktypes.get(injected_type(action, expression)).display()}`,

  preprocess_properties(properties, action, context) {
    const type = type_of_thing(action);
    const { to_change, create_if_missing } = properties;
    // For a thing still to be created the getter gives the empty to_change, so its changes cannot
    // read from it.
    const changing = with_injected_thing(context, 'ChangeThing', type, () => to_change);
    properties.changes = with_eval_node(action.property('changes'), () =>
      properties.changes(changing),
    );
    // Taken as text before the next call, which may alter the changes in place; otherwise the
    // debug entry would show the later state.
    const from_json = action_update_thing.active() && JSON.stringify(properties.changes);
    pre_process_properties(properties, 'changes', type);
    // Defaults are for new things only; on an existing thing they could overwrite what it holds.
    if (!to_change && create_if_missing && type !== kestro_null) {
      apply_default_fields('changes', type, properties);
    }
    if (from_json)
      debug('change_thing pre_evaluation', { from_json, with_defaults: properties.changes });
    return properties;
  },
  run(action, { to_change, create_if_missing, changes }, context, callback) {
    const { UUID_SEED, changed_things } = context;
    const type = type_of_thing(action);
    const is_new = !to_change && create_if_missing && type !== kestro_null;
    // The id comes from the workflow's seed, not from chance, so the server can arrive at the same
    // one.
    const thing = is_new
      ? or_throw().db_instance().create(type, undefined, UUID_SEED.UUID())
      : to_change;
    // Nothing to change and no permission to create: the step ends without an error or a result.
    if (!thing) {
      callback();
      return;
    }
    // Values without a child method are not noted as changed things.
    if (typeof thing.child === 'function') changed_things.add(thing._id());
    // The thing is passed on even with an error, and a new one thereby becomes the result.
    update_thing(thing, changes, null, context).callback((error) => callback(error, thing));
  },
  // Works on to_change as given, which is empty when run created the thing.
  data_to_refresh: (action, { to_change, changes }) =>
    get_data_to_refresh_for_change_action(to_change, type_of_thing(action), changes),
};
