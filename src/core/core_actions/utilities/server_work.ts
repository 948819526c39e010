import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';

type Run = NonNullable<ActionDefinition['run']>;

/** The phone's part of an action that the app's server does alone: its outcome is the result. */
export const take_server_outcome: Run = (action, _properties, context, callback) =>
  context.get_server_outcome(action, callback);

/** The same, where the phone has something to do by then. */
export const after_server =
  (work: (error: unknown, properties: AuthorValue, outcome: AuthorValue) => void): Run =>
  (action, properties, context, callback) =>
    context.get_server_outcome(action, (error, outcome) => {
      work(error, properties, outcome);
      callback(error, outcome);
    });
