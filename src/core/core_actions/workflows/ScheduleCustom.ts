/*
 * Puts a custom workflow on a timer and lets the current workflow go on at once. The timer is set
 * on the root instance of the element, not on the element itself.
 */
import { wf_params_from_properties } from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import { run_page_workflow } from '@/core/core_events/page_workflows';
import type { ActionDefinition } from '@/lang/contracts/action';
import { owner_warn } from '@/logger';
import { LONGEST_TIMER } from '@/u/shared/async/keys';
import { find_custom_event, later_context } from '../utilities/later_run';

/** Runs a custom workflow after a while, unless its view has closed by then. */
export const ScheduleCustom: ActionDefinition = {
  field_names: {
    custom_event: {},
    workflow_thing: {},
    arguments: {},
    /** In seconds. */
    delay: {},
  },
  not_api: true,
  run(action, properties, { element }, callback) {
    const event = find_custom_event(properties.custom_event);
    if (!event) console.log('Skipping schedule of a custom event that does not exist');
    else {
      // Only a missing delay becomes one second, while 0 stays 0; 2.5 gives 2500 milliseconds.
      const wait = (properties.delay ?? 1) * 1000;
      // Browsers run a timer at once when its delay exceeds what they can hold, hence the cap
      // below.
      if (wait > LONGEST_TIMER) {
        owner_warn('max_timeout', {
          display: 'Timeout is above the maximum of 2,147,483 seconds; shortening to 2,147,483',
          action,
        });
      }
      // Taken now, so the later run gets the parameters as they were when this action ran.
      const parameters = wf_params_from_properties(properties);
      element
        .root_instance()
        .setTimeout(
          () => run_page_workflow(event, later_context(element, parameters), () => {}, true),
          Math.min(wait, LONGEST_TIMER),
        );
    }
    callback();
  },
};
