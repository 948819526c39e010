import { updateSessionUID } from '@/client/session_uid';
import { WORKFLOW_FAILED_SERVERSIDE } from '@/constants/workflow';
import type { WorkflowCallOutcome } from '@/lang/contracts/workflow_start';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { human_friendly } from '@/shared/human_friendly';
import {
  DeprecatedVersionError,
  type ErrorRecord,
  ensure_kestro_error,
  from_json_client,
  type KestroError,
  Unauthorized,
  UnexpectedError,
  UserError,
} from '@/u/shared/errors';

/** Why the server has not done its share of a call; nothing when it has. */
export function failure_of_call(reply: unknown, server_call_id: string): KestroError | undefined {
  const outcome = (reply as Record<string, WorkflowCallOutcome> | undefined)?.[server_call_id];
  switch (outcome?.outcome) {
    case 'success':
    // A phone has no page to leave for the address.
    case 'redirect':
      return undefined;
    case 'error':
      return from_json_client(outcome.error as ErrorRecord);
    case 'event_failed':
      return new UserError(null, WORKFLOW_FAILED_SERVERSIDE);
    default: {
      const text = outcome
        ? `non-success workflow outcome: ${JSON.stringify(outcome)}`
        : 'missing outcome';
      return new UnexpectedError(text, { reply, server_call_id });
    }
  }
}

/** For a user who has long gone on, and has to hear what went wrong. */
export function error_of_saving(thrown: unknown): KestroError {
  const error = ensure_kestro_error(thrown);
  if (!(error instanceof UnexpectedError) || error.args.display) return error;
  return error.extend({ display: human_friendly(new UserError('NOT_SAVED')) });
}

/** A whole request has failed: what that means for the app beside its calls. */
export function take_failed_request(failure: unknown, item_ids: readonly unknown[]): void {
  const error = ensure_kestro_error(failure);
  const { workflow, native_bridge } = or_throw();
  if (error.message === 'BAD_REVISION') {
    // Not the request itself: it holds what the user has typed.
    console.log('PLEASE REFRESH:', 'workflow', item_ids.join(', '));
    workflow.show_bad_revision();
  } else if (error instanceof DeprecatedVersionError) {
    const { can_update_via_refresh } = error.args;
    workflow.trigger_update_app_view(native_bridge?.currentView, !!can_update_via_refresh);
  } else {
    log(error);
    const { kestro_session_uid } = error.args;
    if (error instanceof Unauthorized && typeof kestro_session_uid === 'string') {
      updateSessionUID(kestro_session_uid);
    }
  }
}
