/*
 * Obtains its token through the service's token_call, whose answer is read by ask_provider.
 */
import type { CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { PromiseClass } from '@/u/shared/async/k_async';
import { complete_request } from '../requests';
import { Oauth2PWFlow } from './Oauth2PWFlow';
import { ask_provider, token_for } from './tokens';

/** A token that the app gets by a call of its author's own. */
export class Oauth2Custom extends Oauth2PWFlow {
  override get_values_to_sanitize(): string[] {
    // Returning an empty list avoids asking the service for a secret key.
    return [];
  }
  protected token_call(): AuthorValue {
    return this.service().get_call('token_call');
  }
  _get_token_request(): CallRequest | PromiseClass<CallRequest> {
    return this.token_call().build();
  }
  override get_token(): PromiseClass<string> {
    // The wrapper lets a request built at once and a promised one take the same path.
    return new PromiseClass<CallRequest>(this._get_token_request()).then((built) => {
      const request = complete_request(this.token_call(), built);
      // The completed request serves both as what token_for goes by and as what is sent.
      return token_for(request, () => ask_provider(this, request));
    });
  }
}
