import { LEGACY_PARAM_ID } from '@/constants/core';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { run_once } from '@/u/shared/async/autorun';
import * as k_object from '@/u/shared/k_object';
import { find_custom_event, later_context } from '../utilities/later_run';

/** Seconds that the field may take to load. */
const TIMEOUT = 30;

/** Whether an address is confirmed is told by the user's account, not by a field of its own. */
const read = (thing: AuthorValue, field: string): AuthorValue =>
  field === 'email_confirmed'
    ? ktypes.get('user').get_message(field).evaluate(thing)
    : thing.child(field).raw();

/** Runs a custom workflow once a thing's field has changed, unless its view has closed by then. */
export const TriggerCustomOnChange: ActionDefinition = {
  field_names: { custom_event: {}, workflow_thing: {}, field: {} },
  not_api: true,
  run(_action, { custom_event, workflow_thing, field }, { element }, callback) {
    const event = find_custom_event(custom_event);
    if (!workflow_thing || !field || !event) {
      console.log('Skipping trigger custom event on change, missing data');
      callback();
      return;
    }
    run_once(TIMEOUT, () => read(workflow_thing, field)).callback((error, before) => {
      if (!error) {
        const watching = element.root_instance().autorun(() => {
          if (k_object.compare(read(workflow_thing, field), before)) return;
          watching.destroy();
          const [parameter] = event.get_custom_parameters();
          const id = parameter?.param_id ?? LEGACY_PARAM_ID;
          const context = later_context(element, { [id]: workflow_thing });
          or_throw().workflow.run_workflows(context, [event], true);
        });
      }
      // The very next action may change the field.
      callback(error);
    });
  },
};
