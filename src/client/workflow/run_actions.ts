import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { evaluate_action_clientside } from '@/lang/evaluation/node_eval';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { MakeKey, PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { inspect } from '@/u/shared/inspect';
import { in_next_task } from '@/u/shared/next_task';
import { run_custom_workflow } from './custom_workflows';
import { add_error_handling, follow_server_share } from './failures';
import type { WorkflowEngine } from './WorkflowEngine';

/**
 * How the run of a workflow ended: an action has left the app, and goes on when it is back; or there
 * is nothing more to do.
 */
export type Ending = 'left' | undefined;

/** Settles when the actions are done and the server has been asked for its share. */
export function run_workflow(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  event: GenericEvent,
): PromiseClass<Ending> {
  if (engine.disabled() || is_given_up(engine, context)) return new PromiseClass<Ending>();
  const run_all = () => run_subsequent_actions(engine, context, event);
  const actions = engine.is_debugged()
    ? engine.debug(event, new PromiseClass(), context).then(run_all)
    : run_all();
  engine.all_client_completed.add_promise(actions);
  const run = actions.then(
    (ending) => context.server_initiation_promise?.then(() => ending) ?? ending,
  );
  add_error_handling(engine, context, run);
  if (!context.triggered_by) follow_server_share(engine, context, run);
  return run as PromiseClass<Ending>;
}

const is_given_up = (engine: WorkflowEngine, { page_context_id = 0 }: WorkflowRunContext) =>
  page_context_id < engine.page_context_id;

/**
 * Most actions are done by the time they return. They are walked along, since a workflow may have
 * more of them than the stack is deep.
 */
export function run_subsequent_actions(
  engine: WorkflowEngine,
  context: WorkflowRunContext,
  first: GenericEvent | Action,
): PromiseClass<Ending> {
  let current: GenericEvent | Action = first;
  const name = MakeKey(null, () => `Running action ${current.id()}`);
  const end = new PromiseClass<Ending>(undefined, name);
  const fail = (error: unknown) => end.reject(error);
  let has_more = false;
  let is_walking = false;

  function go_on(): void {
    has_more = true;
    if (is_walking) return;
    is_walking = true;
    try {
      while (has_more) {
        has_more = false;
        step();
      }
    } catch (error) {
      fail(error);
    } finally {
      is_walking = false;
    }
  }

  function step(): void {
    const action = is_given_up(engine, context) ? null : current.next();
    if (!action) {
      if (!is_given_up(engine, context)) context.log('workflow is finished');
      end.resolve();
      return;
    }
    current = action;
    if (!engine.is_debugged()) {
      run(action);
      return;
    }
    const properties = evaluate_action_clientside(action, context);
    engine.debug(action, properties, context).callback(() => {
      try {
        run(action, properties);
      } catch (error) {
        fail(error);
      }
    });
  }

  function run(action: Action, evaluated?: PromiseClass<AuthorValue>): void {
    context.log(`about to run ${action.type()} ${action.id()}`);
    if (action.is_custom_event_trigger()) {
      run_custom_workflow(engine, context, action).callback((error, ending) => {
        if (error != null) fail(error);
        else if (ending) end.resolve(ending);
        else go_on();
      });
      return;
    }
    const properties = evaluated ?? evaluate_action_clientside(action, context);
    let has_answered = false;
    action.run(context, properties, (error, result) => {
      if (has_answered) return;
      has_answered = true;
      if (error === 'aborted') end.resolve(action.A.resume ? 'left' : undefined);
      else if (error != null) fail(error);
      else record(action, properties, result);
    });
  }

  function record(
    action: Action,
    properties: PromiseClass<AuthorValue>,
    result: AuthorValue,
  ): void {
    log_result(context, `successfully ran ${action.type()} ${action.id()}`, action, result);
    context.changed_things.end_step();
    context.keep_changes?.();
    context.update_from_action(action, properties, result).callback((error) => {
      if (error != null) {
        fail(error);
        return;
      }
      try {
        note_open_action(engine, context, action);
      } catch (failure) {
        fail(failure);
        return;
      }
      // What the group shows has to reach the elements inside it: behind the task that brings it there.
      if (action.type() === 'DisplayGroupData') in_next_task(go_on);
      else if (context.stream_client) context.stream_client.waitForServer(action, go_on, context);
      else go_on();
    });
  }

  go_on();
  return end;
}

export function log_result(
  context: WorkflowRunContext,
  line: string,
  action: Action,
  result: AuthorValue,
): void {
  // The log goes out with every error.
  context.log(action.safe_to_log() ? `${line} with result ${inspect(result)}` : line);
}

/** Later calls tell the server that the phone counts on what it has yet to do. */
function note_open_action(
  engine: WorkflowEngine,
  { server_completion_promise, server_call_id, server_call_context = '' }: WorkflowRunContext,
  action: Action,
): void {
  if (server_completion_promise?.inspect().state !== 'pending' || !action.requires_server()) return;
  if (!server_call_id) throw new UnexpectedError('could not find our server call');
  const action_id = server_call_context + action.id();
  engine.open_server_actions.push({ server_call_id, action_id });
}
