import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import type { EvalContext } from './context';
import type { AuthorValue } from './values';

/** One run of a workflow: what its actions are evaluated with and reach the run by. */
export interface WorkflowRunContext extends EvalContext {
  event: GenericEvent;
  run_id: string;
  /** Appends a line to the run's own log. */
  log(...parts: unknown[]): void;
  dump_log(): unknown[];
  /** Waits for what the app's server has made of the action. */
  get_server_outcome(
    action: Action,
    callback: (error?: unknown, result?: AuthorValue) => void,
  ): void;
  /** Grows by one with each custom workflow inside another. */
  recursive_depth: number;
  inputs_must_be_valid: boolean;
  /** A run that began before the page was left has a lower number than the engine. */
  page_context_id?: number;
}
