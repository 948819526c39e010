import type { PromiseClass } from '@/u/shared/async/k_async';
import { UUID } from '@/u/shared/ids';
import { Oauth2PWFlow } from './Oauth2PWFlow';
import { JWT_GRANT, signed_assertion } from './signing';
import { ask_provider, form_request, token_for } from './tokens';

/** Seconds for which an assertion holds: it is sent at once. */
const LIFETIME = 300;

/** A token that the app gets for a claim signed with its private key (RFC 7523). */
export class JWT extends Oauth2PWFlow {
  override get_values_to_sanitize(): string[] {
    return [this.get_key('private_key', undefined, true)].filter(Boolean);
  }
  override get_token(): PromiseClass<string> {
    const url = this.get_property('generate_token_from_code_uri');
    const scope = this.get_property('scope') ?? undefined;
    const [iss, private_key] = [this._get_key('iss'), this.get_key('private_key')];
    return token_for({ url, scope, iss, private_key }, () => {
      const iat = Math.floor(Date.now() / 1000);
      const claims = { iss, scope, aud: url, iat, exp: iat + LIFETIME, jti: UUID() };
      const assertion = signed_assertion(claims, private_key);
      return ask_provider(this, form_request(url, { grant_type: JWT_GRANT, assertion }));
    });
  }
}
