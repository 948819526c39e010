import client_config from '@/client_config';
import type { ActionDefinition } from '@/lang/contracts/action';
import { is_custom_type, list_type } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { prepare_raw_thing_to_copy } from '../utilities/generic_actions_utilities';
import { is_thing } from '../utilities/things';

/** Seconds that the things may take to load. */
const TIMEOUT = 30;

/** Copies things here and on the server, which copies longer lists alone. */
export const CopyListOfThings: ActionDefinition = {
  field_names: { type_to_copy: {}, to_copy: {}, information: {} },
  server_method: 'copy_list_of_things',
  fall_back_to_server: true,
  return_ktype(action) {
    const type = action.get_static_property('type_to_copy');
    return type && list_type(type);
  },
  preprocess_properties(properties) {
    const { to_copy } = properties;
    const length = to_copy?.length?.() ?? 0;
    if (length > client_config.max_new_list_length) {
      return { ...properties, to_copy: [], left_to_server: length };
    }
    return { ...properties, to_copy: to_copy?.all?.() ?? [], left_to_server: 0 };
  },
  run(_action, { type_to_copy, to_copy, left_to_server }, context, callback) {
    if (!is_custom_type(type_to_copy)) {
      callback();
      return;
    }
    const { UUID_SEED, changed_things } = context;
    // The server gives these ids to its copies: later steps must not take them.
    for (let copies = 0; copies < left_to_server; copies++) UUID_SEED.UUID();
    const read = () => to_copy.filter(is_thing).map((thing: AuthorThing) => thing.raw());
    run_once<unknown[]>(TIMEOUT, read).callback((error, records = []) => {
      if (error) {
        log(error);
        callback();
        return;
      }
      const db = or_throw().db_instance();
      const copies = records.flatMap((record) => {
        const fields = prepare_raw_thing_to_copy(record);
        // Of a deleted thing the server makes no copy either, and draws no id.
        if (!fields) return [];
        const id = UUID_SEED.UUID();
        changed_things.add(id);
        return db.create(type_to_copy, fields, id);
      });
      callback(null, db.static_list(type_to_copy, copies));
    });
  },
};

interface AuthorThing {
  raw(): unknown;
}
