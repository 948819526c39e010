/*
 * Turns an animation's name into showing or hiding its element, then lets the workflow go on. A
 * missing element is logged and not passed on as an error.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { log } from '@/logger';
import { find_target } from '../utilities/find_target';

/** Phones have no effects of that name; those that show or hide the element do so at once. */
export const AnimateElement: ActionDefinition = {
  field_names: {
    element_id: {},
    animation: { default: 'callout.bounce' },
    customize_duration: {},
    duration: {},
  },
  not_api: true,
  data_to_refresh: null,
  run(_action, properties, { element }, callback) {
    const { element_id, animation, customize_duration } = properties;
    // A stored duration counts only while customize_duration is on; 0 is treated like none.
    const duration = (customize_duration && properties.duration) || undefined;
    find_target(element, element_id).callback((error, found) => {
      if (error) log(error);
      if (found && String(animation).startsWith('transition.')) {
        // 'transition.fadeOut' hides, a 'transition.' name with 'In' shows, and 'callout.bounce'
        // never gets here.
        if (animation.includes('Out')) found.target.workflow_hide(properties, { duration }, true);
        else if (animation.includes('In'))
          found.target.workflow_show(properties, { duration }, true);
      }
      callback();
    });
  },
};
