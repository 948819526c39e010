import type { OauthBase } from '@/external/authenticators/OauthBase';
import type { AuthorValue } from '@/lang/contracts/values';
import { extend, or_throw } from '@/lib';
import { get_oauth_authenticator } from '@/services';
import { ExpectedError, UserError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import type { ServerMethods } from './methods.ts';
import { is_own } from './own_page.ts';

/** By these a user's calls are signed later, and he is written to. Nothing else of what a provider tells is kept. */
const KEPT = ['id', 'email', 'access_token', 'oauth_token', 'oauth_token_secret'];

function authenticator_of({ oauth_provider }: Record<string, AuthorValue>): OauthBase {
  const authenticator = get_oauth_authenticator(oauth_provider);
  if (authenticator?.get_oauth_user_data) return authenticator;
  throw new ExpectedError(`The app has no login by ${oauth_provider}`);
}

/** Signing in at outside services. */
export const oauth_methods: ServerMethods = {
  /**
   * The older way begins with a token that the server asks for. Where the provider leads back to is told
   * then, and by the run's id the page finds the workflow that goes on there.
   */
  oauth_login({ properties, context, host, wait }) {
    const authenticator = authenticator_of(properties) as AuthorValue;
    if (authenticator.oauth_version() === '2') return null;
    const address = new URL(or_throw().location.my_location());
    // The provider brings the login of whoever follows a link there.
    if (!is_own(address, host))
      throw new ExpectedError(`${address.host} does not belong to the app`);
    address.searchParams.set('resume', context.run_id);
    return wait('a request token', () => authenticator.get_request_token(address.href));
  },

  /** A user is known by his id at the provider: an address that this tells proves nothing. */
  oauth_login_resume({ properties, from_outside, host, wait }) {
    if (from_outside.aborted) throw new UserError('NOT_LOGGED_IN', 'You have not logged in.');
    const authenticator = authenticator_of(properties);
    const provider = authenticator.id();
    const login = { ...from_outside, oauth_provider: provider };
    const told = wait('the login', () => authenticator.get_oauth_user_data(login));
    if (!told.id) throw new ExpectedError('The provider does not tell who has signed in');

    const known = host.find_login(provider, told.id);
    const own = host.user_id();
    // He may be signed in, and come back with one more way to do so.
    const user_id = known ?? own ?? UUID();
    if (told.access_token) (authenticator as AuthorValue).keep_tokens?.(told.id, told);
    const kept = KEPT.flatMap((name) => (told[name] === undefined ? [] : [[name, told[name]]]));
    extend({ ignore_privacy_rules: true }, () => {
      const db = or_throw().db_instance();
      const user = known || own ? db.get(user_id) : db.create('user', undefined, user_id);
      const others = user.child('authentication').raw();
      user.child('user_signed_up').set(true);
      user.child('authentication').set({ ...others, [provider]: Object.fromEntries(kept) });
    });
    // Who has shown his second factor here is not asked again.
    if (user_id !== own || !host.uses_second_factor()) host.become(user_id, true);
  },
};
