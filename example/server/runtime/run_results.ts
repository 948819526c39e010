import { nothing_returned } from '@/client/workflow/custom_workflows';
import { read_step } from '@/client/workflow/run_context';
import { KestroSSEType } from '@/constants/streams';
import { dehydrate_tree, rehydrate_tree } from '@/db/hydrate';
import type { StreamEvent } from '@/lang/contracts/stream';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { StateChange, StepResult } from '@/lang/contracts/workflow_start';
import type { Action } from '@/lang/workflow/Action';
import { type Run, within } from './app.ts';
import { RESULT } from './contexts.ts';
import type { Done } from './host.ts';
import { type Changes, result_changes } from './steps.ts';

/** One workflow of a run: the one that the phone has started, or a custom one that this triggers. */
export interface Workflow {
  context: WorkflowRunContext;
  /** Begins the names of its steps: the ids of the triggers that led to it, each with a "." behind it. */
  path: string;
  triggered_by?: { workflow: Workflow; trigger: Action };
  results: Record<string, StepResult>;
  changes: Record<string, Changes>;
  returned?: unknown;
}

/** Hears of each step as soon as it is done, and of what outside services write. */
export type Tell = (step: string, event: StreamEvent) => void;

/** What the steps of a run have given: later ones read it, and the phone hears of it. */
export class RunResults {
  /** By state key. */
  readonly given: Record<string, unknown> = {};
  /** Results that no phone may know, such as the link that lets somebody in. */
  private readonly secrets: string[] = [];
  private readonly in_step: Run;
  private readonly tell: Tell;

  constructor(in_step: Run, tell: Tell) {
    this.in_step = in_step;
    this.tell = tell;
  }

  take(workflow: Workflow, action: Action, { result, changes }: Done): void {
    const id = action.id() as string;
    read_step(workflow.context, result);
    this.remember(workflow.context, changes);
    const { return_value, ...draws } = result;
    const is_secret = !action.safe_to_send();
    if (is_secret && typeof return_value === 'string') this.secrets.push(return_value);
    workflow.results[id] = is_secret || this.has_secret(return_value) ? draws : result;
    workflow.changes[id] = this.told_of(changes, is_secret);
    this.tell_step(workflow, id);
  }
  /** Also what a later step has made of it, as a mail that is kept for somebody else to send. */
  private has_secret(value: unknown): boolean {
    const text = this.secrets.length ? (JSON.stringify(value) ?? '') : '';
    return this.secrets.some((secret) => text.includes(secret));
  }
  /** What has a secret the phone reads anew, as far as it may see it. */
  private told_of(changes: Changes, is_secret: boolean): Changes {
    const told = Object.entries(changes).flatMap(([key, change]): [string, StateChange][] => {
      const hides = 'v' in change && this.has_secret(change.v);
      if (key.startsWith(RESULT) && (is_secret || hides)) return [];
      return [[key, hides ? { x: true } : change]];
    });
    return Object.fromEntries(told);
  }
  tell_step({ path, results, changes }: Workflow, id: string): void {
    const data = { step_results: { [id]: results[id] }, state_changes: { [id]: changes[id] } };
    this.tell(path + id, { event: KestroSSEType.Metadata, data: { type: 'stepRes', data } });
  }
  /** Of a custom workflow: what its trigger has given. */
  give({ context }: Workflow, trigger: Action, returned?: unknown): void {
    const changes = within(this.in_step, () => {
      const event = trigger.get_custom_event();
      const result = returned ?? (event && dehydrate_tree(nothing_returned(event)));
      return result ? result_changes(trigger, result) : {};
    });
    this.remember(context, changes);
  }
  private remember({ frozen_state }: WorkflowRunContext, changes: Changes): void {
    Object.assign(this.given, results_in(changes));
    within(this.in_step, () => {
      for (const [key, change] of Object.entries(changes)) {
        if ('x' in change) frozen_state.clear(key);
        else frozen_state.set(key, rehydrate_tree(this.in_step.db, change.v));
      }
    });
  }
}

export const results_in = (changes: Changes): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(changes).flatMap(([key, change]) =>
      key.startsWith(RESULT) && 'v' in change ? [[key, change.v]] : [],
    ),
  );
