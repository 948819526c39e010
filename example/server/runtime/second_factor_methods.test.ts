/*
 * Tests two-factor login against a server in this process, from turning it on to one-time codes
 * and turning it off. `open` builds a small app, and `open_with_factor` goes on until a user has
 * confirmed her authenticator, which is where each test begins. The clock is fake and gets pushed
 * forward, because codes depend on the time and hold once. With a `check_2fa_page` in the
 * settings, the password alone leaves a session that owes a code; without one it signs the user
 * in.
 */
import { Secret, TOTP } from 'otpauth';
import { afterEach, expect, test, vi } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { server_phone } from '../../../test/server_phone.ts';
import { call, open_server_world } from '../../../test/server_world.ts';
import { tapped } from '../../../test/workflows.ts';
import { is_creator } from '../../app/data.ts';
import { type Message, type Stored, value } from '../../app/stored_forms.ts';
import { CODE_FIRST } from '../accounts/code_first.ts';
import { reference } from '../references.ts';

const password = 'correct horse';
const account = { email: 'ann@example.com', password };
const everyone = { view_all: true, search_for: true };
const fields = { text_text: { display: 'text', value: 'text' } };
/**
 * An expression that starts at the current user and follows the given names, so `me('email')`
 * reads the address.
 */
const me = (...names: string[]) => value('CurrentUser', {}, ...names);
/**
 * The shape that both `initial_values` and `changes` take: numbered entries with a key and a
 * value.
 */
const note = (text: unknown) => ({ 0: { key: 'text_text', value: text } });
const first = (type_to_find: string, ...more: Message[]) =>
  value('Search', { type_to_find }, 'first_element', ...more);
/**
 * Holds when the first poster was created by whoever runs the workflow, so 'repaint' shows whom
 * the server takes him for.
 */
const is_mine = first('custom.poster', 'Created By', { name: 'equals', args: me() });

/**
 * Privacy makes identity visible: a diary opens to its creator alone, so the text that 'copy'
 * finds tells whether the server treats the caller as that creator. The user type grants its
 * fields to nobody, which 'greet' relies on.
 */
const open = (settings = {}) =>
  open_server_world({
    settings,
    user_types: {
      user: {
        fields: { name_text: { display: 'name', value: 'text' } },
        privacy_role: { everyone: { permissions: {} } },
      },
      diary: { fields, privacy_role: { owner: { condition: is_creator, permissions: everyone } } },
      poster: { fields },
    },
    workflows: Object.fromEntries(
      Object.entries({
        copy: [
          'NewThing',
          {
            thing_type: 'custom.poster',
            initial_values: note(first('custom.diary', 'text_text')),
          },
        ],
        repaint: [
          'ChangeThing',
          { condition: is_mine, to_change: first('custom.poster'), changes: note('new') },
        ],
        greet: [
          'SendEmail',
          { condition: me('uses_2fa'), to: me('email'), subject: me('name_text'), body: '' },
        ],
        enter: ['LogIn', account],
        rename: ['MakeChangeCurrentUser', { changes: { 0: { key: 'name_text', value: 'Eve' } } }],
      } as Record<string, [string, Stored]>).map(([id, action]) => [id, { id, ...tapped(action) }]),
    ),
  });

/**
 * As long as a TOTP code lasts by default, so after this time the authenticator shows the next
 * one.
 */
const HALF_A_MINUTE = 30_000;
const pass = (milliseconds: number) => void vi.setSystemTime(Date.now() + milliseconds);

// `open_with_factor` fakes the clock and doesn't put it back itself.
afterEach(() => void vi.useRealTimers());

/** Ann has a second factor. Gives her phone, and what her authenticator shows. */
async function open_with_factor(settings?: object) {
  // Fakes nothing but Date. Timers stay real, or work of the server that waits for one would never
  // go on.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() });
  const server = open(settings);
  const phone = () => server_phone(server.hosts);
  const ann = phone();
  await ann.run('sign_up', { ...account, changes: { 0: { key: 'name_text', value: 'Ann' } } });
  const id = ann.user() as string;
  // Signed in before the factor is turned on, to show below that turning it on ends this session
  // but not the one that did it.
  const other = phone();
  await other.run('log_in', account);
  expect(await ann.run('generate_2fa_qr_code', { password })).toMatch(
    /^data:image\/svg\+xml;base64,/,
  );
  const kept = server.store.kept<{ secret: string }>('second factor');
  const secret = () => Secret.fromBase32(kept.get(id)?.secret ?? '');
  // Reckoned from the fake time, so calls without a `pass` between them give the same code.
  const code = () => new TOTP({ secret: secret() }).generate();
  await ann.run('validate_2fa_token', { token: code() });
  expect([ann.user(), other.user()]).toEqual([id, undefined]);
  // The code that confirmed the authenticator is spent. Half a minute later `code()` gives one
  // that the test can still use.
  pass(HALF_A_MINUTE);
  return { ...server, phone, ann, id, code, secret };
}

test('with the password alone a user is a visitor who is asked for his code', async () => {
  const server = await open_with_factor({ check_2fa_page: 'code' });
  const { store, start, mails, phone, id, code } = server;
  const by = { 'Created By': reference(id), text_text: 'mine' };
  // Both things belong to the user. Their text can be read or changed in the workflows below once
  // the server accepts the caller as her.
  store.write([
    { id: 'diary', type: 'custom.diary', changes: by },
    { id: '0', type: 'custom.poster', changes: by },
  ]);
  const text_of = () => store.thing('live', '0')?.data?.text_text;
  const holder = phone();
  await holder.run('log_in', account);
  // The phone already names the user, yet the steps that follow treat him as a visitor.
  expect(holder.user()).toBe(id);
  let runs = 0;
  const run = async (workflow: string) => {
    // The fake clock stands still between runs, so the seed is what makes one run's generator
    // differ from the last.
    const uid_generator = { timestamp: Date.now(), seed: ++runs };
    const { outcomes } = await start([call(workflow, { uid_generator })], {
      cookie: holder.cookie(),
    });
    return outcomes[0];
  };
  // Compares the ids before and after the run, because poster '0' and earlier copies are in the
  // store as well.
  const copied = async () => {
    const before = new Set(store.things('live', 'custom.poster').map((poster) => poster.id));
    await run('copy');
    return store.things('live', 'custom.poster').find((poster) => !before.has(poster.id))?.data;
  };

  // The copy is made, but without the diary's text and with no user as its creator.
  expect(await copied()).toMatchObject({ text_text: '', 'Created By': reference('no_user') });
  await run('repaint');
  expect(text_of()).toBe('mine');
  await run('greet');
  // The condition and the address can be read while the code is owed. The name is hidden by the
  // privacy of the user type, so the subject is empty.
  expect(mails).toMatchObject([{ to: account.email, subject: '' }]);
  expect(await run('rename')).toMatchObject({ error: { args: { display: CODE_FIRST } } });
  const new_address = { old_password: password, change_email: true, email: 'eve@example.com' };
  // The right password is not enough here: whoever has it alone can neither move the account to
  // his address nor set up an authenticator.
  await expect(holder.run('update_credentials', new_address)).rejects.toThrow('CODE_MISSING');
  await expect(holder.run('generate_2fa_qr_code', { password })).rejects.toThrow('CODE_MISSING');
  await expect(holder.run('check_2fa_token', { token: '12' })).rejects.toThrow('WRONG_CODE');

  const [made] = store.things('live', 'custom.poster').filter((poster) => poster.id !== '0');
  // Kept in a variable, because the end of the test shows the same code again.
  const token = code();
  await holder.run('check_2fa_token', { token });
  // What he has made meanwhile was nobody's, and is his now.
  expect(store.thing('live', made?.id ?? '')?.data).toMatchObject({ 'Created By': reference(id) });
  expect(await copied()).toMatchObject(by);
  await run('repaint');
  expect(text_of()).toBe('new');
  const next = phone();
  await next.run('log_in', account);
  // No time has passed, so the code would still match the clock. It is refused because it was
  // used.
  await expect(next.run('check_2fa_token', { token })).rejects.toThrow('WRONG_CODE');
});

test('a sign-in that comes again, word by word, is spared no code that was shown since', async () => {
  const { start, hosts, id } = await open_with_factor({ check_2fa_page: 'code' });
  // Made once and started twice, so that the second request repeats the first exactly.
  const entering = call('enter');
  const signed = async () => {
    const { cookie = '' } = await start([entering]);
    const request = new Request('http://shop', { headers: { cookie } });
    return { key: hosts.sessions.key_of(request) ?? '', may: hosts.sessions.signed(request) };
  };
  const first = await signed();
  // Notes a code for the session of the first sign-in. The repetition must not profit from it and
  // still owes one.
  hosts.sessions.note_code(first.key);
  expect([first.may, (await signed()).may]).toEqual([{ owes_code: id }, { owes_code: id }]);
});

test('a phone is spared the code for a month, and no other one', async () => {
  const { hosts, phone, ann, id, code } = await open_with_factor({ check_2fa_page: 'code' });
  // Asks for a new request each time, since the cookie changes as the phone signs out and in.
  const may = ({ request }: typeof ann) => hosts.sessions.signed(request());
  await ann.run('check_2fa_token', { token: code(), valid_30_days: true });
  const other = phone();
  // Both phones go through the same steps, so the difference below comes from `valid_30_days`
  // alone.
  for (const one of [ann, other]) {
    await one.run('log_out');
    await one.run('log_in', account);
  }
  expect([may(ann), may(other)]).toEqual([{ user_id: id }, { owes_code: id }]);
  // One day more than the 30 that were granted.
  pass(31 * 24 * 60 * 60_000);
  await ann.run('log_in', account);
  expect(may(ann)).toEqual({ owes_code: id });
});

test('who has lost his authenticator comes in by a one-time code, each of which holds once', async () => {
  const { store, hosts, phone, ann, id, code } = await open_with_factor();
  const wanted = { password, number_of_codes: 2 };
  // The password without a code gives no one-time codes.
  await expect(ann.run('generate_one_time_codes', { ...wanted, token: '' })).rejects.toThrow();
  const codes = (await ann.run('generate_one_time_codes', { ...wanted, token: code() })).all();
  expect(codes).toHaveLength(2);
  // What the user's own record says about the factor; the secret and the codes are kept under
  // 'second factor' instead.
  const told = () => (store.thing('live', id) as AuthorValue).data.authentication['2fa'];
  expect(told()).toEqual({ uses_2fa: 'true', has_codes: 'true' });
  // The codes are not stored in the form in which the user gets them.
  expect(JSON.stringify(store.kept('second factor').under(''))).not.toContain(codes[0]);

  const other = phone();
  await other.run('log_in', account);
  // No page of this app asks for a code.
  expect(hosts.sessions.signed(other.request())).toEqual({ user_id: id });
  // A one-time code is also taken in capitals, and that use spends it for the lower-case form too.
  await other.run('check_2fa_token', { token: codes[0].toUpperCase() });
  await expect(other.run('check_2fa_token', { token: codes[0] })).rejects.toThrow('WRONG_CODE');
  await other.run('disable_2fa', { password, token: codes[1] });
  expect(told()).toEqual({});
  // That the factor is off is found before the code is looked at, hence NO_2FA and not WRONG_CODE.
  await expect(other.run('check_2fa_token', { token: code() })).rejects.toThrow('NO_2FA');
});
