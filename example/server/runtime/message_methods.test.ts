/*
 * Runs the steps that send appointments, push messages and mails against one server world, which
 * the tests share. Its `mails` and `pushes` gather what would have left the server, so a test
 * looks at the last entry or empties the list before it counts. `phone()` gives a new phone that
 * runs single steps, while `start` runs whole workflows as calls.
 */
import { expect, test, vi } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { server_phone } from '../../../test/server_phone.ts';
import { call, open_server_world } from '../../../test/server_world.ts';
import { type Step, tapped, workflow } from '../../../test/workflows.ts';
import { text, value } from '../../app/stored_forms.ts';
import { keep_log } from '../log.ts';

const guests = value('Search', { type_to_find: 'custom.guest' }, 'mail_text');
/**
 * A list, an empty text and a single address: the one in the middle has to fail to send without
 * keeping the third from its turn.
 */
const invited = [guests, text(''), 'carl@example.com'];
const { hosts, store, mails, pushes, start } = open_server_world({
  user_types: { guest: { fields: { mail_text: { display: 'mail', value: 'text' } } } },
  workflows: {
    tap: workflow('ButtonClicked', {}, []),
    invite: tapped(...invited.map((to): Step => ['SendEmail', { to }])),
  },
});
const phone = () => server_phone(hosts);

/**
 * Stands in for the action, of which `end_of` asks just the type of the length: 'number' makes it
 * minutes, 'dateinterval' milliseconds.
 */
const length_of = (ktype: string) => ({
  action: { property: () => ({ get_eval_value: () => ({ id: () => ktype }) }) },
});
/**
 * Two hours ahead of UTC, so the file has to say 07:00 with a Z.
 */
const nine = new Date('2027-03-28T09:00:00+02:00');

test('an appointment is a file that calendars open, and is changed by another of the same name', async () => {
  const { run } = phone();
  const send = async (given: object, ktype = 'number'): Promise<string[]> => {
    // What is given comes last and wins, so `start: undefined` takes the start away again.
    const properties = { to: 'ann@example.com', start: nine, summary: 'Tea, cake; talk', ...given };
    await run('send_ical_by_email', properties, undefined, length_of(ktype));
    const { content = '', type } = mails.at(-1)?.files?.[0] ?? {};
    expect(type).toContain('text/calendar');
    // Long lines go on in the next one, behind a blank.
    return content.replaceAll('\r\n ', '').split('\r\n');
  };
  const uid = { UID: 'tea', specify_length: true, event_length: 90 };
  // 90 minutes after 07:00 is 08:30. Commas, semicolons and line breaks have a meaning in such a
  // file, so within texts they have to be escaped.
  expect(await send({ ...uid, location: 'Köln\nDom' })).toEqual(
    expect.arrayContaining([
      ...['METHOD:PUBLISH', 'UID:tea', 'DTSTART:20270328T070000Z', 'DTEND:20270328T083000Z'],
      ...['SUMMARY:Tea\\, cake\\; talk', 'LOCATION:Köln\\nDom', 'STATUS:CONFIRMED'],
    ]),
  );
  const called_off = { METHOD: 'cancel', ORGANIZER: 'Bob <bob@example.com>', SEQUENCE: 3 };
  // As a length of time, 60,000 is milliseconds: one minute, which ends at 07:01. No STATUS is
  // given, so CANCELLED has to follow from the method, which is also written in small letters
  // here.
  const cancelled = await send({ ...uid, event_length: 60_000, ...called_off }, 'dateinterval');
  expect(cancelled).toEqual(
    expect.arrayContaining([
      ...['METHOD:CANCEL', 'UID:tea', 'SEQUENCE:3', 'STATUS:CANCELLED', 'DTEND:20270328T070100Z'],
    ]),
  );
  expect(cancelled.find((line) => line.startsWith('ORGANIZER'))).toMatch(/Bob.*:bob@example.com/i);
  expect(cancelled.find((line) => line.startsWith('ATTENDEE'))).toMatch(/:ann@example.com/i);
  // The comma within the quotes belongs to a name and must not part two addresses; the one at the
  // end must not add a third guest.
  const to = '"Doe, Ann" <ann@example.com>, bob@example.com, ';
  const invited = await send({ to, UID: 'a\r\nb', ORGANIZER: 'carl@example.com' });
  expect(invited.filter((line) => line.startsWith('ATTENDEE'))).toEqual([
    expect.stringMatching(/CN="Doe, Ann":MAILTO:ann@example.com$/),
    expect.stringMatching(/:MAILTO:bob@example.com$/),
  ]);
  // Left as it is, the line break would end the UID and let `b` begin a line of its own.
  expect(invited).toContain('UID:a b');
  // Nothing is expected of the result, just that it comes in time: a pattern that tries each run
  // of blanks anew would need some 10^11 steps for half a million of them.
  await send({ to: `${' '.repeat(500_000)}b`, ORGANIZER: `${' '.repeat(500_000)}b` });
  await expect(send({ start: undefined })).rejects.toThrow('needs a start');
  // Without `specify_length` the given end counts, and 1970 is before the start.
  await expect(send({ end: new Date(0) })).rejects.toThrow('before it begins');
});

test('a push message reaches the phones that a user holds, whose tokens nobody sees', async () => {
  const [ann, bob] = [phone(), phone()];
  const account = { email: 'ann@example.com', password: 'correct horse' };
  await ann.run('sign_up', account);
  const id = ann.user() as string;
  const register = (one: typeof ann, token: string) =>
    one.run('request_push_notification_permissions_resume', {}, undefined, {
      from_outside: { token, device_type: 'ios' },
    });
  await register(ann, 'A');
  await register(bob, 'B');
  let seen: unknown[] = [];
  const reached = async () => {
    // Emptied in place, as the world goes on adding to this same array.
    pushes.length = 0;
    await bob.run('send_push_notification', (db) => {
      const is_hers = { key: 'current_user', constraint_type: 'equals', value: db.get(id) };
      const devices = db.find('custom.static.device', [is_hers], []);
      seen = devices
        .all()
        .map((one: AuthorValue) => [
          one.child('device_type').get(),
          one.child('push_notification_token').get(),
        ]);
      return { title: 'Tea', body: 'is ready', devices };
    });
    return pushes.map(({ device }) => device.token).toSorted();
  };
  expect(await reached()).toEqual(['A']);
  // The workflow may read the type of a device but gets null for its token, though the message
  // below does reach that token.
  expect(seen).toEqual([['ios', null]]);
  expect(pushes[0]).toEqual({
    device: { token: 'A', type: 'ios' },
    title: 'Tea',
    body: 'is ready',
  });

  // She takes his phone, and signs out on her own.
  await bob.run('log_in', account);
  await ann.run('log_out');
  // Both phones report their tokens with a call, but by now just the second one is signed in to
  // her account.
  for (const [one, token] of [[bob, 'B'] as const, [ann, 'A'] as const]) {
    const push_notification_token = { token, type: 'ios' };
    await start([call('tap')], { cookie: one.cookie(), push_notification_token });
  }
  expect(await reached()).toEqual(['B']);

  // A call from before she signs out there, too, may end after it.
  const push_notification_token = { token: 'B', type: 'ios' };
  const wait_for = [{ server_call_id: 'last', action_id: 'any' }];
  // This call carries the cookie from before the sign-out and is held up until the call 'last' has
  // run. The short pause lets it begin first.
  const late = start([call('tap')], { cookie: bob.cookie(), push_notification_token, wait_for });
  await new Promise((resolve) => setTimeout(resolve, 10));
  await bob.run('log_out');
  await start([call('tap')], { cookie: bob.cookie(), push_notification_token });
  await start([call('tap', { server_call_id: 'last' })]);
  await late;
  // Neither the call after the sign-out nor the late one may tie the phone to her again.
  expect(await reached()).toEqual([]);
});

test('a mail goes to all addresses of a list; the owner reads that one had none, and the workflow goes on', async () => {
  const emails = ['ann@example.com', 'bob@example.com'];
  store.write(
    emails.map((mail_text, at) => ({ id: `${at}`, type: 'custom.guest', changes: { mail_text } })),
  );
  mails.length = 0;
  keep_log();
  const print = vi.spyOn(console, 'log').mockReturnValue();
  await start([call('invite')]);
  // The list makes one mail with both addresses, not two, and the third step still sends its own.
  expect(mails.map(({ to }) => to)).toEqual([emails.join(', '), 'carl@example.com']);
  expect(print.mock.calls.join()).toMatch(/nobody to write to.*owner_error/s);
});
