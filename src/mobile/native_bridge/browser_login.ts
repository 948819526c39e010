import { or_throw } from '@/lib';
import { getEnvironment } from '@/mobile/environment';
import {
  AuthRequest,
  maybeCompleteAuthSession,
  openAuthSessionAsync,
} from '@/platform/system_browser';
import { get_redirect_url } from '@/services/oauth_redirect';
import { UnexpectedError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { json_stringify } from '@/u/shared/k_object';
import { fixedEncodeURIComponent } from '@/u/shared/k_string';
import { getScheme, makeProtocol, OSTREL_SCHEME } from './schemes';

// In a browser this very page may be the one that a login comes back to.
maybeCompleteAuthSession({ skipRedirectCheck: true });

/** Logs in on the app's own server page. Gives the authorization code, or null when the user left. */
export async function browserLogin(
  clientId: string,
  url_parameters?: Record<string, string> | null,
): Promise<string | null> {
  const request = new AuthRequest({
    clientId,
    redirectUri: return_address(),
    responseType: 'code',
    extraParams: {
      query_params_from_action: json_stringify(url_parameters ?? {}),
      force_logout: 'true',
    },
  });
  const base = or_throw().location.get_server_base({ canonicalizeLiveVersion: true });
  const address = `${base}api/1.1/mobile/browser-login`;
  return prompt(request, address, 'Error from browser authentication');
}

interface OAuthParameters {
  client_id: string;
  response_type: string;
  [field: string]: string;
}

interface OAuthResult {
  code: string;
  redirect_uri: string;
  code_verifier: string | undefined;
}

/** Logs in with an outside provider. Gives null when the user left. */
export async function oauthLogin(
  address: string,
  { client_id, response_type, ...others }: OAuthParameters,
  { useServerSideRedirect = false } = {},
): Promise<OAuthResult | null> {
  const [authorization_page = '', ...query] = address.split('?');
  const request = new AuthRequest({
    clientId: client_id,
    responseType: response_type,
    // The provider's address may have a query of its own, which has to be kept.
    extraParams: { ...Object.fromEntries(new URLSearchParams(query.join('?'))), ...others },
    ...(useServerSideRedirect
      ? { redirectUri: get_redirect_url(), state: server_side_state() }
      : { redirectUri: return_address() }),
  });
  const code = await prompt(request, authorization_page, 'Error from oauth');
  return code === null
    ? null
    : { code, redirect_uri: request.redirectUri, code_verifier: request.codeVerifier };
}

async function prompt(
  request: AuthRequest,
  authorizationEndpoint: string,
  failure: string,
): Promise<string | null> {
  const address = await request.makeAuthUrlAsync({ authorizationEndpoint });
  // The request may name the platform's redirect page, but only a link of this app leads back here.
  const session = await openAuthSessionAsync(address, return_address());
  if (session.type !== 'success') return null;
  const result = request.parseReturnUrl(session.url);
  if (result.type === 'error') throw result.error ?? new UnexpectedError(failure);
  return result.type === 'success' ? (result.params.code ?? null) : null;
}

/** Where the browser is sent after a login: a link that opens this app. */
function return_address(): string {
  const is_published = getEnvironment().executionEnvironment === 'prod';
  return `${makeProtocol(is_published ? getScheme(or_throw().app()) : OSTREL_SCHEME)}auth`;
}

/** Tells the platform's own redirect page which app to send the browser back to. */
function server_side_state(): string {
  const state = {
    used_redirect_url: return_address(),
    redirect_unique_id: UUID(),
    is_native: true,
  };
  return fixedEncodeURIComponent(json_stringify(state));
}
