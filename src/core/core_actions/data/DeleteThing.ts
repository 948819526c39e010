import type { ActionDefinition } from '@/lang/contracts/action';
import { is_thing } from '../utilities/things';

/** Deletes a thing here and on the server. A literal value stays. */
export const DeleteThing: ActionDefinition = {
  field_names: { to_delete: {} },
  server_method: 'delete_thing',
  fall_back_to_server: true,
  is_mergeable: true,
  run(_action, { to_delete }, { changed_things }, callback) {
    if (is_thing(to_delete)) {
      changed_things.add(to_delete._id());
      to_delete.delete();
    }
    callback();
  },
};
