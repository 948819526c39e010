import type { CallRequest } from '@/lang/contracts/service';
import { BasicAuth } from './BasicAuth';

/** A certificate of the app, which it shows when it connects. */
export class SSLProtocol extends BasicAuth {
  override add_authentication(request: CallRequest): CallRequest {
    request.cert = this.get_key('cert_file');
    request.key = this.get_key('key_file');
    return request;
  }
  override get_values_to_sanitize(): string[] {
    return [this.get_key('key_file')];
  }
}
