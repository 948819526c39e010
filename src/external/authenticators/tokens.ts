import type { CallReply, CallRequest, Service } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { kv_hash } from '@/services/oauth_redirect';
import { format_query } from '@/shared/url_parts';
import { PromiseClass } from '@/u/shared/async/k_async';
import type { Authenticator } from './Authenticator';

/* For the app's server, which exchanges the app's credentials for tokens. */

interface TokenReply {
  access_token: string;
  /** Seconds. */
  expires_in?: number;
}

/** Each with the moment at which it ends, by the keys that it was got with. */
const tokens = new Map<string, { token: PromiseClass<string>; expiry: number }>();

const for_caller = <T>(promise: PromiseClass<T>): PromiseClass<T> =>
  or_throw().in_own_run?.(promise) ?? promise;

/** The token that was got with these keys, as long as it lasts; many who need one get the same. */
export function token_for(
  keys: Record<string, unknown>,
  fetch: () => PromiseClass<TokenReply>,
): PromiseClass<string> {
  const hash = kv_hash(keys);
  const known = tokens.get(hash);
  if (known && known.expiry > Date.now()) return for_caller(known.token);
  const entry = { token: undefined as unknown as PromiseClass<string>, expiry: Infinity };
  const forget = () => {
    if (tokens.get(hash) === entry) tokens.delete(hash);
  };
  entry.token = new PromiseClass<TokenReply>(fetch).then(
    ({ access_token, expires_in = 0 }) => {
      entry.expiry = Date.now() + expires_in * 1000;
      return access_token;
    },
    (error) => {
      forget();
      return error;
    },
  );
  if (entry.token.inspect().state !== 'rejected') tokens.set(hash, entry);
  return for_caller(entry.token);
}

/** A service may end a token before its time: the next request gets another one. */
export function end_token({ headers }: CallRequest): PromiseClass<boolean> {
  const refused = headers?.Authorization?.replace('Bearer ', '');
  for (const [hash, { token }] of tokens) {
    const known = token.inspect();
    if (known.state === 'fulfilled' && known.value === refused) tokens.delete(hash);
  }
  return new PromiseClass(true);
}

const renewals = new Map<string, PromiseClass<boolean>>();

/** A refresh token may serve once: all whose requests were refused wait for the one who has it. */
export function renew_once(
  account: string,
  renew: () => PromiseClass<boolean>,
): PromiseClass<boolean> {
  const known = renewals.get(account);
  if (known) return for_caller(known);
  const renewal = new PromiseClass<boolean>(undefined, `new tokens for ${account}`);
  renewals.set(account, renewal);
  new PromiseClass(renew).callback((error, value) => {
    renewals.delete(account);
    renewal.make_cb()(error, value);
  });
  return for_caller(renewal);
}

/** A form as providers of tokens want it. */
export const form_request = (
  url: string,
  fields: Record<string, unknown>,
  headers: Record<string, string> = {},
): CallRequest & { url: string } => ({
  method: 'post',
  url,
  body: format_query(fields),
  headers: {
    accept: 'application/json',
    'content-type': 'application/x-www-form-urlencoded',
    ...headers,
  },
});

/** Sends a request of the authenticator's own. What is refused is told without its secrets. */
export function ask_provider(
  authenticator: Authenticator,
  request: CallRequest & { url: string },
  data_type?: string | null,
): PromiseClass<AuthorValue> {
  const service: Service = authenticator.service();
  const asking = {
    human: authenticator.display(),
    get_values_to_sanitize: () => authenticator.get_values_to_sanitize(),
  };
  return or_throw()
    .http_request(request)
    .then((reply: CallReply) =>
      service.error_wrapper(() =>
        service.response_to_data(request, reply, data_type, asking as AuthorValue),
      ),
    );
}
