/*
 * Checks which backend workflows answer a change in the store, in what order, and with which old
 * and new values. A write plans appointments, `start` sets the planned runs going, and the tests
 * poll until no appointment is left before they look at the entries and purses. Where a test
 * writes before it calls `start`, the changes wait in the store, and the answers must still tell
 * them apart.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { DAY_MS } from '../../../src/constants/time.ts';
import { call, open_server_world } from '../../../test/server_world.ts';
import {
  actions,
  fields,
  new_thing,
  type Step,
  tapped,
  workflow,
} from '../../../test/workflows.ts';
import { is_creator } from '../../app/data.ts';
import { type Message, type Stored, value } from '../../app/stored_forms.ts';
import { reference } from '../references.ts';
import { runtime } from '../runtime/index.ts';
import { type Appointment, appointments } from './appointments.ts';
import { planned_runs } from './planned_runs.ts';

type Server = ReturnType<typeof open_server_world>;

const field = (type: string) => ({ display: type, value: type });
const owner = { condition: is_creator, permissions: { view_all: true, search_for: true } };
const user_types = {
  user: { fields: {} },
  purse: {
    fields: {
      money_number: field('number'),
      changes_number: field('number'),
      total_custom_purse: field('custom.purse'),
    },
    privacy_role: { owner },
  },
  // Nobody sees the books.
  entry: {
    fields: { money_number: field('number'), purse_custom_purse: field('custom.purse') },
    privacy_role: {},
  },
};

const money = { name: 'money_number' };
const now = (...messages: Message[]) => value('CurrentDataItem', {}, ...messages);
/**
 * The thing as it was before the change that is being answered, whatever has happened to it since.
 */
const before = (...messages: Message[]) => value('OldDataItem', {}, ...messages);
const change = (to_change: Stored, values: Stored): Step => [
  'ChangeThing',
  { to_change, changes: fields(values) },
];
const entry = (values: Stored) => new_thing('entry', values);
const one_more = now('changes_number', { name: 'plus', args: 1 });

const trigger = (id: string, data_trigger_type: string, more: Stored, ...steps: Step[]) => ({
  [id]: workflow('DatabaseTriggerEvent', { data_trigger_type, ...more }, actions(...steps)),
});
/**
 * What this one change did to the money: 15 after 10 gives 5. A missing side counts as nothing, so
 * a new purse with 10 gives 10, and one deleted with 5 gives -5.
 */
const difference = now(money, { name: 'minus', args: before(money) });
/**
 * Writes one entry for each change of the money, and counts the answers on the purse itself. That
 * count is a change of the purse too, but it leaves the money alone, so the condition keeps it out
 * of the books.
 */
const book = trigger(
  'book',
  'custom.purse',
  { condition: now(money, { name: 'not_equals', args: before(money) }) },
  entry({ money_number: difference, purse_custom_purse: before() }),
  change(now(), { changes_number: one_more }),
);

const stops: Array<() => void> = [];
afterEach(() => {
  vi.useRealTimers();
  // `splice(0)` empties the list as it hands out its functions, so no run is stopped again after a
  // later test.
  for (const stop of stops.splice(0)) stop();
});
/**
 * A test can pass appointments read afresh from the store, as after a restart. The function that
 * is returned makes the same runs look again at what is due.
 */
function start({ hosts }: Server, known = hosts.appointments): () => void {
  const runs = planned_runs({ ...hosts, appointments: known, runtime: async () => runtime });
  stops.push(runs.stop);
  runs.start();
  return runs.start;
}
const planned = ({ store }: Server) => store.kept<Appointment>('appointment').under('');
const numbers = ({ store }: Server) =>
  store.things('live', 'custom.entry').map(({ data }) => data?.money_number);
/**
 * Null in place of an amount deletes the purse.
 */
const fill = ({ store }: Server, money_number: number | null) =>
  store.write([
    { id: 'purse', type: 'custom.purse', changes: money_number === null ? null : { money_number } },
  ]);

test('each change of a thing is answered once, as it was, though its maker sees none of that', async () => {
  const pay = (money_number: number) => change(value('CurrentPageItem'), { money_number });
  // One tap changes the purse twice in a row, to 15 and then to 12, so the second change may be
  // there before the first is answered.
  const server = open_server_world({
    user_types,
    api: book,
    properties: { page_item_type: 'custom.purse' },
    workflows: { pay: tapped(pay(15), pay(12)) },
  });
  const { store, hosts } = server;
  store.write([
    { id: 'ann', type: 'user', changes: {} },
    {
      id: 'purse',
      type: 'custom.purse',
      changes: { money_number: 10, changes_number: 0, 'Created By': reference('ann') },
    },
  ]);
  const values = { CurrentPageItem: reference('purse') };
  const client_state = { values, element_state: {}, other_data: {} };
  start(server);
  await server.start([call('pay', { client_state })], { cookie: hosts.sessions.open('ann') });
  await expect.poll(() => planned(server)).toEqual([]);
  // 10 from the making of the purse, then 15 - 10 and 12 - 15. Comparing with the latest state
  // instead would lose the steps between.
  expect(numbers(server)).toEqual([10, 5, -3]);
  expect(store.thing('live', 'purse')?.data).toMatchObject({ money_number: 12, changes_number: 3 });
  // Ann counts as the maker of the entry, though no privacy role lets her see entries.
  expect(store.things('live', 'custom.entry').at(-1)?.data).toMatchObject({
    'Created By': reference('ann'),
    purse_custom_purse: reference('purse'),
  });
});

test('answers add to what is there now, and sums of many purses stay right', async () => {
  const total = now('total_custom_purse');
  // Adds the difference to what the total holds when the answer runs, so that changes of several
  // purses do not overwrite each other.
  const more = now('total_custom_purse', money, { name: 'plus', args: difference });
  const server = open_server_world({
    user_types,
    api: trigger(
      'add',
      'custom.purse',
      { condition: now(money, { name: 'not_equals', args: before(money) }) },
      change(total, { money_number: more }),
      change(now(), { changes_number: one_more }),
    ),
  });
  const write = (id: string, changes: Stored) =>
    server.store.write([{ id, type: 'custom.purse', changes }]);
  write('all', { money_number: 100, changes_number: 0 });
  write('purse', { money_number: 10, total_custom_purse: reference('all') });
  for (const money_number of [15, 12]) fill(server, money_number);
  // Leaves the money as it is, so the condition fails and this adds nothing to the count. It does
  // set the count that the three waiting answers find.
  write('purse', { changes_number: 7 });
  start(server);
  await expect.poll(() => planned(server)).toEqual([]);
  // 100, then 10 for the new purse, 5 for the rise to 15 and -3 for the fall to 12. The trigger
  // does not answer its own changes to `all`, which would add to the sums again.
  expect(server.store.thing('live', 'all')?.data?.money_number).toBe(112);
  // 7 as written last, and 1 for each of the three changes of money.
  expect(server.store.thing('live', 'purse')?.data?.changes_number).toBe(10);
});

test('what was changed before the server was killed is answered when it is back', async () => {
  const server = open_server_world({ user_types, api: book });
  fill(server, 5);
  fill(server, null);
  // Things that come in by way of a staged import have to be answered like those written directly.
  server.store.stage('csv', 'custom.purse', [{ _id: 'other', money_number: 7 }]);
  server.store.take_staged('csv', 'live');
  // These appointments are built anew and know only what the store has kept, as after a restart.
  start(server, appointments(server.store));
  await expect.poll(() => planned(server)).toEqual([]);
  expect(numbers(server).sort()).toEqual([-5, 5, 7]);
});

test('changes are answered in their order, whatever the clock says', async () => {
  const server = open_server_world({ user_types, api: book });
  // The first change is made with the clock an hour ahead, so by its time it would come after the
  // second. In the wrong order the entries would be 7 and 5.
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000);
  fill(server, 5);
  now.mockRestore();
  fill(server, 12);
  start(server, appointments(server.store));
  await expect.poll(() => planned(server)).toEqual([]);
  expect(numbers(server)).toEqual([5, 7]);
});

test('what a trigger plans for another day starts it anew, as a subscription goes on month by month', async () => {
  const next_month = value(
    'PageData',
    { name: 'Current Date/Time' },
    { name: 'plus_days', args: 30 },
  );
  const server = open_server_world({
    user_types,
    api: {
      ...trigger('paid', 'custom.entry', {}, [
        'ScheduleAPIEvent',
        { api_event: 'renew', date: next_month },
      ]),
      renew: workflow('APIEvent', {}, actions(entry({ money_number: 5 }))),
    },
  });
  server.store.write([{ id: 'entry', type: 'custom.entry', changes: {} }]);
  const look_again = start(server);
  const events = () => planned(server).map(([, { event_id }]) => event_id);
  // Each renewal makes an entry, which starts `paid` again, and that plans the next renewal. So
  // there is one entry more each round, and one `renew` waiting.
  for (const renewals of [0, 1, 2]) {
    await expect.poll(() => [numbers(server).length, ...events()]).toEqual([renewals + 1, 'renew']);
    // Only `Date` is faked, so polling still runs on real timers. `Date.now()` is read before the
    // clock is set anew, so the jumps add up and each goes past the 30 days of the next renewal.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 31 * DAY_MS });
    // Real timers do not notice that the date has jumped, so the runs have to be told to look.
    look_again();
  }
});

const first_purse = value('Search', { type_to_find: 'custom.purse' }, 'first_element');
const set_to_100 = change(first_purse, { money_number: 100 });
/**
 * Planned for the present moment, so it still counts as led to by the trigger that planned it,
 * unlike the renewal a month ahead.
 */
const plan: Step = [
  'ScheduleAPIEvent',
  { api_event: 'later', date: value('PageData', { name: 'Current Date/Time' }) },
];
test.each([
  ['itself', set_to_100],
  ['by what it plans', plan],
])('triggers answer each other, and none answers what it has led to %s', async (_, step) => {
  const server = open_server_world({
    user_types,
    api: {
      ...trigger('there', 'custom.purse', {}, entry({ money_number: now(money) })),
      ...trigger('back', 'custom.entry', {}, step),
      ...trigger('off', 'custom.purse', { workflow_disabled: true }, entry({ money_number: 0 })),
      later: workflow('APIEvent', { ignore_privacy_rules: true }, actions(set_to_100)),
    },
  });
  start(server);
  fill(server, 1);
  await expect.poll(() => planned(server)).toEqual([]);
  // The purse with 1 starts `there`, its entry starts `back`, and that sets the purse to 100.
  // `there` is already among the causes of this change and stays silent, or there would be an
  // entry of 100 as well. An entry of 0 would mean that the disabled trigger had run.
  expect(numbers(server)).toEqual([1]);
  expect(server.store.thing('live', 'purse')?.data?.money_number).toBe(100);
});
