/*
 * Carries out the account steps of workflows on the server: signing up, logging in and out,
 * changing credentials, and mailing links. Methods take their properties from the phone, look up
 * users and tokens through host, and pass passwords to ask, which finds the user or hashes them.
 * Account data goes into the database, while password hashes, sessions and tokens go through host.
 * Checks throw a UserError, and host.become changes whose session it is. A visitor may have a user
 * of his own before he has an account, and signing up turns that user into the account.
 */
import { INVALID_LOGIN_CREDENTIALS } from '@/constants/auth';
import { DAY_MS, HOUR_MS } from '@/constants/time';
import { update_thing } from '@/core/core_actions/utilities/update_thing';
import { is_pw_valid } from '@/core/core_elements/shared/inputs/password_policy';
import { appquery } from '@/lang/appquery';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { base } from '@/runtime_versions/base';
import { UserError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { is_email } from '@/u/shared/k_string';
import { CODE_FIRST } from '../accounts/code_first.ts';
import type { Host } from './host.ts';
import { type ServerMethods, type Step, settled } from './methods.ts';

/**
 * Helpers take just these two, so that they can be called without a whole step. The ask function
 * takes the name of a question first, such as "user_with" or "hash_password", then its arguments.
 */
export type Asking = Pick<Step, 'host' | 'ask'>;

/** The same for an unknown address and for a wrong password. */
const wrong_credentials = () => new UserError(INVALID_LOGIN_CREDENTIALS, base.wrong_password_msg);

export function signed_in(host: Host): string {
  const id = host.user_id();
  if (id) return id;
  // With no user id, a known user has still to enter his code, so he is told that instead of being
  // asked to log in again.
  throw host.known_user()
    ? new UserError('CODE_MISSING', CODE_FIRST)
    : new UserError('NOT_LOGGED_IN', 'Please log in first.');
}

/** Whoever holds a phone on which somebody is signed in need not be that user. */
export function sure_of_user({ host, ask }: Asking, password: AuthorValue): string {
  const id = signed_in(host);
  const email = email_of(or_throw().current_user());
  // The password has to lead to the very user who is signed in. No match and a match with another
  // user both fail the comparison.
  if (ask('user_with', email, text(password)) !== id) throw wrong_credentials();
  return id;
}

/**
 * Gives back the trimmed address, which callers should store instead of what was typed. Anything
 * but a string counts as empty and is refused.
 */
function check_address(host: Host, email: unknown, own_id?: string): string {
  const address = typeof email === 'string' ? email.trim() : '';
  if (!is_email(address)) {
    throw new UserError('INVALID_EMAIL', `“${address}” is no e-mail address.`);
  }
  const owner = host.find_user(address);
  // With own_id a user may enter the address he already has: owner "a" passes for own_id "a",
  // while owner "b" throws. Without own_id, any owner is a conflict.
  if (owner && owner !== own_id) {
    throw new UserError('USED_EMAIL', 'There is an account with this e-mail address already.');
  }
  return address;
}

/**
 * An undefined repeated takes the value of password, so the comparison holds. Callers pass
 * undefined where no confirmation is required.
 */
function check_new_password(password: unknown, repeated: unknown = password): string {
  if (password !== repeated) {
    throw new UserError('PASSWORDS_DIFFER', 'The two passwords are not the same.');
  }
  if (!is_pw_valid(password)) {
    throw new UserError('INVALID_PASSWORD', 'This password is too simple. Please choose another.');
  }
  return password as string;
}

/** Makes an account, of a visitor's own user where he has one. */
function make_account(
  { host, ask }: Asking,
  given: Record<string, AuthorValue>,
  visitor?: string | null,
) {
  const email = check_address(host, given.email);
  const password = check_new_password(
    given.password,
    given.require_confirm ? given.password2 : undefined,
  );
  // The address and both passwords have been checked by now, so refused input throws before a user
  // is created or changed.
  const kept_password = ask('hash_password', password);
  const db = or_throw().db_instance();
  // Keeping the visitor's user keeps his id, so what he has made before stays his.
  const user = visitor ? db.get(visitor) : db.create('user', undefined, UUID());
  user.child('user_signed_up').set(true);
  user.child('authentication').set({ email: { email, email_confirmed: false } });
  settled(update_thing(user, given.changes, 'user'));
  host.set_password(user._id(), kept_password);
  return user;
}

/** The phone may name any thing as the user whose account is meant. */
const is_seen = (user: AuthorValue): boolean => user?._type?.() === 'user';

/**
 * Null and undefined become an empty string, and other values their string form, so 42 gives "42".
 */
export const text = (value: AuthorValue): string => String(value ?? '');

function confirmation_mail(host: Host, user_id: string, email: string): void {
  const token = host.make_mailed_token({ kind: 'confirm address', user_id, email }, 7 * DAY_MS);
  // The host may give no token, and then no mail goes out.
  if (!token) return;
  const link = host.link('confirm_email', token);
  host.send({
    to: email,
    subject: 'Please confirm your e-mail address',
    body: `Hello,\n\nplease open this link to confirm your e-mail address:\n\n${link}\n`,
  });
}

export const email_of = (user: AuthorValue): string => text(user.get_email());

/** A visitor gets a user of his own, who has no account yet. */
function make_visitors_user(host: Host): void {
  // Nobody gets a second user: not who has one already, nor who is known but has still to enter
  // his code.
  if (host.user_id() || host.known_user() || !host.is_latest()) return;
  const user = or_throw().db_instance().create('user', undefined, UUID());
  user.child('user_signed_up').set(false);
  host.become(user._id(), true);
}

/** What he makes from now on is his, also once he has signed up. Some apps ask him first. */
export function name_visitor(host: Host): void {
  // Where the app has cookie_opt_in set, the visitor stays without a user until the cookie_opt_in
  // method runs.
  if (!appquery.get_public_setting('cookie_opt_in')) make_visitors_user(host);
}

export const account_methods: ServerMethods = {
  sign_up({ properties, host, ask }) {
    const { is_logged_in, _id } = visitor(host);
    // Somebody logged in already passes null and gets a fresh user, so that his own account isn't
    // overwritten by the new one.
    const user = make_account({ host, ask }, properties, is_logged_in ? null : _id);
    host.become(user._id(), true);
    if (properties.send_confirm_email) confirmation_mail(host, user._id(), text(properties.email));
  },
  create_user_account({ properties, host, ask }) {
    const known = host.find_user(text(properties.email));
    // Without that property a known address goes on to make_account, which throws USED_EMAIL.
    // Either way the session stays with whoever runs the step.
    if (known && properties.return_user_if_already_exists)
      return or_throw().db_instance().get(known);
    return make_account({ host, ask }, properties);
  },
  log_in({ properties: { email, password, stay_logged_in }, host, ask }) {
    const user_id = ask('user_with', text(email), text(password));
    if (!user_id) throw wrong_credentials();
    host.become(user_id, !!stay_logged_in);
  },
  /** The phone opens the server's own page, and comes back with a code. */
  web_browser_login: () => or_throw().appname(),
  web_browser_login_resume({ host, from_outside: { code } }) {
    const user_id = host.use_token('browser login', text(code));
    if (!user_id) throw new UserError('NOT_LOGGED_IN', 'You have not logged in.');
    host.become(user_id, true);
  },
  log_out({ host }) {
    host.become(null, false);
  },
  log_out_other_sessions({ host }) {
    host.end_sessions(signed_in(host), true);
  },
  cookie_opt_in: ({ host }) => make_visitors_user(host),
  cookie_opt_out({ host }) {
    host.become(null, false);
  },

  update_credentials({ properties, host, ask }) {
    const { old_password, change_email, change_password, require_confirm, password2 } = properties;
    // Throws before anything is changed, whether the password or the address is to be new.
    const id = sure_of_user({ host, ask }, old_password);
    if (change_password) {
      const repeated = require_confirm ? password2 : undefined;
      const password = check_new_password(properties.password, repeated);
      host.set_password(id, ask('hash_password', password));
      host.end_sessions(id, true);
    }
    if (!change_email) return;
    const email = check_address(host, properties.email, id);
    // This ends the user's links, so it has to come before the confirmation mail makes a new one.
    set_address(host, id, email);
    if (properties.send_confirm_email) confirmation_mail(host, id, email);
  },
  change_email_for_another_user({ properties: { user, new_email }, host }) {
    if (!is_seen(user)) return;
    set_address(host, user._id(), check_address(host, new_email, user._id()));
  },
  check_user_password({ properties: { password }, host, ask }) {
    sure_of_user({ host, ask }, password);
  },
  set_temporary_password({ properties: { user }, host, ask }) {
    if (!is_seen(user)) return null;
    const password = ask('random_password');
    // The host keeps the hash alone. The plain password exists just in the return value, for the
    // workflow to pass on.
    host.set_password(user._id(), ask('hash_password', password));
    host.end_sessions(user._id(), false);
    return password;
  },

  /** Who has no account is told the same, and who was sent enough links. */
  send_password_reset_email({ properties: { to, subject, body, just_make_token }, host }) {
    const user_id = host.find_user(text(to));
    const token = user_id && host.make_mailed_token({ kind: 'new password', user_id }, DAY_MS);
    if (!token || just_make_token) return token || null;
    const link = host.link('reset_pw', token);
    host.send({ to: text(to), subject: text(subject), body: `${text(body)}${link}\n` });
    return null;
  },
  reset_password({ properties: { new_password, new_password_again }, host, ask }) {
    // A password that is too simple or repeated wrongly throws here, before the token is used.
    const password = ask('hash_password', check_new_password(new_password, new_password_again));
    const user_id = host.use_password_token();
    if (!user_id)
      throw new UserError('BAD_TOKEN', 'This link is too old. Please ask for a new one.');
    host.set_password(user_id, password);
    host.end_sessions(user_id, false);
  },
  send_magic_link_email({ properties, host }) {
    const { email, subject, body, link_text, valid_link_time_frame, just_make_link } = properties;
    const user_id = host.find_user(text(email));
    if (!user_id) return null;
    // Missing, zero or unreadable values give 1 hour, 48 gives 24, and -2 gives 0.
    const hours = Math.min(Math.max(Number(valid_link_time_frame) || 1, 0), 24);
    const stays = !!properties.stay_logged_in;
    const token = host.make_mailed_token({ kind: 'log in', user_id, stays }, hours * HOUR_MS);
    if (!token) return null;
    const link = host.link('log_in', token);
    if (just_make_link) return link;
    host.send({
      to: text(email),
      subject: text(subject),
      body: `${text(body)}${text(link_text)}: ${link}\n`,
    });
    return null;
  },
  send_confirmation_email({ properties: { just_make_token }, host }) {
    const id = signed_in(host);
    const email = email_of(or_throw().current_user());
    if (!just_make_token) {
      confirmation_mail(host, id, email);
      return null;
    }
    return host.make_mailed_token({ kind: 'confirm address', user_id: id, email }, 7 * DAY_MS);
  },
};

/**
 * The id alone doesn't tell whether somebody has an account, since a visitor's own user has one
 * too. So both are asked for.
 */
function visitor(host: Host) {
  const user = or_throw().current_user();
  return { is_logged_in: user.is_logged_in(), _id: host.user_id() };
}

function set_address(host: Host, user_id: string, email: string): void {
  host.end_links(user_id);
  const user = or_throw().db_instance().get(user_id);
  // A new address starts unconfirmed, even if the former one had been confirmed.
  user.child('authentication.email').set({ email, email_confirmed: false });
}
