import type { ActionDefinition } from '@/lang/contracts/action';

/** The phone's part of an action that the app's server does alone: its outcome is the result. */
export const take_server_outcome: NonNullable<ActionDefinition['run']> = (
  action,
  _properties,
  context,
  callback,
) => context.get_server_outcome(action, callback);
