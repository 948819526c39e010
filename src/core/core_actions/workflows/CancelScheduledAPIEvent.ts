/*
 * Passes on the server's outcome, and on an error also tells the app's owner what kind of id
 * belongs there.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { owner_error } from '@/logger';

export const CancelScheduledAPIEvent: ActionDefinition = {
  field_names: { scheduled_id: {} },
  server_method: 'cancel_scheduled_api_event',
  run(action, { scheduled_id }, context, callback) {
    context.get_server_outcome(action, (error, result) => {
      if (error) {
        const display = `Invalid API workflow id: ${advice(scheduled_id)}`;
        owner_error('Invalid API workflow id', { display, action });
      }
      // The message doesn't replace the error, which still reaches the workflow.
      callback(error, result);
    });
  },
};

function advice(id: unknown): string {
  // "12,15" splits into two whole numbers and gets the advice about lists; "12,abc" gets the
  // other.
  const is_list = typeof id === 'string' && id.split(',').every((one) => Number.isInteger(+one));
  return is_list
    ? `The id ${id} is not correctly formatted. It is formatted as a list of ids. Consider using the 'Cancel a list of scheduled API Workflows' action.`
    : 'It should be a single numerical ID in a text expression.';
}
