/*
 * Gathers the server's methods from their modules into one table and calls them by name for the
 * steps of a workflow. Names have to be unique across the modules: a later spread replaces an
 * earlier entry without a word, and a method written here would replace both.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import { OwnerError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { account_methods } from './account_methods.ts';
import { call_methods } from './call_methods.ts';
import { csv_methods } from './csv_methods.ts';
import { data_methods } from './data_methods.ts';
import { device_methods } from './device_methods.ts';
import { message_methods } from './message_methods.ts';
import type { ServerMethods, Step } from './methods.ts';
import { oauth_methods } from './oauth_methods.ts';
import { plugin_methods } from './plugin_methods.ts';
import { schedule_methods } from './schedule_methods.ts';
import { second_factor_methods } from './second_factor_methods.ts';

/** What actions have the server do, by the name of the method. */
const server_methods: ServerMethods = {
  ...data_methods,
  ...csv_methods,
  ...account_methods,
  ...second_factor_methods,
  ...device_methods,
  ...call_methods,
  ...oauth_methods,
  ...plugin_methods,
  ...schedule_methods,
  ...message_methods,

  delete_upload_file({ properties: { url_to_delete }, host }) {
    // A missing address reaches the host as an empty text, not as the word "undefined".
    host.delete_file(String(url_to_delete ?? ''));
  },
};

export function call_method(name: string, step: Step): AuthorValue {
  const method = own(server_methods, name);
  // Names the method in the error, so that an app's owner can tell which action the server can't
  // do.
  if (!method) throw new OwnerError(`The server has no method "${name}"`);
  return method(step);
}
