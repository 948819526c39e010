import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { StartingContext, WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { OpenServerAction } from '@/lang/contracts/workflow_start';
import type { Action, Need } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { Box } from '@/u/shared/async/autorun';
import {
  type Key,
  type KeyList,
  MakeKey,
  MakeKeyList,
  PromiseClass,
  WaitFor,
} from '@/u/shared/async/k_async';
import { UserError } from '@/u/shared/errors';
import { run_custom_workflow } from './custom_workflows';
import * as failures from './failures';
import * as resuming from './resuming';
import { type Ending, run_subsequent_actions, run_workflow } from './run_actions';
import * as batch from './run_batch';
import { create_context } from './run_context';
import { type ServerCall, start_server_call } from './server_call';
import { type StepDebugger, Steps } from './step_debugger';

/** Milliseconds between looks at whether the server is done, and whether the page may be left. */
const LOOK_FOR_SERVER = 10;
const LOOK_AGAIN = 100;

/** Runs the app's workflows. Whatever triggers some hands them to `run_workflows`. */
export class WorkflowEngine {
  readonly _initialized = MakeKey(null, 'workflow engine initialized');
  /** Actions that the phone is done with while the server's share of them is open. */
  open_server_actions: OpenServerAction[] = [];
  readonly all_sent_to_server = MakeKeyList();
  readonly all_client_completed = MakeKeyList();
  readonly all_server_completed = MakeKeyList();
  /** Turned while the server has answered all that changes data, but for replies that stream. */
  readonly all_changes_saved = MakeKeyList();
  /** Turned while no workflow runs, here or on the server. */
  readonly everything_completed = MakeKeyList([
    this.all_client_completed,
    this.all_server_completed,
  ]);
  /** While it holds true, workflows are skipped. */
  readonly disabled = Box(false);
  /** While true, a web page is left without a warning. */
  about_to_change_page = false;
  /** Runs that began with a lower number stop at their next action. */
  page_context_id = 0;
  /** A web page that is left now loses work. */
  warn_on_page_change = false;
  /** The server runs a revision that this runtime can't speak to. */
  bad_revision = false;
  /** Shows problems to the app's owner, beside the running web page. A phone has none. */
  debugger?: Partial<StepDebugger> & {
    reportError(problem: Record<string, unknown>): void;
    getRequestSize(url: string, kind?: string): void;
    workflow_mode?: string;
    /** Whether it takes the click for itself. */
    elementClicked?(instance: ElementInstance, partial?: unknown): boolean;
    elementHovered?(instance: ElementInstance): void;
    onInspectorClick?(instance: ElementInstance): void;
    onInspectorHover?(instance: ElementInstance): void;
    leftElement?(instance: ElementInstance): void;
  };

  private steps: Steps | undefined;

  // For a debugger that shows workflows step by step.

  set_debugger(given: WorkflowEngine['debugger']): void {
    this.steps?.end();
    this.steps = given?.highlight && new Steps(given as StepDebugger);
    this.debugger = given;
  }
  /** Whether anybody has to wait for `debug`. */
  is_debugged(): boolean {
    return !!this.steps;
  }
  /** Settles once the item may run. */
  debug(
    item: GenericEvent | Action,
    properties: PromiseClass<AuthorValue>,
    context: WorkflowRunContext,
  ): PromiseClass<void> {
    if (!this.steps || item.get_static_property('workflow_disabled')) return new PromiseClass();
    return this.steps.show(item, properties, context);
  }
  get debug_queue() {
    return this.steps?.queue ?? [];
  }
  _debugger_send_next_item(): void {
    this.steps?.send_next();
  }
  debug_done(run_id: string): void {
    this.steps?.release(run_id);
  }

  // Starting workflows.

  /** Gives the events that ran. */
  run_workflows(
    context: StartingContext,
    events: Iterable<GenericEvent>,
    warns_on_leave = false,
  ): PromiseClass<GenericEvent[]> {
    return batch.run_workflows(this, context, events, warns_on_leave);
  }
  create_context(starting: StartingContext, event: GenericEvent): WorkflowRunContext {
    return create_context(starting, event);
  }
  should_events_run(runs: readonly batch.Run[]): PromiseClass<batch.Run[]> {
    return batch.should_events_run(this, runs);
  }
  /** Reactive: whether the event's condition holds. */
  should_workflow_run(context: StartingContext, event: GenericEvent): boolean {
    return batch.should_workflow_run(context, event);
  }
  refreeze_states(runs: readonly batch.Run[]): PromiseClass<batch.Run[]> {
    return batch.refreeze_states(runs);
  }
  filter_invalid_states(runs: readonly batch.Run[]): batch.Run[] {
    return batch.filter_invalid_states(this, runs);
  }
  _start_workflows_on_server(runs: readonly batch.Run[]): void {
    batch.start_workflows_on_server(this, runs);
  }
  start_server_call(calls: readonly ServerCall[]): void {
    start_server_call(this, calls);
  }

  // Running one.

  _run_workflow(context: WorkflowRunContext, event: GenericEvent): PromiseClass<Ending> {
    return run_workflow(this, context, event);
  }
  run_subsequent_actions(
    context: WorkflowRunContext,
    previous: GenericEvent | Action,
  ): PromiseClass<Ending> {
    return run_subsequent_actions(this, context, previous);
  }
  /** Runs what the action triggers, then what follows it. */
  start_custom_workflow(context: WorkflowRunContext, trigger: Action): PromiseClass<Ending> {
    return run_custom_workflow(this, context, trigger).then<Ending>(
      (ending) => ending ?? this.run_subsequent_actions(context, trigger),
    );
  }

  // Going on after the app or the page was left.

  resume_local(
    context: WorkflowRunContext,
    action: Action,
    from_outside?: Record<string, unknown>,
  ): PromiseClass<Ending> {
    return resuming.resume_local(this, context, action, from_outside);
  }
  resume_action(context: WorkflowRunContext, action: Action): PromiseClass<Ending> {
    return resuming.resume_action(this, context, action);
  }
  make_resume_key(
    context: WorkflowRunContext,
    action: Action,
    server_workflow_terminated?: boolean,
  ): string | undefined {
    return resuming.make_resume_key(this, context, action, server_workflow_terminated);
  }
  resume(resume_key: string, from_outside?: resuming.Brought): PromiseClass<Ending | false> {
    return resuming.resume(this, resume_key, from_outside);
  }
  resume_uses_server(action: Action, server_workflow_terminated?: boolean): boolean {
    return server_workflow_terminated || action.terminate_server_workflow();
  }
  initialize(): void {
    resuming.initialize(this);
  }
  initialize_key(): Key {
    return this._initialized;
  }

  // What a workflow needs.

  private _uses(event: GenericEvent, need: Need): boolean {
    return event.actions().some((action) => action[`requires_${need}`]());
  }
  uses_server(event: GenericEvent): boolean {
    return this._uses(event, 'server');
  }
  uses_cookies(event: GenericEvent): boolean {
    return this._uses(event, 'cookies');
  }
  uses_account(event: GenericEvent): boolean {
    return this._uses(event, 'account');
  }
  uses_stream(event: GenericEvent): boolean {
    return this._uses(event, 'stream');
  }

  // Failures.

  add_error_handling(context: WorkflowRunContext, run: PromiseClass<unknown>): void {
    failures.add_error_handling(this, context, run);
  }
  report_error(error: unknown, context: WorkflowRunContext): void {
    failures.report_error(error, context);
  }
  /** Why no workflow may start on the server. */
  abort_server_calls(): UserError | undefined {
    return this.bad_revision ? new UserError('BAD_REVISION') : undefined;
  }
  /** For web pages. */
  show_bad_revision(): void {}
  /** The server sends a web page elsewhere. A phone has none. */
  follow_redirect(_context: WorkflowRunContext, _next_url: string): void {}
  trigger_update_app_view(view: AuthorValue, can_update_via_refresh: boolean): void {
    view?.message('show_update_app_view', can_update_via_refresh);
  }

  // Waiting for workflows.

  everything_done_key(): KeyList {
    return this.everything_completed;
  }
  can_change_page(): boolean {
    return this.all_client_completed.is_turned() && this.all_sent_to_server.is_turned();
  }
  /** Nobody leaves a phone's views for good. */
  prompt_to_leave_page(): boolean {
    return true;
  }
  /** Calls back while no workflow waits for the server. */
  wait_for_server(callback: () => void): void {
    if (this.all_server_completed.is_turned()) {
      callback();
      return;
    }
    WaitFor(this.all_server_completed, () =>
      setTimeout(() => this.wait_for_server(callback), LOOK_FOR_SERVER),
    );
  }
  /** Calls back when the server knows all that was changed here. */
  wait_for_saved(callback: () => void): void {
    WaitFor(this.all_changes_saved, callback);
  }
  /** Calls back when the page or the app can be left without loss. */
  wait_for_safe(context: WorkflowRunContext, callback: () => void): void {
    this.debug_done(context.run_id);
    if (this.all_sent_to_server.is_turned() && this.all_server_completed.is_turned()) {
      this.about_to_change_page = true;
      callback();
      return;
    }
    WaitFor(this.all_sent_to_server, this.all_server_completed, () =>
      setTimeout(() => this.wait_for_safe(context, callback), LOOK_AGAIN),
    );
  }
  toggle(): void {
    this.disabled(!this.disabled());
  }
  /** When a web page ends. */
  cancel_all_workflows(): void {
    this.page_context_id += 1;
  }
}
