/*
 * Runs server methods the way a phone does and checks accounts, password resets, rights over other
 * users, files and pictures. The tests share one world, with its store and its mails, so each
 * signs up under addresses of its own. Each call of `phone()` gives a separate client, which lets
 * one test play two people or one person on two devices.
 */
import { expect, test } from 'vitest';
import * as ktypes from '@/lang/ktypes';
import { server_phone } from '../../../test/server_phone.ts';
import { open_server_world } from '../../../test/server_world.ts';
import { is_oneself } from '../../app/data.ts';
import type { SeenDB } from './databases.ts';

const user_types = {
  user: {
    fields: { name_text: { display: 'name', value: 'text' } },
    // Users see nothing of each other, and of themselves no more than their account.
    privacy_role: { oneself: { condition: is_oneself, permissions: { view_attachments: true } } },
  },
};
const { hosts, mails, store } = open_server_world({ user_types });
const phone = () => server_phone(hosts);
const password = 'correct horse';

test('one address is one account, and only its password opens it', async () => {
  const [ann, other] = [phone(), phone()];
  await ann.run('sign_up', {
    email: 'Ann@example.com',
    password,
    changes: { 0: { key: 'name_text', value: 'Ann' } },
  });
  const id = ann.user() as string;
  expect(store.thing('live', id)?.data).toMatchObject({ name_text: 'Ann', user_signed_up: true });
  expect(JSON.stringify(store.thing('live', id))).not.toContain(password);
  // The same address in other capitals is the same account.
  const again = other.run('sign_up', { email: 'ann@EXAMPLE.com', password });
  await expect(again).rejects.toThrow('USED_EMAIL');

  // Resolves to the error's own fields and its text, so that two failures can be compared as a
  // whole.
  const failure = (email: string, given: string) =>
    other
      .run('log_in', { email, password: given })
      .catch((error) => ({ ...error, text: `${error}` }));
  const [wrong, unknown] = [
    failure('ann@example.com', 'guess'),
    failure('bob@example.com', password),
  ];
  // A wrong password and an unknown address must look alike, or the answer would tell who has an
  // account.
  expect(await wrong).toEqual(await unknown);
  expect(other.user()).toBeUndefined();
  await other.run('log_in', { email: 'ann@example.com', password });
  expect(other.user()).toBe(id);
  await ann.run('log_out_other_sessions');
  expect([ann.user(), other.user()]).toEqual([id, undefined]);
  await ann.run('log_out');
  expect(ann.user()).toBeUndefined();
});

test('a link that was mailed gives a new password once, and ends the sessions of the old', async () => {
  const [cara, thief] = [phone(), phone()];
  await cara.run('cookie_opt_in');
  // Opting in to cookies already gives the visitor an id. Signing up keeps it, so what he did
  // before stays his.
  const visitor = cara.user();
  await cara.run('sign_up', { email: 'cara@example.com', password });
  expect(cara.user()).toBe(visitor);
  await thief.run('log_in', { email: 'cara@example.com', password });

  const ask = (to: string) =>
    cara.run('send_password_reset_email', { to, subject: 'New', body: 'Here: ' });
  // The answers are equal here too, and the single mail below shows that the unknown address got
  // none.
  expect(await ask('nobody@example.com')).toEqual(await ask('cara@example.com'));
  expect(mails).toHaveLength(1);
  const [, token = ''] =
    /^Here: https:\/\/shop.example\/reset_pw\?reset=(\S+)$/m.exec(mails[0]?.body ?? '') ?? [];
  const reset = (new_password: string, shown = token) =>
    cara.run('reset_password', { new_password, new_password_again: new_password }, shown);
  // Gives the token back as the result instead of mailing it.
  const token_for = (to: string) =>
    thief.run('send_password_reset_email', { to, just_make_token: true });
  const another = await token_for('cara@example.com');
  // A refused password leaves the token unspent: the next line succeeds with the same one.
  await expect(reset('')).rejects.toThrow('INVALID_PASSWORD');
  await reset('battery staple');
  await expect(reset('again')).rejects.toThrow('BAD_TOKEN');
  // Made before the password was changed and never used, yet the change ends it as well.
  await expect(reset('again', another)).rejects.toThrow('BAD_TOKEN');
  // The reset signs out the phone that asked for it too, not just the other one.
  expect([cara.user(), thief.user()]).toEqual([undefined, undefined]);
  await expect(thief.run('log_in', { email: 'cara@example.com', password })).rejects.toThrow();
  await cara.run('log_in', { email: 'cara@example.com', password: 'battery staple' });

  const changes = { change_email: true, email: 'c@example.com' };
  const change = (old_password: string) =>
    cara.run('update_credentials', { old_password, ...changes });
  await expect(change(password)).rejects.toThrow();
  // Issued for the old address. It has to die when the address changes, or that mailbox could
  // still open the account.
  const to_old_address = await token_for('cara@example.com');
  await change('battery staple');
  await expect(reset(password, to_old_address)).rejects.toThrow('BAD_TOKEN');
  await thief.run('log_in', { email: 'C@example.com', password: 'battery staple' });
  // The account keeps its id through a new password and a new address.
  expect(thief.user()).toBe(visitor);
});

test('accounts that a user does not see are not his to change', async () => {
  const [owner, other] = [phone(), phone()];
  await owner.run('sign_up', { email: 'dana@example.com', password });
  await other.run('sign_up', { email: 'eve@example.com', password });
  // A function of the database, because the user must be looked up with the eyes of the phone that
  // makes the call.
  const named = (db: SeenDB) => ({
    user: db.get(owner.user() as string),
    new_email: 'mine@example.com',
  });
  // Ends without an error. The last line proves that nothing changed: the old address and password
  // still sign in.
  await other.run('change_email_for_another_user', named);
  expect(await other.run('set_temporary_password', named)).toBeNull();
  await phone().run('log_in', { email: 'dana@example.com', password });
});

test('a file is deleted by whoever may read it', async () => {
  const [owner, other] = [phone(), phone()];
  await owner.run('cookie_opt_in');
  const { routes } = hosts.files;
  const body = JSON.stringify({ name: 'a.txt', contents: 'aGk=', attach_to: owner.user() });
  // Calls the route directly, since an upload is a plain request and no method of an action.
  const made = await routes['POST /fileupload']?.(
    new Request('http://shop', { method: 'POST', body }),
    '',
  );
  const url_to_delete = await made?.json();
  const count = () => store.kept('file').under('').length;
  // No error tells the other visitor that the file stays; the count does.
  await other.run('delete_upload_file', { url_to_delete });
  expect(count()).toBe(1);
  await owner.run('delete_upload_file', { url_to_delete });
  expect(count()).toBe(0);
});

test('several pictures from the phone are a list for the next actions', async () => {
  const file_urls = ['//files.example/Emma.png', '//files.example/Walden.png'];
  // The same pictures come back as one or as a list, depending on the type that the action says it
  // returns.
  const given = (ktype: string) =>
    phone().run('camera_base_resume', {}, undefined, {
      action: { return_ktype: () => ktypes.get(ktype) },
      from_outside: { file_urls },
    });
  expect(await given('image')).toBe(file_urls[0]);
  expect((await given('list.image')).all()).toEqual(file_urls);
});

test('an action that the server does not know fails with its name', async () => {
  await expect(phone().run('water_plants')).rejects.toThrow('water_plants');
});
