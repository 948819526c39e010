/*
 * Signs a user in with an authorization code, exchanges the code for tokens, and adds the access
 * token to requests. The login leaves the app either through the native bridge or by a change of
 * page; the code that comes back is shaped by get_data_for_login for a page and exchanged by
 * get_token_data. Tokens passed to keep_tokens are held by the call host under the authenticator's
 * id and the user's id, and there they take precedence over the one known from the login. When a
 * request is refused, renew uses the kept refresh token to replace them.
 */
import { fill_address } from '@/apiconnectorbase/fill_address';
import type { ActionCallback } from '@/lang/contracts/action';
import type { ApiParameter } from '@/lang/contracts/api_definition';
import type { CallRequest, LoginTokens, ServiceKey } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { eval_property } from '@/lang/evaluation/node_eval';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { add_basic_authentication, get_redirect_url } from '@/services/oauth_redirect';
import { add_query } from '@/shared/url_parts';
import { run_once } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { ensure_kestro_error } from '@/u/shared/errors';
import { is_edit_mode, on_native_app } from '@/u/shared/run_environment';
import { leave_page } from './leave_page';
import { type LoginData, OauthBase } from './OauthBase';
import { ask_provider, form_request, renew_once } from './tokens';

/** Seconds that the user's data may take. */
const TIMEOUT = 30;

/** A user signs in with the provider, and the app calls it with his token. */
export class Oauth2 extends OauthBase {
  oauth_version(): string {
    return '2';
  }
  must_proxy(): boolean {
    return false;
  }
  _get_access_token(): AuthorValue {
    const at_login = this.of_user('access_token');
    // Without a token from the login there is nobody signed in, so the kept tokens are not even
    // looked up. Otherwise a kept token wins, because a renewal may have replaced the first one.
    return at_login == null ? at_login : (this.kept_tokens()?.access_token ?? at_login);
  }
  /** The app's server gets new ones, of which no phone is told. */
  private kept_tokens(id = this._get_user_id(), tokens?: LoginTokens): LoginTokens | undefined {
    // Reads when tokens is undefined and stores when it is given. For id abc and user 42 the name
    // is 'abc 42'. Without a call_host the result is undefined.
    return or_throw().call_host?.login_tokens(`${this.id()} ${id}`, tokens);
  }
  is_authenticated(): boolean {
    return this._get_access_token() != null && this._get_user_id() != null;
  }

  add_authentication(
    request: CallRequest,
    credentials?: AuthorValue,
  ): CallRequest | PromiseClass<CallRequest> {
    const name = this.get_property('token_param_name');
    // The caller's credentials come first, then a token already in the request's data; the user's
    // own is read only when both are lacking.
    const token = credentials?.access_token ?? request.data?.[name];
    if (token) return this.with_token(request, name, token);
    return run_once(TIMEOUT, () => this._get_access_token()).then((own) =>
      this.with_token(request, name, own),
    );
  }
  private with_token(request: CallRequest, name: string, token: AuthorValue): CallRequest {
    this.redacted(token);
    // Exactly one place is chosen: the address comes before the header, and the data is used when
    // neither setting is on. token_in has to look in these same places.
    if (this.get_property('add_to_url')) {
      request.url = add_query(request.url ?? '', { [name]: token });
    } else if (this.get_property('add_to_header')) {
      const [header, word] = this.header();
      const value = word === undefined ? token : `${word} ${token}`;
      request.headers = { ...request.headers, [header]: value };
    } else {
      request.data = { ...request.data, [name]: token };
    }
    return request;
  }
  private header(): [name: string, word?: string] {
    const header_key: string = this.get_property('header_key') || 'Authorization: Bearer';
    // 'Authorization: Bearer' gives a header name and a word, so token abc is sent as 'Bearer
    // abc'. 'X-Token' has no colon, so word is undefined and the token is sent bare.
    const [name = '', word] = header_key.split(':').map((part) => part.trim());
    return [name, word];
  }
  private token_in({ url = '', headers, data }: CallRequest): string | null | undefined {
    const name = this.get_property('token_param_name');
    const [header, word] = this.header();
    // Undoes what with_token did: for 'Bearer abc' the word's 6 letters and the space are cut off,
    // which leaves abc. The address is parsed only if header and data hold no token, and it must
    // be absolute then.
    const in_header = headers?.[header]?.slice(word === undefined ? 0 : word.length + 1);
    return in_header ?? data?.[name] ?? new URL(url).searchParams.get(name);
  }

  // When a login ends.

  renew(request: CallRequest, credentials?: AuthorValue): PromiseClass<boolean> {
    // Renewing needs the call host's kept tokens, and a token that the caller supplied is not
    // replaced.
    if (credentials || !or_throw().call_host) return new PromiseClass(false);
    return run_once(TIMEOUT, () => [this._get_user_id(), this._get_access_token()]).then(
      ([id, token]) => {
        if (!token) return false;
        // Another request was refused before, and has got a new one.
        if (token !== this.token_in(request)) return true;
        // The name is the one under which kept_tokens files this user's tokens, so the renewal is
        // tied to one user of one authenticator.
        return renew_once(`${this.id()} ${id}`, () => this.get_new_tokens(id));
      },
    );
  }
  private get_new_tokens(id: AuthorValue): PromiseClass<boolean> {
    // A renewal works only from kept tokens. The refresh token is held in a variable so that,
    // after a failure, it can be compared with what is kept by then; if that has changed, the
    // failure is passed over and the answer is true.
    const { refresh_token } = this.kept_tokens(id) ?? {};
    if (!refresh_token) throw this.has_ended();
    return this.ask_for_tokens({ grant_type: 'refresh_token', refresh_token })
      .then(
        (tokens) => this.keep_tokens(id, tokens),
        (error) => {
          // Another version of the app, which runs beside this one, may have used it.
          if (this.kept_tokens(id)?.refresh_token !== refresh_token) return undefined;
          return is_refusal(error) ? this.has_ended() : error;
        },
      )
      .then(() => true);
  }
  /** For the app's server, when somebody has signed in. Not all providers repeat the refresh token. */
  keep_tokens(id: AuthorValue, { access_token, refresh_token }: LoginTokens): void {
    // The known tokens must be read before they are overwritten. With a1 and r1 kept, an answer
    // that holds only a2 leaves a2 and r1; without this the next renewal would have no refresh
    // token.
    const known = this.kept_tokens(id);
    this.kept_tokens(id, {
      access_token,
      refresh_token: refresh_token ?? known?.refresh_token,
    });
  }

  // Keys and fields.

  add_generic_authenticator_keys(keys: Record<string, ServiceKey>): void {
    keys.server_redirect = {
      type: 'client_safe',
      editor: 'Checkbox',
      ...(is_edit_mode() && { caption: `Use a generic redirect URL (${get_redirect_url()})` }),
    };
  }
  use_server_side_redirect(): boolean {
    return !!this.get_key('server_redirect');
  }
  /** What the login's address takes of the action. */
  get_additional_fields(): AuthorValue[] {
    return Object.entries(this.address_params()).map(([name, param]) => ({
      name,
      ...describe(param),
      editor: 'ShortText',
      default: param.allow_blank ? undefined : param.value,
    }));
  }
  get_additional_fields_metadata(): Record<string, AuthorValue> {
    return Object.fromEntries(
      Object.entries(this.address_params()).map(([id, param]) => [
        id,
        { ...describe(param), ktype_id: 'text' },
      ]),
    );
  }
  private address_params(): Record<string, ApiParameter> {
    // A service without these parameters gives null here, which becomes an empty record, so
    // callers can go through it freely.
    return this.get_property('auth_url_params', true) ?? {};
  }

  // Signing in.

  /** Leaves the app for the provider's login. What that brings back goes to the app's server. */
  login(
    context: WorkflowRunContext,
    action: Action | null | undefined,
    _server_outcome: AuthorValue,
    callback: ActionCallback,
  ): void {
    // The address may depend on the user's data, so it is worked out inside run_once. If that
    // fails, the error goes to the callback and nobody leaves the app.
    run_once(TIMEOUT, () => this.login_address(context, action)).callback((error, address) => {
      if (error != null) callback(error);
      else if (on_native_app())
        this.login_natively(context, action as Action, address as string, callback);
      else this.login_by_page(context, action as Action, address as string);
    });
  }
  private login_address(context: WorkflowRunContext, action?: Action | null): string {
    // With an action, its own value is evaluated and an empty result falls back on the parameter's
    // fixed value; without one the fixed value is used directly.
    const value_of = (id: string, { value }: ApiParameter) =>
      action ? eval_property(action, id, context, undefined, value) || value : value;
    const template = this.get_property('authentication_url');
    return fill_address(template, this.address_params(), value_of, this.display());
  }
  private login_parameters() {
    const names = ['expires_in', 'access_type', 'prompt', 'scope'];
    // Empty settings are dropped, so they don't appear in the address at all.
    const set = names.map((name) => [name, this.get_property(name)]).filter(([, value]) => value);
    return { client_id: this.get_public_key(), response_type: 'code', ...Object.fromEntries(set) };
  }

  private login_natively(
    context: WorkflowRunContext,
    action: Action,
    address: string,
    callback: ActionCallback,
  ): void {
    // The current run is ended before the bridge is asked. The outcome comes back through
    // resume_local instead: an empty result resumes with aborted, while a failure is only logged
    // and the action is not resumed.
    callback('aborted');
    const { native_bridge, workflow } = or_throw();
    const options = { useServerSideRedirect: this.use_server_side_redirect() };
    native_bridge.oauthLogin(address, this.login_parameters(), options).then(
      (result) => {
        const told = result ? { ...result, oauth_provider: this.id() } : { aborted: true };
        workflow.resume_local(context, action, told);
      },
      (error) => log(ensure_kestro_error(error)),
    );
  }
  private login_by_page(context: WorkflowRunContext, action: Action, address: string): void {
    const { location } = or_throw();
    // The query and fragment are cut off: /page?a=1#b becomes /page. The query isn't lost, since
    // it travels in the state below.
    const used_redirect_url = location.my_location().replace(/[?#].*$/s, '');
    leave_page(context, action, (resume) => {
      // The page's own query comes first, so that a parameter of the same name can't replace the
      // three fields that the return relies on.
      const state = {
        ...location.get_query(),
        oauth_provider: this.id(),
        resume,
        used_redirect_url,
      };
      return add_query(address, {
        ...this.login_parameters(),
        redirect_uri: this.use_server_side_redirect() ? get_redirect_url() : used_redirect_url,
        state: JSON.stringify(state),
      });
    });
  }
  /** What a page was sent back with. */
  get_data_for_login({ code, used_redirect_url }: AuthorValue): LoginData {
    return {
      oauth_provider: this.id(),
      code: code ?? '',
      redirect_uri: this.use_server_side_redirect()
        ? get_redirect_url()
        : (used_redirect_url ?? ''),
    };
  }

  /** For the app's server: exchanges the code, which only the app that asked for it can use. */
  get_token_data({ code, redirect_uri, code_verifier }: LoginData): PromiseClass<AuthorValue> {
    return this.ask_for_tokens({
      grant_type: 'authorization_code',
      code,
      redirect_uri,
      ...(code_verifier && { code_verifier }),
    });
  }
  private ask_for_tokens(fields: Record<string, unknown>): PromiseClass<AuthorValue> {
    const [client_id, client_secret] = [this.get_public_key(), this.get_secret_key()];
    const url = this.get_property('generate_token_from_code_uri');
    const is_basic = this.get_property('add_basic_authentication');
    // The app's keys go either into the basic authentication or into the form, not into both.
    const keys = is_basic ? {} : { client_id, client_secret };
    const request = form_request(url, { ...fields, ...keys });
    if (is_basic) add_basic_authentication(request, null, this);
    return ask_provider(this, request, this.get_property('data_type'));
  }
}

/** The provider is there, and means it. */
const is_refusal = (error: unknown): boolean => {
  const { statusCode } = ensure_kestro_error(error).args as { statusCode?: number };
  // 400 and 401 count as a refusal. 429 and 503 don't, nor does an error without a status, such as
  // a lost connection, because these say nothing about the refresh token.
  return !!statusCode && statusCode >= 400 && statusCode < 500 && statusCode !== 429;
};

/**
 * Shared by the two field listings, so both show the same caption, and a parameter that may be
 * blank counts as optional in both.
 */
const describe = ({ key, optional, allow_blank }: ApiParameter) => ({
  caption: `${key} (Login Redirect)`,
  optional: optional || allow_blank,
});
