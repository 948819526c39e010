/*
 * Passes requests through unchanged and without a proxy, and reports no values to sanitize, so the
 * base's lookup of a secret key is never made.
 */
import type { CallRequest } from '@/lang/contracts/service';
import { Authenticator } from './Authenticator';

/** For services that anybody may call. */
export class NoAuth extends Authenticator {
  must_proxy(): boolean {
    return false;
  }
  is_authenticated(): boolean {
    return true;
  }
  override is_user_credentials(): boolean {
    return true;
  }
  override get_values_to_sanitize(): string[] {
    return [];
  }
  add_authentication(request: CallRequest): CallRequest {
    return request;
  }
}
