import { KestroStreamClient } from '@/external/streams/KestroStreamClient';
import type { StreamEnvelopeEvent } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { WorkflowCallOutcome } from '@/lang/contracts/workflow_start';
import { PreviousStep } from '@/lang/evaluation/state_keys';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import type { PromiseClass } from '@/u/shared/async/k_async';
import { outcome_at } from './skipped_steps';
import {
  type BaseActionHandler,
  NonStreamActionHandler,
  StreamActionHandler,
} from './stream_children';

type Context = Pick<WorkflowRunContext, 'server_call_context' | 'server_completion_promise'>;

const STEP_KEY = PreviousStep('') as string;

/**
 * Reads the server's streamed reply to a batch of workflows: what comes of each action is known as
 * soon as the server has done it, and the result of a call that streams can be read while it grows.
 */
export class WorkflowStreamClient extends KestroStreamClient {
  /** By the action's id, after those of the triggers that led to it, each with a "." behind it. */
  private readonly children = new Map<string, BaseActionHandler>();
  private readonly actionMap = new Map<string, Action>();
  /** Of the workflows whose final outcome is there, by the event's id. */
  private readonly ends = new Map<string | null | undefined, End>();

  constructor(event: GenericEvent) {
    super();
    this.addEvent(event);
  }
  /** One client serves all workflows of a batch. */
  addEvent(event: GenericEvent, visited = new Set<string | null>()): void {
    if (visited.has(event.id())) return;
    visited.add(event.id());
    for (const action of event.actions()) {
      const id = action.id() as string;
      if (!this.actionMap.has(id)) this.actionMap.set(id, action);
      const triggered = action.is_custom_event_trigger() ? action.get_custom_event() : null;
      if (triggered?.exists()) this.addEvent(triggered, visited);
    }
  }

  // What the runs ask.

  /** Gives what is known of an action as soon as its result can be read. */
  getServerActionOutcome(
    action_id: string,
    context: Context,
  ): PromiseClass<AuthorValue> | undefined {
    return this.ensureChild(child_id(action_id, context))?.promises.ready;
  }
  isServerActionFinished(action_id: string, context: Context): boolean {
    return this.getChild(action_id, context)?.promises.done.inspect().state === 'fulfilled';
  }
  getChild(action_id: string, context: Context): BaseActionHandler | undefined {
    return this.children.get(child_id(action_id, context));
  }
  /** Whether the frozen state's value of the key is one that still grows, to be read anew each time. */
  stateIsStream(key: string, context: Context): boolean {
    if (!key.startsWith(STEP_KEY)) return false;
    return !!this.getChild(key.slice(STEP_KEY.length), context)?.isStream;
  }

  /** Lets the run go on behind the action when the server has reached what comes next. */
  waitForServer(action: Action, release: () => void, context: Context): void {
    const { server_completion_promise } = context;
    const next = action.next();
    if (!server_completion_promise) release();
    else if (!next) {
      if (this.done) release();
      else server_completion_promise.callback(() => release());
    } else if (is_done_by_server(next)) this.waitForServerAction(next, context, release);
    else release();
  }
  waitForServerAction(action: Action, context: Context, release: () => void): void {
    const reached = this.getServerActionOutcome(action.id() as string, context);
    (reached ?? context.server_completion_promise)?.callback(() => release());
  }

  // What the server tells.

  onChildEvent(event: StreamEnvelopeEvent & { childId: string }): void {
    this.ensureChild(event.childId)?.onEvent(event);
  }
  private ensureChild(id: string): BaseActionHandler | undefined {
    const known = this.children.get(id);
    const action_id = id.split('.').at(-1) as string;
    const action = this.actionMap.get(action_id);
    if (known || !action) return known;
    const call = action.get_call();
    const child = call?.is_stream
      ? new StreamActionHandler(id, action_id, call)
      : new NonStreamActionHandler(id);
    this.children.set(id, child);
    const end = this.ends.get(this.event_of(id));
    if (end) settle(id, child, end);
    return child;
  }
  /** That of the batch which the step belongs to, be it by way of custom workflows. */
  private event_of(child: string): string | null | undefined {
    const [first = ''] = child.split('.');
    return this.actionMap.get(first)?.event().id();
  }
  protected override restart(): void {
    super.restart();
    for (const child of this.children.values()) child.restart();
  }
  /** The end of one workflow's share: who waits for a step, then or later, takes his part of it. */
  onFinalRes(event: GenericEvent, error: unknown, outcome?: WorkflowCallOutcome): void {
    const end = { error, outcome };
    this.ends.set(event.id(), end);
    for (const [id, child] of this.children) {
      if (this.event_of(id) === event.id()) settle(id, child, end);
    }
  }
}

interface End {
  error: unknown;
  outcome?: WorkflowCallOutcome;
}

function settle(id: string, child: BaseActionHandler, { error, outcome }: End): void {
  if (error != null) child.fail(error);
  else child.take(outcome_at(id.split('.').slice(0, -1), outcome));
}

const child_id = (action_id: string, { server_call_context = '' }: Context): string =>
  server_call_context + action_id;

const is_done_by_server = (action: Action): boolean =>
  action.type() === 'TerminateWorkflow' ||
  (action.requires_server() && !action.is_custom_event_trigger());
