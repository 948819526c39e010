import type { BuiltRequest, CallReply, CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { warn } from '@/logger';
import { is_retryable } from '@/shared/is_retryable';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UserError } from '@/u/shared/errors';
import type { ExternalCall } from '../ExternalCall';
import { Authenticator } from './Authenticator';

/** What a login has brought back. */
export type LoginData = Record<string, AuthorValue>;

/** A user of the app signs in at the service himself. */
export abstract class OauthBase extends Authenticator {
  abstract oauth_version(): string;
  /** For the app's server: exchanges what a login has brought for tokens. */
  abstract get_token_data(login: LoginData): PromiseClass<AuthorValue>;

  override is_user_credentials(): boolean {
    return true;
  }
  tested(): AuthorValue {
    return true;
  }
  _get_user_id(): AuthorValue {
    return this.get_service_id(or_throw().current_user());
  }
  /** Told to a user whose token opens nothing any more. */
  protected has_ended(): UserError {
    const name = this._display || this.service().display();
    const text = `Your login at ${name} has ended. Please sign in there again.`;
    return new UserError('NOT_LOGGED_IN', text).extend({ statusCode: 401 });
  }
  /** What the service has given this user. */
  protected of_user(name: string): AuthorValue {
    return this.get_user_authentication_node(or_throw().current_user()).child(name).get();
  }

  get_oauth_user_data_call(): ExternalCall {
    return this.service().get_call('oauth_user_data_call') as ExternalCall;
  }
  /** Who has signed in, with his tokens. */
  get_oauth_user_data(login: LoginData): PromiseClass<AuthorValue> {
    return this.get_token_data(login).then((tokens) =>
      this.get_oauth_user_data_call()
        .execute_async(null, {}, tokens)
        .then((user) => {
          const is_linkedin = login.oauth_provider === 'linkedin_with_open_id';
          const id = user?.id ?? (is_linkedin ? user?._id : undefined);
          return { ...user, ...(id != null && { id: String(id) }), ...tokens };
        }),
    );
  }

  build_validity_request(validity: AuthorValue): PromiseClass<CallRequest> {
    return this.get_oauth_user_data_call().build_request(null, {}, validity);
  }
  /** Whether the service still knows a token. What can't be told now counts as yes. */
  is_still_valid(validity: AuthorValue): PromiseClass<boolean> {
    const answer = new PromiseClass<boolean>(undefined, 'checking a token');
    this.build_validity_request(validity)
      .then((request) => or_throw().http_request(request as BuiltRequest))
      .callback((error, reply) => answer.resolve(this.is_valid_by(error, reply)));
    return answer;
  }
  private is_valid_by(error: unknown, reply?: CallReply): boolean {
    const { statusCode = 0, body } = reply ?? {};
    if (error == null && statusCode >= 200 && statusCode < 300) return true;
    if (!is_retryable(error, reply)) return false;
    warn('Temporarily unable to validate Oauth connection', {
      service: this.service().display(),
      reason: error ?? `${statusCode}: ${body}`,
    });
    return true;
  }
}
