/*
 * Finds the alert, settles which text it shows and sends it the step's settings.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { find_target } from '../utilities/find_target';

/** Shows a message in an alert element, which only web pages have. */
export const AlertShowMessage: ActionDefinition = {
  field_names: {
    element_id: {},
    fade_in: { default: 500 },
    hold: { default: 2000 },
    fade_out: { default: 500 },
    change_message: {},
    message: {},
  },
  data_to_refresh: null,
  run(_action, properties, { element }, callback) {
    const { element_id, change_message, message } = properties;
    // The alert's own text is read unless change_message is on. If that text is empty, the step's
    // message is used after all.
    find_target(element, element_id, (alert) =>
      change_message ? null : evaluate_property(alert, 'text'),
    ).callback((error, found) => {
      // Placed after the spread so that it replaces the step's message.
      found?.target.message('show_alert', { ...properties, message: found.read || message });
      callback(error);
    });
  },
};
