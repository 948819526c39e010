import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { ensure_kestro_error } from '@/u/shared/errors';

type Properties = Record<string, AuthorValue>;
type Action = Parameters<NonNullable<ActionDefinition['run']>>[0];

/**
 * An action that hands over to the phone's own screens. The server does its first half, `visit` gives
 * what the second half needs of the user, and the workflow goes on with what that makes of it.
 */
export const leaving_app = (
  server_method: string,
  visit: (
    outcome: AuthorValue,
    properties: Properties,
    action: Action,
  ) => Promise<Record<string, unknown>>,
): Pick<
  ActionDefinition,
  'server_method' | 'server_method_resume' | 'not_api' | 'run' | 'resume'
> => ({
  server_method,
  server_method_resume: `${server_method}_resume`,
  not_api: true,
  run(action, properties, context, callback) {
    context.get_server_outcome(action, (error, outcome) => {
      if (error) {
        callback(error);
        return;
      }
      callback('aborted');
      visit(outcome, properties, action)
        .then((from_user) => void or_throw().workflow.resume_local(context, action, from_user))
        .catch((failure) => log(ensure_kestro_error(failure)));
    });
  },
  resume: (action, context, callback) => context.get_server_outcome(action, callback),
});
