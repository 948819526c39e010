/*
 * Writes changes into the current user on the client, and involves the server unless that user is
 * a mere visitor.
 */
import { EVAL_TYPE } from '@/constants/hydration';
import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import {
  get_data_to_refresh_for_change_action,
  pre_process_properties,
} from '../utilities/generic_actions_utilities';
import { update_thing } from '../utilities/update_thing';

/** What a visitor changes of himself stays on the phone. */
export const MakeChangeCurrentUser: ActionDefinition = {
  field_names: { changes: { prop_type: EVAL_TYPE.value } },
  server_method: 'change_current_user',
  fall_back_to_server: true,
  // The id 'no_user' marks a visitor, for whom no server step is required.
  requires_server: () => or_throw().current_user()._id() !== 'no_user',
  preprocess_properties: (properties) => pre_process_properties(properties, 'changes', 'user'),
  run(_action, { changes }, context, callback) {
    // Missing or empty changes end the step before the user is marked as changed.
    if (!Object.keys(changes ?? {}).length) {
      callback();
      return;
    }
    const user = or_throw().current_user();
    // The id is noted before the update starts, so it is there even if the update fails.
    context.changed_things.add(user._id());
    update_thing(user, changes, null, context).callback((error) => callback(error));
  },
  data_to_refresh: (_action, { changes }) =>
    get_data_to_refresh_for_change_action(or_throw().current_user(), 'user', changes),
};
