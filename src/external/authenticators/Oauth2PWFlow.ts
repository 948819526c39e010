/*
 * Signs the app's requests with a bearer token that comes from a password grant and is shared
 * through `token_for` until it expires. When a request is refused, `renew` drops that kept token,
 * so the next signing asks the provider again.
 */
import type { CallRequest } from '@/lang/contracts/service';
import { PromiseClass } from '@/u/shared/async/k_async';
import { Authenticator } from './Authenticator';
import { ask_provider, end_token, form_request, token_for } from './tokens';

/** A token that the app gets for a user name and a password of its own. */
export class Oauth2PWFlow extends Authenticator {
  must_proxy(): boolean {
    return true;
  }
  is_authenticated(): boolean {
    return true;
  }
  add_authentication(
    request: CallRequest,
    token?: string | null,
  ): CallRequest | PromiseClass<CallRequest> {
    if (token) return this.with_token(request, token);
    return this.get_token().then((got) => this.with_token(request, got));
  }
  protected with_token(request: CallRequest, token: string): CallRequest {
    request.headers = { ...request.headers, Authorization: `Bearer ${this.redacted(token)}` };
    return request;
  }
  renew(request: CallRequest, token?: string | null): PromiseClass<boolean> {
    // A token handed in by the caller was not got here, so nothing is dropped and the answer is
    // false.
    return token ? new PromiseClass(false) : end_token(request);
  }

  get_token(): PromiseClass<string> {
    const url = this.get_property('generate_token_from_code_uri');
    const fields = {
      grant_type: 'password',
      username: this.get_public_key(),
      password: this.get_secret_key(),
    };
    // The password is part of the key, so changed credentials never get a token that older ones
    // have brought.
    return token_for({ url, ...fields }, () => ask_provider(this, form_request(url, fields)));
  }
}
