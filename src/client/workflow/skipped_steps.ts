import {
  ensure_loading,
  type FieldEdits,
  type ObjectUpdates,
  read_edit,
  undo_change,
} from '@/db/things/thing_cache';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { WorkflowCallOutcome } from '@/lang/contracts/workflow_start';
import { PreviousStep } from '@/lang/evaluation/state_keys';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { WaitFor } from '@/u/shared/async/k_async';
import { UserError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';

/*
 * Whether a step runs the phone decides at once, by what it holds. The server may know better: of two
 * phones that claim a job at the same moment one is told afterwards that it has not got it.
 */

/** What the server has made of some actions; it stands there by the action's id. */
export type StepOutcome = Pick<WorkflowCallOutcome, 'step_results' | 'state_changes'>;

/** A custom workflow's outcome is the result of its trigger. */
export function outcome_at(triggers: readonly string[], outcome: StepOutcome = {}): StepOutcome {
  let { step_results, state_changes } = outcome;
  for (const trigger of triggers) {
    step_results = own(step_results, trigger)?.return_value as StepOutcome['step_results'];
    state_changes = own(state_changes, trigger) as unknown as StepOutcome['state_changes'];
  }
  return { step_results, state_changes };
}

/** A step that was done here has no result any more as soon as it is known that the server skipped it. */
export function follow_skipping(context: WorkflowRunContext, action: Action): void {
  const { frozen_state, stream_client, server_completion_promise, server_call_context } = context;
  const id = action.id() as string;
  const key = PreviousStep(id);
  if (!action.requires_server() || frozen_state.get(key) == null) return;
  const triggers = server_call_context?.split('.').slice(0, -1) ?? [];
  const known =
    stream_client?.getServerActionOutcome(id, context) ??
    server_completion_promise?.then((outcome) => outcome_at(triggers, outcome));
  const take = (outcome?: StepOutcome) => {
    const change = own(own(outcome?.state_changes, id), key);
    if (!change || !('v' in change) || change.v !== null) return;
    frozen_state.set(key, null);
    frozen_state.trust(key);
  };
  // Who started the run hears elsewhere that the server has failed.
  known?.then(take, () => {});
}

const IS_GONE = 'What you have changed is no longer there, so your change wasn’t saved.';
const IS_NOT_THERE =
  'What you have changed had yet to be saved itself, so your change was lost. Please make it again.';

/**
 * What was changed here alone is read again. The server passes over a thing that somebody else has
 * deleted, or hidden from the user: unless he meant to delete it himself, he has to hear of it. The same
 * holds where an unsent sign-out is to make the thing: what he does next passes that.
 */
export function undo_skipped(
  things: Iterable<string>,
  fields: (id: string) => FieldEdits | undefined,
  updates: ObjectUpdates | undefined,
  tell: (error: UserError) => void,
): void {
  if (!updates) return;
  const db = or_throw().db_instance();
  const skipped = [...things].filter(
    (id) => db.local_changes.has(id) && !Object.hasOwn(updates, id),
  );
  const changed = skipped.filter((id) => {
    const edit = read_edit(db, id);
    return edit?.data && !edit.is_new;
  });
  // Of what it has made the server has told a version, and may have found since that a step has nothing to do.
  const is_early = skipped.some((id) => {
    const is_unmade = read_edit(db, id)?.is_new && db._local(id).latest_version === undefined;
    return is_unmade && !!fields(id);
  });
  for (const id of skipped) undo_change(db, id, fields(id));
  if (is_early) tell(new UserError(null, IS_NOT_THERE));
  if (!changed.length) return;
  for (const id of changed) ensure_loading(db, id);
  WaitFor(...changed.map((id) => db._get_ready_key(id)), () => {
    if (changed.some((id) => db._local(id).raw === null)) tell(new UserError(null, IS_GONE));
  });
}
