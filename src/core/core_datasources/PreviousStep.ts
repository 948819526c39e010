/*
 * Gives what an earlier action of the workflow returned. At run time the value and its type are
 * read from frozen_state, under the action's key and that key with _ktype added.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import * as state_keys from '@/lang/evaluation/state_keys';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { IN_WORKFLOWS } from './utilities/in_workflows';

/** The result of an earlier action of the same workflow. */
export const PreviousStep: DatasourcePlugin = {
  field_names: { action_id: {} },
  get_ktype(get_property, { owner }) {
    const action = or_throw().app().action(get_property('action_id'));
    // An action that is gone, or that the owner doesn't come after, has the type 'null'.
    if (!action?.exists() || !ids_after(action).has(owner.id())) return 'null';
    return action.return_ktype();
  },
  get_runmode_ktype: (_stored, { frozen_state }, { action_id }) =>
    frozen_state?.get(`${state_keys.PreviousStep(action_id)}_ktype`),
  evaluate({ action_id }, context, ktype) {
    const { frozen_state, stream_client } = context;
    // A streaming type is read from the action's child stream, even if frozen_state holds a value.
    if (ktype.plugin.uses_stream && stream_client) {
      return stream_client.getChild(action_id, context)?.getRes();
    }
    return frozen_state?.get(state_keys.PreviousStep(action_id)) ?? ktype.get_kestro_null();
  },
  get_unique_string: ({ action_id }) => state_keys.PreviousStep(action_id),

  ...IN_WORKFLOWS,
  get_required_visible_id: (node) => node.get_static_property('action_id'),
};

function ids_after(action: Action): Set<string | null> {
  const ids = new Set<string | null>();
  // Stopping at a known id keeps actions linked in a circle from looping forever.
  for (let next = action.next(); next && !ids.has(next.id()); next = next.next()) {
    ids.add(next.id());
  }
  return ids;
}
