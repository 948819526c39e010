/*
 * Turns a call into the definition of a workflow action. The basic definition serves display,
 * fields and checks, and its run only throws. For a call that must be proxied, a second run
 * replaces it, which fetches the outcome from the server, marks older results as outdated and
 * passes the outcome on.
 */
import { DETECT_FIELD_NAMES } from '@/constants/lang';
import type { ActionDefinition } from '@/lang/contracts/action';
import * as ktypes from '@/lang/ktypes';
import { add_fields_from_parameters, add_key_button } from '@/services/client/editor_utils';
import { OwnerError } from '@/u/shared/errors';
import { ExternalCall } from './ExternalCall';

/** The action that makes a call. The app's server does so within the workflow's run. */
export function create_external_action(
  _service_name: string,
  _: unknown,
  call: ExternalCall,
): ActionDefinition {
  const definition: ActionDefinition = {
    call,
    type: 'client_side_both',
    category: call.category ?? 'plugins',
    field_names: DETECT_FIELD_NAMES,
    data_to_refresh: null,
    display: () => call.human,
    return_ktype(action) {
      if (!action || !call.return_ktype) return call.get_ktype_id();
      // The type is kept on the call itself, where run below finds it before it would work it out
      // again.
      call.ktype_id = call.return_ktype(action);
      return call.ktype_id;
    },
    fields: (action) =>
      add_key_button(
        call.fields?.(action) ?? add_fields_from_parameters([], call.parameters ?? {}),
        call.service,
      ),
    check_for_errors(action, report) {
      // Only an explicit false is reported; a call that leaves the setting undefined passes, and
      // so does a proxied one.
      if (call.can_be_used_as_action !== false || call.must_proxy()) return;
      report(
        `${action.display()}: You're using this API connector call as an action but it is currently set up as a Data source`,
      );
    },
    run() {
      throw new OwnerError('Invalid action - this call cannot be set up as an action.');
    },
  };
  if (!call.must_proxy()) return definition;
  return {
    ...definition,
    server_method: 'external_call_server_action',
    run(action, _properties, context, callback) {
      context.get_server_outcome(action, (error, outcome) => {
        if (error != null) {
          callback(error);
          return;
        }
        // Comes before the callback, so that later steps of the workflow do not read results from
        // before the action.
        ExternalCall.invalidate_client_side_calls(call.service.get_calls_to_refresh(call, action));
        const ktype_id = call.ktype_id ?? call.return_ktype?.(action);
        if (ktype_id) ktypes.get(ktype_id).plugin.notify_server_action?.(outcome, call);
        callback(null, outcome);
      });
    },
  };
}
