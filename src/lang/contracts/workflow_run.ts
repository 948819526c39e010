import type { ChangedThings } from '@/client/workflow/ChangedThings';
import type { WorkflowStreamClient } from '@/client/workflow/WorkflowStreamClient';
import type { Action } from '@/lang/workflow/Action';
import type { FrozenState } from '@/lang/workflow/FrozenState';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import type { PromiseClass } from '@/u/shared/async/k_async';
import type { Random, SeedRecord, UUID_SEED } from '@/u/shared/ids';
import type { ActionCallback } from './action';
import type { EvalContext } from './context';
import type { AuthorValue } from './values';
import type { StateChange, WorkflowCallOutcome } from './workflow_start';

/** What a workflow is started with: at least the instance of the element on which its event happened. */
export interface StartingContext extends EvalContext {
  element: AuthorValue;
  frozen_state?: FrozenState;
  uid_generator?: SeedRecord;
  random_seed?: number;
  run_id?: string;
  page_context_id?: number;
  /** Told of what goes wrong when the run has ended here, or goes on after the app was left. */
  tell_failure?(error: unknown): void;
  /** After its page was left: an element of that page, whose values the run has read. */
  left_element?(id: string): AuthorValue;
}

/** One run of a workflow: what its actions are evaluated with and reach the run by. */
export interface WorkflowRunContext extends StartingContext {
  event: GenericEvent;
  run_id: string;
  frozen_state: FrozenState;
  /** Phone and server draw the same ids and random numbers for the run. */
  uid_generator: SeedRecord;
  UUID_SEED: UUID_SEED;
  random_seed: number;
  random_generator: Random;
  recursive_depth: number;
  inputs_must_be_valid: boolean;

  /** Appends a line to the run's own log. */
  log(line: string): void;
  dump_log(): string[];
  /** Waits for what the app's server has made of the action. */
  get_server_outcome(action: Action, callback: ActionCallback): void;
  /** Later actions see what this one has given and changed. */
  update_from_action(
    action: Action,
    properties: PromiseClass<AuthorValue>,
    result: AuthorValue,
  ): PromiseClass<void>;
  _fetch_updates(action: Action): PromiseClass<Record<string, StateChange>>;

  /** Of the run's share on the server. */
  is_running_on_server?: boolean;
  server_call_id?: string;
  /** Inside custom workflows: the ids of the triggers that led here, each with a "." behind it. */
  server_call_context?: string;
  server_initiation_promise?: PromiseClass<void>;
  server_completion_promise?: PromiseClass<WorkflowCallOutcome>;
  server_workflow_completed?: boolean;
  should_stream?: boolean;
  stream_client?: WorkflowStreamClient;

  /**
   * Ids of the things that actions have made, changed or deleted here: they are read again when the
   * server has failed to do the same. Whoever writes a thing before the server does enters it.
   */
  changed_things: ChangedThings;
  /** Told when there may be more of them: the device keeps them until the server has answered. */
  keep_changes?(): void;

  /** In a custom workflow: the run that was started first, and the one that triggered this. */
  original_context?: WorkflowRunContext;
  triggered_by?: { caller: WorkflowRunContext; trigger: Action };
  /** The triggers that led here, by id. */
  _previously_run_custom_events?: Record<string, true>;
  /** What a custom workflow hands to the one that triggered it. */
  return_values?: AuthorValue;
}
