/*
 * Names a server method and nothing more, having no client part.
 */
import type { ActionDefinition } from '@/lang/contracts/action';

export const LogOutOtherSessions: ActionDefinition = {
  field_names: {},
  server_method: 'log_out_other_sessions',
};
