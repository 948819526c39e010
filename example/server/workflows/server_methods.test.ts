/*
 * Checks server methods through simulated phones that share one store, its sessions and its list
 * of sent mails. Each phone keeps its cookie between runs, so signing in or out in one run shows
 * in the next. The tests cover accounts, password resets, pictures brought back by the phone and
 * unknown methods.
 */
import { expect, test } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { open_server_world } from '../../../test/server_world.ts';
import { Visit } from '../visit.ts';
import { host_of } from '../workflow_host.ts';
import { within } from './app.ts';
import { SeenDB } from './databases.ts';
import { call_method } from './server_methods.ts';

const user_types = {
  user: { fields: { name_text: { display: 'name', value: 'text' } }, privacy_role: {} },
};
const { hosts, mails, store } = open_server_world({ user_types });
const { sessions } = hosts;

/** A phone, known by its cookie. */
function phone() {
  // Empty until a reply sets one, so a new phone starts without a session.
  let cookie = '';
  return {
    user: () => sessions.user(new Request('http://shop', { headers: { cookie } })),
    /** What the server does for an action whose properties have these values. */
    run(
      name: string,
      properties: Record<string, AuthorValue> = {},
      token?: string,
      more = {},
    ): AuthorValue {
      const visit = new Visit(new Request('http://shop', { headers: { cookie } }), sessions);
      // A random id makes every run a call of its own, not a repeat of an earlier one.
      const call = {
        server_call_id: String(Math.random()),
        visit,
        mobile_password_reset_token: token,
      };
      const { host } = host_of(call, hosts);
      const db = new SeenDB(host);
      const result = within({ host, db, time_zone: 'UTC' }, () =>
        host.together(() => {
          // The extra fields are spread last, so they can replace the empty from_outside. The cast
          // is needed because most tests give no action or context.
          const made = call_method(name, { properties, host, from_outside: {}, ...more } as never);
          db.whole.write();
          return made;
        }),
      );
      const given = visit.reply({}).headers.get('set-cookie');
      // Keeps only the name and value before the first ";", as a browser sends them back without
      // the attributes. When a method throws, this isn't reached and the old cookie stays.
      if (given) cookie = given.split(';')[0] ?? '';
      return result;
    },
  };
}

const password = 'correct horse';
const _wrong = 'login credentials';

test('one address is one account, and only its password opens it', () => {
  const [ann, other] = [phone(), phone()];
  ann.run('sign_up', {
    email: 'Ann@example.com',
    password,
    changes: { 0: { key: 'name_text', value: 'Ann' } },
  });
  const id = ann.user() as string;
  expect(store.thing('live', id)?.data).toMatchObject({ name_text: 'Ann', user_signed_up: true });
  // The password must not be found as plain text anywhere in the stored user.
  expect(JSON.stringify(store.thing('live', id))).not.toContain(password);
  expect(() => other.run('sign_up', { email: 'ann@EXAMPLE.com', password })).toThrow('USED_EMAIL');

  // Turns the error into a plain object with its message, so that two failures can be compared in
  // full.
  const failure = (email: string, given: string) => {
    try {
      return other.run('log_in', { email, password: given });
    } catch (error) {
      return { ...(error as object), message: String(error) };
    }
  };
  // A wrong password and an unknown address must fail alike, or the answer would tell which
  // addresses have accounts.
  expect(failure('ann@example.com', 'guess')).toEqual(failure('bob@example.com', password));
  expect(other.user()).toBeUndefined();
  other.run('log_in', { email: 'ann@example.com', password });
  expect(other.user()).toBe(id);
  ann.run('log_out_other_sessions');
  // The phone that asks stays signed in; only the other one loses its session.
  expect([ann.user(), other.user()]).toEqual([id, undefined]);
  ann.run('log_out');
  expect(ann.user()).toBeUndefined();
});

test('a link that was mailed gives a new password once, and ends the sessions of the old', () => {
  const [cara, thief] = [phone(), phone()];
  cara.run('cookie_opt_in');
  const visitor = cara.user();
  cara.run('sign_up', { email: 'cara@example.com', password });
  // Signing up keeps the user that the visitor already had, so what belongs to that id stays with
  // it.
  expect(cara.user()).toBe(visitor);
  thief.run('log_in', { email: 'cara@example.com', password });

  const ask = (to: string) =>
    cara.run('send_password_reset_email', { to, subject: 'New', body: 'Here: ' });
  // The answers are equal whether or not the address has an account. Only the mail that was sent,
  // one for two requests, shows the difference.
  expect(ask('nobody@example.com')).toEqual(ask('cara@example.com'));
  expect(mails).toHaveLength(1);
  const [, token = ''] =
    /^Here: https:\/\/shop.example\/reset_pw\?reset=(\S+)$/m.exec(mails[0]?.body ?? '') ?? [];
  const reset = (new_password: string) =>
    cara.run('reset_password', { new_password, new_password_again: new_password }, token);
  // An empty password is turned down without using up the token, since the next reset with it
  // succeeds.
  expect(() => reset('')).toThrow('INVALID_PASSWORD');
  reset('battery staple');
  expect(() => reset('again')).toThrow('BAD_TOKEN');
  // The reset also signs out the phone that made it, so it has to log in with the new password.
  expect([cara.user(), thief.user()]).toEqual([undefined, undefined]);
  expect(() => thief.run('log_in', { email: 'cara@example.com', password })).toThrow();
  cara.run('log_in', { email: 'cara@example.com', password: 'battery staple' });

  expect(() =>
    cara.run('update_credentials', { old_password: password, change_email: true }),
  ).toThrow();
  const changes = { change_email: true, email: 'c@example.com' };
  cara.run('update_credentials', { old_password: 'battery staple', ...changes });
  thief.run('log_in', { email: 'C@example.com', password: 'battery staple' });
  // The account has a new address but the same id as the visitor at the beginning.
  expect(thief.user()).toBe(visitor);
});

test('several pictures from the phone are a list for the next actions', () => {
  const file_urls = ['//files.example/Emma.png', '//files.example/Walden.png'];
  // A stand-alone action that only tells its return type, the one thing that differs between the
  // two cases.
  const given = (ktype: string) =>
    phone().run('camera_base_resume', {}, undefined, {
      action: { return_ktype: () => ktypes.get(ktype) },
      from_outside: { file_urls },
    });
  // With a single image as the type, the first of the two files is the result.
  expect(given('image')).toBe(file_urls[0]);
  expect(given('list.image').all()).toEqual(file_urls);
});

test('an action that the server does not know fails with its name', () => {
  // toThrow with a string looks for it within the message, so the name is enough.
  expect(() => phone().run('set_recurring_event')).toThrow('set_recurring_event');
});
