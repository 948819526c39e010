/*
 * Turns two-factor login on and off, checks its codes and hands out one-time codes. Turning it on
 * takes two calls: the first checks the password and begins a factor, the second puts it in force
 * once a code has been accepted. Wherever a code is needed, it is spent through `take_code` before
 * anything is changed. The host keeps the state, and `ask` does the work on the codes themselves.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import { CurrentUser } from '@/lang/evaluation/state_keys';
import { or_throw } from '@/lib';
import { UserError } from '@/u/shared/errors';
import { type Asking, email_of, signed_in, sure_of_user, text } from './account_methods.ts';
import type { ServerMethods } from './methods.ts';

/** Each code holds once. */
function take_code({ host, ask }: Asking, token: AuthorValue, spares = false): void {
  // A text that is no code and a code that can't be used end in the same error, so the answer
  // doesn't tell which it was.
  const code = ask('check_code', text(token));
  if (!code || !host.use_code(code, spares)) {
    throw new UserError('WRONG_CODE', 'This code is wrong, or was used before.');
  }
}

function sure_of_factor({ host, ask }: Asking, password: AuthorValue, token: AuthorValue): void {
  // The password comes first, so a wrong one doesn't use up a code.
  sure_of_user({ host, ask }, password);
  if (!host.uses_second_factor()) throw not_on();
  take_code({ host, ask }, token);
}

const not_on = () => new UserError('NO_2FA', 'Your account has no two-factor login.');

export const second_factor_methods: ServerMethods = {
  generate_2fa_qr_code({ properties: { password }, host, ask }) {
    sure_of_user({ host, ask }, password);
    // Whoever knows the password alone doesn't put his own authenticator in place of the user's.
    if (host.uses_second_factor()) {
      throw new UserError('USES_2FA', 'Your account has two-factor login already.');
    }
    const { app, appname, current_user } = or_throw();
    const issuer = text(app().get_public_setting('twofa_name')) || appname();
    return host.begin_second_factor(issuer, email_of(current_user()));
  },
  /** From now on the user has a second factor. Whoever is signed in elsewhere has not shown it. */
  validate_2fa_token({ properties: { token }, host, ask }) {
    const id = signed_in(host);
    take_code({ host, ask }, token);
    host.turn_second_factor(true);
    host.end_sessions(id, true);
  },
  check_2fa_token({ properties: { token, valid_30_days }, context, host, ask }) {
    // Someone who still owes the code must get past this line, so being signed in is demanded only
    // if the host knows no user.
    if (!host.known_user()) signed_in(host);
    if (!host.uses_second_factor()) throw not_on();
    take_code({ host, ask }, token, !!valid_30_days);
    // The next steps are the user's own.
    context.frozen_state.clear(CurrentUser());
  },
  disable_2fa({ properties: { token, password }, host, ask }) {
    sure_of_factor({ host, ask }, password, token);
    host.turn_second_factor(false);
  },
  generate_one_time_codes({ properties: { token, password, number_of_codes }, host, ask }) {
    sure_of_factor({ host, ask }, password, token);
    // `codes` go to the user, `kept` is what the host stores to recognise them.
    const { codes, kept } = ask('one_time_codes', Number(number_of_codes));
    host.keep_codes(kept);
    return or_throw().db_instance().static_list('text', codes);
  },
};
