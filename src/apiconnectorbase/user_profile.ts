/*
 * Derives from an API's definition the shape of a user's profile and a class for the call that
 * fetches it. Dotted paths are split into steps, so `data.id` becomes `['data', 'id']`, and a path
 * left out stays undefined.
 */
import { ExternalCall } from '@/external/ExternalCall';
import { StructValue } from '@/external/values/StructValue';
import type { ApiDefinition } from '@/lang/contracts/api_definition';
import type { Authenticator, CallRequest } from '@/lang/contracts/service';
import { api_type } from '@/lang/ktype_ids';
import type { BaseAPIConnector } from './BaseAPIConnector';

/** What an API tells of a user who has signed in there. */
export const make_profile_ktype = ({ human, id_path, email_path }: ApiDefinition): StructValue =>
  new StructValue(`Profile ${human}`, {
    id: { path: id_path?.split('.') },
    email: { path: email_path?.split('.') },
  });

/** The call that asks for it. */
export function make_profile_call(
  { BASE, plugin_name }: BaseAPIConnector,
  api_id: string,
  { human, oauth_user_data_call }: ApiDefinition,
) {
  // The class closes over the connector and the definition, so each API gets a class of its own.
  return class extends ExternalCall {
    override readonly human = human as string;
    override readonly _must_proxy = true;
    override readonly ktype_id = api_type(`${BASE}.${api_id}_oauth_profile`);

    override build(): CallRequest {
      // Without an address the call answers with a message in place of a request, and throws
      // nothing.
      if (oauth_user_data_call) return { path: oauth_user_data_call };
      const message = `${plugin_name} error: the User profile endpoint is missing, please check your configuration.`;
      return { dont_do_call: true, message, force_error_message: true };
    }
    override get_authenticator(): Authenticator {
      return this.service.get_authenticator(api_id);
    }
  };
}
