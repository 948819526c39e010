import { HOUR_MS } from '@/constants/time';
import type { ClientState, WorkflowCallOutcome } from '@/lang/contracts/workflow_start';
import {
  get_all_keys,
  local_data_retrieve,
  local_storage_get,
  local_storage_put,
} from '@/u/client_storage';
import { remove_entry } from '@/u/client_storage/entries';
import { is_UUID, type SeedRecord } from '@/u/shared/ids';

/*
 * What runs leave behind when their page is left, each under its run id. The browser keeps it in the
 * clear, so what was typed into password inputs stays out of it, and it ends with the hour.
 */

/** A workflow of the run: where it was started, and with what. */
export interface KeptPlace {
  element_instance: string;
  element_id: string;
  current_wf_params: Record<string, unknown>;
}

export interface KeptRun extends KeptPlace {
  /** Of a custom workflow: those that have triggered it, the last one first, each by its trigger. */
  callers?: Array<KeptPlace & { trigger: string }>;
  to_resume: string;
  frozen_state: ClientState;
  run_id: string;
  server_workflow_terminated?: boolean;
  uid_generator: SeedRecord;
  server_outcome_value?: WorkflowCallOutcome;
  /** A user waits for what it does. */
  is_user_action: boolean;
  /** Milliseconds since the epoch. */
  left_at: number;
}

export function keep_run(run: Omit<KeptRun, 'left_at'>): void {
  const kept: KeptRun = { ...without_secrets(run), left_at: Date.now() };
  local_storage_put(run.run_id, kept, true, false, true);
}

/** Once. */
export function take_run(run_id: string): KeptRun | undefined {
  const run = local_data_retrieve(run_id) as KeptRun | null;
  return run && !is_outdated(run) ? run : undefined;
}

const is_outdated = ({ left_at }: KeptRun): boolean => !(Date.now() - left_at < HOUR_MS);

let next_look: ReturnType<typeof setTimeout> | undefined;

/** Who has left for another page, or for a login, may never have come back. */
export function drop_old_runs(): void {
  clearTimeout(next_look);
  let is_one_left = false;
  for (const key of get_all_keys() ?? []) {
    const run = is_UUID(key) ? (local_storage_get(key, true) as KeptRun | null) : null;
    if (!run?.to_resume) continue;
    if (is_outdated(run)) remove_entry(key);
    else is_one_left = true;
  }
  if (is_one_left) next_look = setTimeout(drop_old_runs, HOUR_MS);
}

// Secrets

/** As part of another text a shorter one would be found everywhere: it has to stand in quotes. */
const SHORTEST_PART = 4;
/** Texts hold lists and other values as JSON, whose texts may do so again. */
const DEEPEST = 3;

/** The server has had them. Also without them a value may tell one: by its key, as an answer about it. */
function without_secrets<Run extends Omit<KeptRun, 'left_at'>>(run: Run): Run {
  const { values, element_state, other_data } = run.frozen_state;
  const { secure_list = [], ...told } = other_data;
  const parts = secure_list.map(String).filter(Boolean).flatMap(forms_of);
  const whole = secure_list.map(String);
  const holds_secret = (value: unknown): boolean => {
    if (typeof value === 'object' && value !== null) {
      return Object.entries(value).flat().some(holds_secret);
    }
    const text = String(value ?? '');
    const lower_case = text.toLowerCase();
    return !!text && (whole.includes(text) || parts.some((part) => lower_case.includes(part)));
  };
  const keep = <T>(record: Record<string, T> = {}) =>
    Object.fromEntries(Object.entries(record).filter((entry) => !entry.some(holds_secret)));
  const keep_in_each = <T>(records: Record<string, Record<string, T>> = {}) =>
    Object.fromEntries(Object.entries(records).map(([id, own]) => [id, keep(own)]));
  const outcome = run.server_outcome_value;
  return {
    ...run,
    current_wf_params: keep(run.current_wf_params),
    callers: run.callers?.map((caller) => ({
      ...caller,
      current_wf_params: keep(caller.current_wf_params),
    })),
    frozen_state: {
      values: keep(values),
      element_state: keep_in_each(element_state),
      other_data: told,
    },
    server_outcome_value: outcome && {
      ...outcome,
      step_results: keep(outcome.step_results),
      state_changes: keep_in_each(outcome.state_changes),
    },
  };
}

/** How the secret stands in other texts. */
function forms_of(secret: string): string[] {
  let form = (secret.length < SHORTEST_PART ? `"${secret}"` : secret).toLowerCase();
  const forms = [form];
  for (let depth = 1; depth <= DEEPEST; depth++) {
    form = JSON.stringify(form).slice(1, -1);
    forms.push(form);
  }
  return [...new Set(forms)];
}
