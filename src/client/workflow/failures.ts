import { ALLOWED_WORKFLOW_FAILURES } from '@/constants/workflow';
import { undo_change } from '@/db/things/thing_cache';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import type { PromiseClass } from '@/u/shared/async/k_async';
import { ensure_kestro_error } from '@/u/shared/errors';
import { error_of_saving } from './call_outcomes';
import type { WorkflowEngine } from './WorkflowEngine';

export function add_error_handling(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  run: PromiseClass<unknown>,
): void {
  run.callback((error) => {
    engine.debug_done(context.run_id);
    if (error != null && needs_report(error, context)) engine.report_error(error, context);
  });
}

/** That the server could not do its share is told only where a user waits for it. */
function needs_report(error: unknown, { event }: WorkflowRunContext): boolean {
  const { message, args } = ensure_kestro_error(error);
  const is_allowed = ALLOWED_WORKFLOW_FAILURES.includes(message || String(args.display));
  return !is_allowed || !event || event.isUserAction();
}

export function report_error(thrown: unknown, context: WorkflowRunContext): void {
  const { event, element: element_instance } = context;
  const error = ensure_kestro_error(thrown);
  log(error.extend({ event, element_instance, log: context.dump_log?.() }));
}

/**
 * The phone shows what actions change before the server has made it. When the server fails, that is
 * read again, and whoever started the run hears of it, unless the run itself has told of a failure.
 */
export function follow_server_share(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  run: PromiseClass<unknown>,
): void {
  const { changed_things } = context;
  const read_again = () => {
    const db = or_throw().db_instance();
    for (const id of changed_things) undo_change(db, id, changed_things.fields(id));
  };
  context.server_completion_promise?.then(null, (error) => {
    read_again();
    run.callback((failure) => {
      read_again();
      if (failure != null || !changed_things.size) return;
      if (needs_report(error, context)) engine.report_error(error, context);
      context.tell_failure?.(error_of_saving(error));
    });
  });
}
