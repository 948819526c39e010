/*
 * Changes many things of one type, on the client as well as on the server. Preprocessing evaluates
 * the changes once per thing and pairs each thing with its own result; run then applies the pairs,
 * and the refresh data is built from the same pairs. Null in place of the pairs means that the
 * type cannot be changed.
 */
import { EVAL_TYPE } from '@/constants/hydration';
import type { ClientDBObject } from '@/db/values/ClientDBObject';
import type { ActionDefinition } from '@/lang/contracts/action';
import { with_eval_node } from '@/lang/evaluation/eval_node_state';
import { is_custom_type, list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { promise_array } from '@/u/shared/async/k_async';
import {
  change_field_names,
  get_data_to_refresh_for_change_action,
  pre_process_properties,
} from '../utilities/generic_actions_utilities';
import { with_injected_thing } from '../utilities/injected_thing';
import { is_thing } from '../utilities/things';
import { type Changes, update_thing } from '../utilities/update_thing';

/** A thing with what becomes of it: each is evaluated for itself. */
interface ChangedItem {
  item: ClientDBObject;
  changes: Changes;
}

const type_of_things = (action: Action): string => action.get_static_property('type_to_change');

export const ChangeListOfThings: ActionDefinition = {
  field_names: { type_to_change: {}, to_change: {}, ...change_field_names(EVAL_TYPE.thunk) },
  server_method: 'change_list_of_things',
  fall_back_to_server: true,
  // Without a chosen type, the empty setting itself is returned and no list type is built.
  return_ktype: (action) => type_of_things(action) && list_type(type_of_things(action)),
  get_injected_ktype: type_of_things,
  get_injected_display: (action) => `This ${ktypes.get(type_of_things(action)).display()}`,

  preprocess_properties({ type_to_change, to_change, changes, ...others }, action, context) {
    // Only users and custom types can be changed; null makes run finish at once.
    if (type_to_change !== 'user' && !is_custom_type(type_to_change)) return { changes: null };
    let item: ClientDBObject;
    // The getter reads item at the moment of evaluation, so one context serves the whole loop.
    const changing = with_injected_thing(context, 'ChangeListOfThings', type_to_change, () => item);
    const changed: ChangedItem[] = [];
    with_eval_node(action.property('changes'), () =>
      to_change?.all_iteratively((batch: unknown[]) => {
        const things = batch.filter(is_thing);
        // The whole batch is requested before the first evaluation, so that things need not load
        // one after another.
        for (const thing of things) thing.precache();
        for (item of things) {
          // The changes must be evaluated while item is still this thing; later, the getter would
          // give another one.
          const evaluated = { item, changes: changes(changing) };
          pre_process_properties(evaluated, 'changes', type_to_change);
          changed.push(evaluated);
        }
      }),
    );
    return { ...others, type_to_change, changes: changed };
  },
  run(_action, { type_to_change, changes }, context, callback) {
    if (!changes) {
      callback();
      return;
    }
    const changed: ChangedItem[] = changes;
    // All ids are noted before the first update starts.
    for (const { item } of changed) context.changed_things.add(item._id());
    // All of them, also behind one that fails.
    const updates = changed.map((one) =>
      update_thing(one.item, one.changes, type_to_change, context),
    );
    promise_array(updates).callback((error) => {
      const things = changed.map(({ item }) => item);
      // The list holds every thing, even when an update failed and error is set.
      callback(error, or_throw().db_instance().static_list(type_to_change, things));
    });
  },
  // Merges the data of all things into one object; null changes give an empty one.
  data_to_refresh: (_action, { type_to_change, changes }) =>
    Object.assign(
      {},
      ...((changes ?? []) as ChangedItem[]).map((one) =>
        get_data_to_refresh_for_change_action(one.item, type_to_change, one.changes),
      ),
    ),
};
