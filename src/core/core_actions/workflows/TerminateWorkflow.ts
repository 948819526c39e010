import { StaticObject } from '@/db/values/StaticObject';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';

/** Ends a workflow, and gives what it returns to the one that triggered it. */
export const TerminateWorkflow: ActionDefinition = {
  field_names: { return_values: { optional: true } },
  handle_condition_internally: true,
  run(action, { condition, return_values }, context, callback) {
    const end = () => {
      context.return_values = returned(context, return_values);
      callback('aborted');
    };
    if (condition) end();
    else if (!context.is_running_on_server) callback();
    else {
      // The condition may hold there: the server may know what the phone does not.
      context.get_server_outcome(action, (error, outcome) => {
        if (outcome === 'aborted') end();
        else callback(error);
      });
    }
  },
};

function returned({ event }: WorkflowRunContext, return_values: AuthorValue): StaticObject {
  const values: AuthorValue[] = Object.values(return_values ?? {});
  const data = Object.fromEntries(
    values.map(({ return_id, return_value }) => [return_id, return_value]),
  );
  return new StaticObject(data, undefined, event.returnValueKtype().id());
}
