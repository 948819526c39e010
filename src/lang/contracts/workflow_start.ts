import type { ObjectUpdates } from '@/db/things/thing_cache';
import type { ErrorRecord } from '@/u/shared/errors';
import type { SeedRecord } from '@/u/shared/ids';

/*
 * What a phone and the app's server tell each other when workflows start: POST
 * "server://workflow/start". A member without a value is left out. "Dehydrated" is a value's plain
 * form (`db/hydrate`).
 */

type Dehydrated = unknown;

export interface WorkflowStartRequest {
  /** One per workflow, in the order in which they run. */
  calls: WorkflowServerCall[];
  /** Actions of earlier calls that the phone is done with: the server does its share of them first. */
  wait_for: OpenServerAction[];
  app_last_change: string;
  client_breaking_revision: number;
  /** Minutes from local time to UTC, and the zone's name. */
  timezone_offset: number;
  timezone_string: string;
  /** What the phone believes; the session tells who it is. */
  user_id: string;
  push_notification_token?: { token: string; type: string };
  mobile_password_reset_token?: string;
  should_stream?: boolean;
}

export interface OpenServerAction {
  server_call_id: string;
  /** Of an action inside custom workflows: the ids of the triggers that lead to it first, "a.b.c". */
  action_id: string;
}

export interface WorkflowServerCall {
  /** The event; of a run that left the app and came back, the action at which it goes on. */
  item_id: string;
  run_id: string;
  /** New for each call. A request that is repeated has the same ones. */
  server_call_id: string;
  /** The element on which the event happened, and its page or view. */
  element_id?: string;
  page_id?: string;
  client_state: ClientState;
  /** Phone and server draw the same ids and random numbers from these. */
  uid_generator: SeedRecord;
  random_seed: number;
  /** Milliseconds since the epoch: the moment that all expressions of the run see. */
  current_date_time: number;
  /** By the parameter's id. */
  current_wf_params: Record<string, Dehydrated>;
  /** What the step outside the app has brought. */
  additional_parameters?: Record<string, unknown>;
  resume_token?: string;
}

/** What the run has read so far; `FrozenState.deserialize` makes a frozen state of it again. */
export interface ClientState {
  /** By state key (`lang/evaluation/state_keys`). */
  values: Record<string, Dehydrated>;
  /** By the dehydrated instance, for every element that the workflow reads, then by state. */
  element_state: Record<string, ElementStates>;
  other_data: OtherData;
}

export type ElementStates = Record<string, { value?: Dehydrated; not_valid?: true }>;

export interface OtherData {
  'Current Position'?: Dehydrated;
  'Current Page Width'?: number;
  'Current Page Scroll Position'?: number;
  /** What was typed into password inputs: never to be written to a log. */
  secure_list?: unknown[];
}

/** Beside the members named here, the outcome of each call under its `server_call_id`. */
export interface WorkflowStartReply {
  /** Things that the calls have written. */
  object_updates?: ObjectUpdates;
  /** The id of the session's user: the phone becomes that user. */
  kestro_session_uid?: string;
  /** Whether somebody has signed in or out by it, be it as who he was: after a wrong password, nobody has. */
  has_signed?: boolean;
  [server_call_id: string]: WorkflowCallOutcome | unknown;
}

export interface WorkflowCallOutcome {
  /** "event_failed": the event's condition doesn't hold on the server. */
  outcome: 'success' | 'redirect' | 'error' | 'event_failed';
  error?: ErrorRecord;
  next_url?: string;
  /** By action id. Of a run that goes on, those of the workflows that triggered it stand beside. */
  step_results?: Record<string, StepResult>;
  /** What each action changed in the frozen state: by action id, then by state key. */
  state_changes?: Record<string, Record<string, StateChange>>;
  /** Comes back when the run goes on after the page was left. */
  resume_token?: string;
}

export interface StepResult {
  /** Of a trigger of a custom workflow: that workflow's own step results by action id. */
  return_value?: Dehydrated | Record<string, StepResult>;
  /** Draws of the whole run up to the end of the step. The first name is spelt so by all. */
  random_interations?: number;
  UUID_iterations?: number;
}

/** The key's new value, or that it is to be read anew. */
export type StateChange = { v: Dehydrated } | { x: true };
