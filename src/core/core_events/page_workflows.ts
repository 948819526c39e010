import { ERROR_SOURCES } from '@/constants/workflow';
import type { StartingContext } from '@/lang/contracts/workflow_run';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { PromiseClass } from '@/u/shared/async/k_async';
import { handle_uncaught_error } from './uncaught_errors';

/**
 * Runs a workflow that no user has asked for. The page's catchers hear of a failure first;
 * `tell_unhandled` is told what they leave.
 */
export function run_page_workflow(
  event: GenericEvent,
  context: StartingContext,
  tell_unhandled: (error: unknown) => void,
  warns_on_leave = false,
): PromiseClass<GenericEvent[]> {
  const tell_failure = (original_error: unknown) => {
    handle_uncaught_error({
      original_error,
      caught_from: ERROR_SOURCES.GENERAL_WORKFLOW,
      cb: (error) => {
        if (error != null) tell_unhandled(error);
      },
    });
  };
  const run = new PromiseClass(() =>
    or_throw().workflow.run_workflows({ ...context, tell_failure }, [event], warns_on_leave),
  );
  run.then(null, tell_failure);
  return run;
}
