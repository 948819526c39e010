/*
 * Signs requests with the app's consumer keys and, once a user has signed in, with his token and
 * its secret. A login takes three steps that must keep their order: get_request_token obtains a
 * temporary token and keeps its secret on the server, login sends the page to the provider with
 * that token, and get_token_data uses the kept secret to exchange the returned verifier for
 * lasting tokens. Both exchanges and the ordinary calls go through the private sign method.
 */
import type { ActionCallback } from '@/lang/contracts/action';
import type { CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { warn } from '@/logger';
import { format_query } from '@/shared/url_parts';
import { run_once } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { ExpectedError } from '@/u/shared/errors';
import { leave_page } from './leave_page';
import { type LoginData, OauthBase } from './OauthBase';
import { sign_by_oauth1 } from './signing';
import { ask_provider, form_request } from './tokens';

/** Seconds that the user's data may take. */
const TIMEOUT = 30;

/** What a user has allowed is told by a token with a secret, which signs each request. */
export class Oauth1 extends OauthBase {
  oauth_version(): string {
    return '1';
  }
  must_proxy(): boolean {
    return true;
  }
  _get_oauth_token(): AuthorValue {
    return this.of_user('oauth_token');
  }
  _get_oauth_token_secret(): AuthorValue {
    return this.of_user('oauth_token_secret');
  }
  is_authenticated(): boolean {
    const parts = [this._get_oauth_token(), this._get_oauth_token_secret(), this._get_user_id()];
    // Only null and undefined count as absent, and one absent part is enough to make the answer
    // false.
    return parts.every((part) => part != null);
  }

  add_authentication(
    request: CallRequest,
    credentials?: AuthorValue,
  ): CallRequest | PromiseClass<CallRequest> {
    // A request that has a headers object, even an empty one, is returned as it is, so nothing
    // here signs over headers that were set before.
    if (request.headers) return request;
    const { oauth_token, oauth_token_secret } = credentials ?? {};
    if (oauth_token && oauth_token_secret) {
      return this.sign(request, oauth_token, oauth_token_secret);
    }
    // The token and its secret are read together, as a signature needs both. If either is missing,
    // the request goes on unsigned.
    const read = () => [this._get_oauth_token(), this._get_oauth_token_secret()];
    return run_once(TIMEOUT, read).then(([token, secret]) =>
      token && secret ? this.sign(request, token, secret) : request,
    );
  }
  /** These tokens can't be renewed. */
  renew({ headers }: CallRequest, credentials?: AuthorValue): PromiseClass<boolean> {
    const is_signed = headers?.Authorization?.startsWith('OAuth ');
    // This is thrown at once and not given through the promise. It concerns only requests signed
    // with the user's own login; with credentials from the caller, or without a signature, the
    // answer is false.
    if (is_signed && !credentials) throw this.has_ended();
    return new PromiseClass(false);
  }
  private sign<Request extends CallRequest>(
    request: Request,
    token?: string,
    token_secret?: string,
    more?: Record<string, string>,
  ): Request {
    const [consumer, consumer_secret] = [this.get_public_key(), this.get_secret_key()];
    // Token and secret are undefined while a request token is being asked for; the consumer keys
    // alone sign then.
    const keys = { consumer, consumer_secret, token, token_secret: this.redacted(token_secret) };
    sign_by_oauth1(request, keys, more);
    return request;
  }

  // Signing in.

  /** For the app's server: the token by which the provider will know the login. */
  get_request_token(return_address: string): PromiseClass<string> {
    const request = form_request(this.get_property('request_token_url'), {});
    // The return address goes in as an OAuth parameter, not as a form field, so the form stays
    // empty.
    this.sign(request, undefined, undefined, { oauth_callback: return_address });
    return ask_provider(this, request, this.get_property('data_type') ?? 'querystring').then(
      ({ oauth_token, oauth_token_secret }) => {
        // The secret is filed under its token and stays on the server; only the token is returned.
        // get_token_data looks it up by the same token when the user comes back.
        or_throw().call_host?.small(oauth_token, oauth_token_secret);
        return oauth_token;
      },
    );
  }
  /** Sends a web page to the provider. The server has got the token for it. */
  login(
    context: WorkflowRunContext,
    action: Action,
    server_outcome: AuthorValue,
    _callback?: ActionCallback,
  ): void {
    leave_page(context, action, () => {
      const query = format_query({ [this.get_property('token_param_name')]: server_outcome });
      return `${this.get_property('authorize_url')}?${query}`;
    });
  }
  get_data_for_login({ oauth_token, oauth_verifier }: AuthorValue): LoginData {
    const oauth_provider = this.id();
    if (typeof oauth_token === 'string' && typeof oauth_verifier === 'string') {
      return { oauth_provider, oauth_token, oauth_verifier };
    }
    // Both values must be strings. If one is undefined, for example, both are blanked, so a
    // half-filled login is never passed on.
    warn('odd OAuth1 params after redirection, clearing', { oauth_token, oauth_verifier });
    return { oauth_provider, oauth_token: '', oauth_verifier: '' };
  }
  get_token_data({ oauth_token, ...login }: LoginData): PromiseClass<AuthorValue> {
    // Without the kept secret the exchange can't be signed, so an unknown token ends here, before
    // the provider is called.
    const secret = or_throw().call_host?.small(oauth_token);
    if (!secret) throw new ExpectedError('The login is unknown, or took too long');
    const request = form_request(this.get_property('access_token_url'), login);
    this.sign(request, oauth_token, secret);
    return ask_provider(this, request, this.get_property('data_type') ?? 'querystring');
  }
  override get_oauth_user_data(login: LoginData): PromiseClass<AuthorValue> {
    // The tokens serve both as the call's properties and as its credentials. They are spread last,
    // so they win over user fields of the same name, while a numeric user_id of 42 becomes the id
    // '42'.
    return this.get_token_data(login).then((tokens) =>
      this.get_oauth_user_data_call()
        .execute_async(null, tokens, tokens)
        .then((user) => ({ ...user, id: String(tokens.user_id), ...tokens })),
    );
  }

  generate_validity_object({ oauth_token, oauth_token_secret, user_id }: AuthorValue): AuthorValue {
    // user_id is stored as provider_user_id, and build_validity_request turns it back into
    // user_id; the two methods must change together.
    return { oauth_token, oauth_token_secret, provider_user_id: user_id };
  }
  override build_validity_request(validity: AuthorValue): PromiseClass<CallRequest> {
    const properties = { user_id: validity.provider_user_id };
    return this.get_oauth_user_data_call().build_request(null, properties, validity);
  }
}
