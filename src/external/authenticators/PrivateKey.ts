/*
 * Puts one fixed key into a request, at the place and under the name that `params` give.
 */
import type { CallRequest } from '@/lang/contracts/service';
import { UnexpectedError } from '@/u/shared/errors';
import { Authenticator } from './Authenticator';

/** A key of the app, in the address, in a header or in the data. */
export class PrivateKey extends Authenticator {
  must_proxy(): boolean {
    return true;
  }
  is_authenticated(): boolean {
    return true;
  }
  add_authentication(request: CallRequest, key?: string | null): CallRequest {
    const { token_param_name, key_prefix, add_to_url, add_to_header } = this.params ?? {};
    // A key handed in wins over the app's own, and an empty one counts as none. The prefix brings
    // its own space: `Key ` makes `Key app secret`.
    const value = `${key_prefix || ''}${key || this.get_secret_key()}`;
    if (!token_param_name) {
      throw new UnexpectedError('PrivateKey authenticator missing token_param_name');
    }
    if (add_to_url) {
      const { url = '' } = request;
      const start = url.includes('?') ? url : `${url}?`;
      request.url = `${start}${start.endsWith('?') ? '' : '&'}${token_param_name}=${value}`;
    } else if (add_to_header) {
      request.headers = { ...request.headers, [token_param_name]: value };
    } else {
      request.data = { ...request.data, [token_param_name]: value };
    }
    return request;
  }
}
