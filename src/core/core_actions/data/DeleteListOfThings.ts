/*
 * Deletes each thing of a list on the client, next to the server's own deletion.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { is_thing } from '../utilities/things';

/** Deletes things here and on the server. */
export const DeleteListOfThings: ActionDefinition = {
  field_names: { type_to_delete: {}, to_delete: {} },
  server_method: 'delete_list_of_things',
  fall_back_to_server: true,
  // Turns the list into a plain array; a missing list becomes an empty one, so run needs no check.
  preprocess_properties: (properties) => ({
    ...properties,
    to_delete: properties.to_delete?.all() ?? [],
  }),
  run(_action, { to_delete }, { changed_things }, callback) {
    // Entries that are not things, such as empty ones, are skipped.
    for (const thing of to_delete.filter(is_thing)) {
      changed_things.add(thing._id());
      thing.delete();
    }
    callback();
  },
};
