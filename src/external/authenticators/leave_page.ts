import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';

/**
 * Sends a web page to the login of another service, when nothing is lost by that. The address is told
 * the key by which the run goes on when the page is back.
 */
export function leave_page(
  context: WorkflowRunContext,
  action: Action,
  address: (resume_key?: string) => string,
): void {
  const { workflow } = or_throw();
  const resume_key = workflow.make_resume_key(context, action, true);
  workflow.wait_for_safe(context, () => {
    window.location.href = address(resume_key);
  });
}
