/*
 * Authenticates with the app's own credentials, so it counts as authenticated without a user; the
 * helper changes the request in place, and that same request object is returned.
 */
import type { CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { add_basic_authentication } from '@/services/oauth_redirect';
import { Authenticator } from './Authenticator';

/** A user name and a password of the app. */
export class BasicAuth extends Authenticator {
  must_proxy(): boolean {
    return true;
  }
  is_authenticated(): boolean {
    return true;
  }
  add_authentication(request: CallRequest, credentials?: AuthorValue): CallRequest {
    add_basic_authentication(request, credentials, this);
    return request;
  }
}
