/*
 * Gets a bearer token by sending the provider a signed assertion, and puts it on the request. The
 * token is issued for the app's own user at the service, whose id is one of the service's keys.
 * While that id is lacking, get_token first obtains a token for the enterprise, creates the user
 * with it, and then obtains a second token for the new user.
 */
import { BOX } from '@/constants/known_plugins';
import type { CallRequest, ServiceKey } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { get_hardcoded_plugin } from '@/services/shared/plugin_registry';
import { PromiseClass } from '@/u/shared/async/k_async';
import { OwnerError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { Authenticator } from './Authenticator';
import { JWT_GRANT, signed_assertion } from './signing';
import { ask_provider, end_token, form_request, token_for } from './tokens';

type Keys = Record<string, AuthorValue>;

/** Seconds for which an assertion holds. */
const LIFETIME = 55;

/** Files of the app at a service where the app has a user of its own. */
export class BoxAuthentication extends Authenticator {
  must_proxy(): boolean {
    return true;
  }
  is_authenticated(): boolean {
    return true;
  }
  add_authentication(request: CallRequest, token?: string | null): PromiseClass<CallRequest> {
    const got = token ? new PromiseClass(token) : this.get_token();
    return got.then((value) => {
      // The headers are copied and Authorization comes last, so it replaces an earlier one, as is
      // needed when a request is sent again.
      request.headers = { ...request.headers, Authorization: `Bearer ${this.redacted(value)}` };
      return request;
    });
  }
  renew(request: CallRequest, token?: string | null): PromiseClass<boolean> {
    // A token handed in by the caller is not this class's to replace, so the answer is false.
    return token ? new PromiseClass(false) : end_token(request);
  }

  /** In the name of the app's user there, who is made when there is none yet. */
  get_token(): PromiseClass<string> {
    const declared: Record<string, ServiceKey> = this.service().get_keys();
    const keys: Keys = {};
    for (const [name, { caption }] of Object.entries(declared)) {
      keys[name] = this.get_key(name);
      // Only user_id may be absent, since it can be made below. A lack of any other declared key
      // stops here, before the provider is asked.
      if (keys[name] || name === 'user_id') continue;
      throw new OwnerError('App missing credential', {
        display: `Sorry, it looks like this is app is missing a ${this.service().display()} credential: ${caption}`,
      });
    }
    if (keys.user_id) return this.build_token(keys);
    return this.build_token(keys)
      .then((token) => this.create_user(token))
      .then((user_id) => this.build_token({ ...keys, user_id }));
  }
  private create_user(token: string): PromiseClass<string> {
    const call = get_hardcoded_plugin(BOX)?.get_call('create_user');
    return (call as AuthorValue).execute_async(null, {}, token).then(({ id }: AuthorValue) => {
      // The id is kept as a private setting so that it can be found again; without a call_host it
      // is still returned, but not stored.
      or_throw().call_host?.set_private_setting(`${this.service_name()}_user_id`, id);
      return id;
    });
  }

  build_token(keys: Keys): PromiseClass<string> {
    const url = this.get_property('generate_token_from_code_uri');
    return token_for(keys, () => {
      const { public_key_id, private_key, apikey, enterprise_id, user_id, appid, appsecret } = keys;
      // The claims are made inside the function, so jti and exp are fresh whenever it runs. At
      // 1000900 milliseconds the time is rounded down to 1000 seconds, and exp is 1055. The sub
      // and box_sub_type claims must agree: both turn on whether user_id is set.
      const claims = {
        iss: apikey,
        sub: user_id || enterprise_id,
        box_sub_type: user_id ? 'user' : 'enterprise',
        aud: this.get_property('claims_aud'),
        jti: UUID(),
        exp: Math.floor(Date.now() / 1000) + LIFETIME,
      };
      const fields = {
        client_id: appid,
        client_secret: appsecret,
        grant_type: JWT_GRANT,
        assertion: signed_assertion(claims, private_key, { kid: public_key_id }),
      };
      return ask_provider(this, form_request(url, fields));
    });
  }
}
