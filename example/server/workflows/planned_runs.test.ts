/*
 * Runs backend workflows through planned_runs on a test server and judges them by what they leave
 * in its store. A test opens a server world, puts appointments there, directly or by an action of
 * a pressed workflow, then calls start and polls. The planned workflows write notes, whose texts
 * and order show what ran, while the appointments still kept show what is yet to come. Calling
 * start again on the same server stands for a restart: the new runs know of the old ones only what
 * the store and the hosts hold. A few tests ask appointments or next_time directly.
 */
import { afterEach, expect, test } from 'vitest';
import { DAY_MS } from '../../../src/constants/time.ts';
import { call, open_server_world } from '../../../test/server_world.ts';
import {
  actions,
  new_thing,
  result,
  type Step,
  tapped,
  workflow,
} from '../../../test/workflows.ts';
import { is_creator } from '../../app/data.ts';
import { type Message, type Stored, value } from '../../app/stored_forms.ts';
import { open_store } from '../data/store.ts';
import { reference } from '../references.ts';
import type { Wire } from '../runtime/host.ts';
import { runtime } from '../runtime/index.ts';
import { next_time } from '../runtime/recurrence.ts';
import { type Appointment, appointments } from './appointments.ts';
import { planned_runs } from './planned_runs.ts';

type Server = ReturnType<typeof open_server_world>;

/**
 * Only its creator may see or find a note. What a workflow is to find for ann under these rules
 * therefore has to be written with her as 'Created By'.
 */
const user_types = {
  user: { fields: {} },
  note: {
    fields: { text_text: { display: 'text', value: 'text' } },
    privacy_role: {
      owner: { condition: is_creator, permissions: { view_all: true, search_for: true } },
    },
  },
};
const note = (text_text: unknown) => new_thing('note', { text_text });
const given = (param_id: string, ...messages: Message[]) =>
  value('APIEventParameter', { param_id }, ...messages);
const notes = (...messages: Message[]) =>
  value('Search', { type_to_find: 'custom.note' }, ...messages);

/**
 * Keyed by the workflow's id, so that several can be spread into one api object.
 */
const backend = (id: string, type: string, more: Stored, ...steps: Step[]) => ({
  [id]: workflow(type, more, actions(...steps)),
});
/**
 * The key has to agree with the parameters in plan and with _wf_param_said in the scheduling
 * actions.
 */
const said = { parameters: { 0: { key: 'said', value: 'text' } } };
const tell = backend('tell', 'APIEvent', said, note(given('said')));
const pressed = (...steps: Step[]) => ({
  press: tapped(...steps),
});

const stops: Array<() => void> = [];
// The promises that stop gives are not awaited: it waits for all that still runs, and a run held
// without end would keep it waiting for good. The splice empties the list, so that no later test
// stops the same runs again.
afterEach(() => {
  for (const stop of stops.splice(0)) stop();
});

/**
 * The part of the server that has just started on the store. It may die before one of the steps, or have runs
 * that wait without end.
 */
function start({ hosts, store }: Server, dies = () => false, waits = (_: string) => false): void {
  // Throws before fn is called, so nothing that fn would have written reaches the store.
  const dying = (wire: Wire): Wire => ({
    ...wire,
    together(fn) {
      if (dies()) throw new Error('The process has died');
      return wire.together(fn);
    },
  });
  // Appointments of its own on the shared store: a second start has to find its work there, as a
  // new process would.
  const world = { ...hosts, appointments: appointments(store) };
  const runs = planned_runs({
    ...world,
    runtime: async () => ({
      ...runtime,
      async run_planned(asked, wire, recurs) {
        // Such a run keeps its queue busy for good. Its place among the ten that work side by side
        // is given back after LONGEST_WORK.
        if (waits(asked)) return new Promise(() => {});
        const outcome = await runtime.run_planned(asked, dying(wire), recurs);
        // A dead process notes no outcome. With a promise that never settles, planned_runs neither
        // drops the noted steps nor ends the appointment, so both are still there for the next
        // start.
        return dies() ? new Promise(() => {}) : outcome;
      },
    }),
  });
  stops.push(runs.stop);
  runs.start();
}
/**
 * Sorted by version, so that a test can compare the order in which the notes were written. Reads
 * the live data alone.
 */
const texts = ({ store }: Server) =>
  [...store.things('live', 'custom.note')]
    .sort((one, other) => one.version - other.version)
    .map(({ data }) => data?.text_text);
const planned = ({ store }: Server) => store.kept<Appointment>('appointment').under('');

const ann = { user_id: 'ann', database: 'live' };
/**
 * Due at once unless told otherwise. Small numbers such as 1 or 2 lie just after 1970, so they are
 * long overdue and merely set the order.
 */
const plan = (text: string, due = Date.now(), event_id = 'tell') => ({
  event_id,
  parameters: { said: text },
  time_zone: 'UTC',
  due,
});
/**
 * A planned run looks up its user in the store and goes on as nobody if there is none. Tests that
 * depend on who runs the workflow need these records.
 */
const with_people = (server: Server): Server => {
  const people = ['ann', 'bob'].map((id) => ({ id, type: 'user', changes: {} }));
  server.store.write(people);
  return server;
};

// The earliest due goes first, though it was made second; 'second' and 'third' are due 5 ms ago
// and keep the order in which they were made.
test('what came due while the server was away runs when it is back, in its order and once', async () => {
  const server = with_people(open_server_world({ user_types, api: tell }));
  const { make, cancel } = server.hosts.appointments;
  make([plan('second', Date.now() - 5)], ann);
  make([plan('first', Date.now() - DAY_MS)], ann);
  make([plan('third', Date.now() - 5)], ann);
  make([plan('tomorrow', Date.now() + DAY_MS)], ann);
  const [dropped = ''] = make([plan('dropped')], ann);
  cancel(dropped, 'live');
  start(server);
  await expect.poll(() => texts(server)).toEqual(['first', 'second', 'third']);
  // The appointment is ended only after its workflow has written the note, hence a poll here too.
  // What stays is the one for tomorrow.
  await expect.poll(() => planned(server)).toHaveLength(1);
  start(server);
  // There is no event to poll for when nothing should happen, so a second run gets 50 ms to show
  // itself.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(texts(server)).toHaveLength(3);
});

test('many that wait for an outside service keep no other waiting', async () => {
  const server = open_server_world({ user_types, api: tell });
  const { make } = server.hosts.appointments;
  // More than the ten places, each for a user of its own, and all due before 'quick'. The first
  // ten fill the places until a second has passed; then the last five and 'quick' can begin.
  for (let at = 0; at < 15; at++) make([plan('slow', at)], { ...ann, user_id: `${at}` });
  make([plan('quick')], ann);
  start(
    server,
    () => false,
    (asked) => asked.includes('slow'),
  );
  await expect.poll(() => texts(server), { timeout: 20_000 }).toEqual(['quick']);
});

test('a server that is killed in the middle of a workflow goes on behind its last step', async () => {
  const steps = [note(given('said')), note('next'), note('last')];
  const server = with_people(
    open_server_world({ user_types, api: backend('tell', 'APIEvent', said, ...steps) }),
  );
  server.hosts.appointments.make([plan('begun')], ann);
  // True while there are exactly two notes: the third step is stopped before it writes, and the
  // outcome is held back.
  start(server, () => texts(server).length === 2);
  await expect.poll(() => texts(server)).toEqual(['begun', 'next']);
  // The run has the same name as before, made from the appointment's number, so the noted steps
  // are found again and 'begun' and 'next' are not written twice.
  start(server);
  await expect.poll(() => texts(server)).toEqual(['begun', 'next', 'last']);
  await expect.poll(() => planned(server)).toEqual([]);
  // The notes on finished steps are dropped together with the end of the appointment.
  expect(server.store.kept('step').under('')).toEqual([]);
});

test('a workflow that ends its own recurrence comes to its end, also when the server is killed then', async () => {
  // The workflow's first step ends the recurrence by which it was started, while its second step
  // is still to come.
  const never = { recurring_event: 'nightly', frequency: 'never' };
  const server = open_server_world({
    user_types,
    api: backend('nightly', 'RecurringEvent', {}, ['SetRecurringEvent', never], note('last')),
  });
  const recurs = { start: 1, frequency: 'daily' };
  const nightly = { ...plan('', 1, 'nightly'), recurs };
  server.hosts.appointments.set_recurring(['nightly', undefined], nightly, ann);
  // Goes by the beginning of the id, not by an empty store: the run that has begun must still be
  // known there after its recurrence is gone.
  const is_ended = () => !planned(server).some(([id]) => id.startsWith('recurring'));
  start(server, is_ended);
  await expect.poll(is_ended).toBe(true);
  // The process died between the two steps, so the recurrence is gone but 'last' is not yet
  // written.
  expect(texts(server)).toEqual([]);
  start(server);
  await expect.poll(() => texts(server)).toEqual(['last']);
  await expect.poll(() => planned(server)).toEqual([]);
});

test('a workflow that plans itself goes on as often as its author allows', async () => {
  const again: Step = ['ScheduleAPIEvent', { api_event: 'tell', _wf_param_said: given('said') }];
  const server = open_server_world({
    user_types,
    api: backend('tell', 'APIEvent', said, note(given('said')), again),
    settings: { max_recursive_workflow_depth_live: 3 },
  });
  server.hosts.appointments.make([plan('on')], ann);
  start(server);
  // This is a sure sign of the end: a run plans its successor before its own appointment is ended,
  // so the list is not empty in between.
  await expect.poll(() => planned(server)).toEqual([]);
  // One run that was planned from outside, and three more that the limit of 3 allows.
  expect(texts(server)).toEqual(['on', 'on', 'on', 'on']);
});

test('a workflow that has cancelled itself and then failed is tried again', () => {
  const { make, next, cancel, put_off } = appointments(open_store());
  const [id = ''] = make([plan('once', 1)], ann);
  // The number of what is due now, with no queue taken as busy, or undefined if nothing is due.
  const look = () => next(new Set(), Date.now())?.[1].number;
  const [, begun] = next(new Set(), Date.now()) ?? [];
  cancel(id, 'live');
  expect(look()).toBe(undefined);
  // The appointment is no longer in the store, so put_off has to bring it back from the copy that
  // the run holds. A delay of 0 makes it due at once.
  put_off(id, begun as Appointment, 0);
  // The number has to stay the same, since the names of the noted steps are built from it; with
  // another one, finished steps would be done again.
  expect(look()).toBe(begun?.number);
});

test('it runs as whoever has planned it, with the privacy rules or without them', async () => {
  // Gives the text of the first note that the search finds, not a number.
  const count = notes('first_element', 'text_text');
  const server = with_people(
    open_server_world({
      user_types,
      api: {
        ...backend('seen', 'APIEvent', {}, note(count)),
        ...backend('all', 'APIEvent', { ignore_privacy_rules: true }, note(count)),
      },
    }),
  );
  const changes = { text_text: 'a secret of Bob', 'Created By': reference('bob') };
  server.store.write([{ id: '0', type: 'custom.note', changes }]);
  // Due at 1 and 2, so 'seen' runs before 'all'. Ann did not create Bob's note, so the first finds
  // nothing of his; the second ignores the rules and copies his text.
  server.hosts.appointments.make([plan('', 1, 'seen')], ann);
  server.hosts.appointments.make([plan('', 2, 'all')], ann);
  start(server);
  await expect.poll(() => texts(server)).toEqual(['a secret of Bob', '', 'a secret of Bob']);
  const [, made] = server.store.things('live', 'custom.note');
  expect(made?.data?.['Created By']).toBe(reference('ann'));
});

// Time 0 is midnight in UTC on 1 January 1970. New York was five hours behind, which gives 19 on
// the evening before, and Tokyo nine ahead, which gives 09.
test('the time zone of the event counts, else that of whoever has planned it', async () => {
  const as_hour = { formatting_type: 'custom', custom_format: 'HH' };
  const hour = note(
    value('DateTime', { parsed_date: 0 }, { name: 'format_date', properties: as_hour }),
  );
  const server = open_server_world({
    user_types: { note: { fields: user_types.note.fields } },
    api: {
      ...backend('here', 'APIEvent', {}, hour),
      ...backend('there', 'APIEvent', { tz_type: 'static', tz_static: 'Asia/Tokyo' }, hour),
    },
  });
  for (const id of ['here', 'there']) {
    server.hosts.appointments.make([{ ...plan('', 1, id), time_zone: 'America/New_York' }], ann);
  }
  start(server);
  await expect.poll(() => texts(server)).toEqual(['19', '09']);
});

test('its mails lead to the web pages of the version whose data it works on', async () => {
  const home = note(value('PageData', { name: 'Website Home' }));
  const server = open_server_world({
    user_types: { note: { fields: user_types.note.fields } },
    api: backend('link', 'APIEvent', {}, home),
  });
  const { make } = server.hosts.appointments;
  make([plan('', 1, 'link')], ann);
  start(server);
  await expect.poll(() => texts(server)).toEqual(['https://shop.example/']);
  // The first start has already copied the hosts, so only the second one sees web_home. Until then
  // the links are built on the server's own url.
  Object.assign(server.hosts, { web_home: () => 'https://web.shop.example' });
  make([plan('', 2, 'link')], { ...ann, database: 'test' });
  start(server);
  // The helper texts reads live data, but this workflow writes to those of the test version.
  const written = () => [...server.store.things('test', 'custom.note')][0]?.data?.text_text;
  await expect.poll(written).toBe('https://web.shop.example/version-test/');
});

test('an action plans workflows for the items of a long list, which hold up nobody', async () => {
  const items = Array.from({ length: 120 }, (_, at) => `item ${at}`);
  const server = with_people(
    open_server_world({
      user_types,
      api: tell,
      workflows: pressed(
        [
          'ScheduleAPIEventOnList',
          {
            api_event: 'tell',
            type_of_list: 'custom.note',
            list: notes(),
            _wf_param_said: value('InjectedValue', {}, 'text_text'),
          },
          'many',
        ],
        ['ScheduleAPIEvent', { api_event: 'tell', _wf_param_said: 'mine' }, 'one'],
      ),
    }),
  );
  // Padded ids sort as text in the order of the numbers, so item 2 stays before item 10. Ann's
  // session can find the notes because she is their creator.
  server.store.write(
    items.map((text_text, at) => ({
      id: String(at).padStart(4, '0'),
      type: 'custom.note',
      changes: { text_text, 'Created By': reference('ann') },
    })),
  );
  const cookie = server.hosts.sessions.open('ann');
  const { outcomes } = await server.start([call('press')], { cookie });
  const { many, one } = outcomes[0].step_results;
  expect(one.return_value).toMatch(/^\d+$/);
  const ids = planned(server).map(([id]) => id);
  // There are 121 appointments, 120 for the list and one for 'mine'; the result of the list's
  // action has to name its own 120.
  expect(ids.filter((id) => JSON.stringify(many.return_value).includes(id))).toHaveLength(120);
  start(server);
  // The 120 notes from the beginning, one more for each of them, and 'mine': 241.
  await expect.poll(() => texts(server)).toHaveLength(2 * items.length + 1);
  const told = texts(server).slice(items.length);
  // It was planned after the whole list, so a place among the first five shows that it did not
  // wait behind it.
  expect(told.indexOf('mine')).toBeLessThan(5);
  // Without 'mine', the items have kept the order of the list.
  expect(told.filter((text) => text !== 'mine')).toEqual(items);
});

test('what was planned for a list is cancelled by the ids that this gave', async () => {
  const list = notes();
  const ids = result('many');
  // The runs are never started here, so an appointment can disappear only by being cancelled. Of
  // the three that are planned, the single one stays.
  const server = open_server_world({
    user_types,
    api: tell,
    workflows: pressed(
      ['ScheduleAPIEvent', { api_event: 'tell' }],
      ['ScheduleAPIEventOnList', { api_event: 'tell', type_of_list: 'custom.note', list }, 'many'],
      ['CancelListScheduledAPIEvent', { scheduled_ids: ids }],
    ),
  });
  const own = { 'Created By': reference('ann') };
  server.store.write(['1', '2'].map((id) => ({ id, type: 'custom.note', changes: own })));
  const cookie = server.hosts.sessions.open('ann');
  const { outcomes } = await server.start([call('press')], { cookie });
  expect(outcomes[0].outcome).toBe('success');
  expect(planned(server)).toHaveLength(1);
});

test('only a single id cancels', async () => {
  const cancel = (scheduled_id: unknown) => pressed(['CancelScheduledAPIEvent', { scheduled_id }]);
  // Two ids joined in one text are refused as a whole, instead of being read as a list.
  const server = open_server_world({ user_types, api: tell, workflows: cancel('12,13') });
  const { outcomes } = await server.start([call('press')]);
  expect(outcomes[0]).toMatchObject({
    outcome: 'error',
    error: { message: 'Invalid API workflow id' },
  });
});

test('a recurring event runs once for all the times that were missed, until it is ended', async () => {
  const set = (frequency: string, more: Stored = {}): Step => [
    'SetRecurringEvent',
    {
      recurring_event: 'nightly',
      workflow_thing: notes('first_element'),
      frequency,
      ...more,
    },
  ];
  const its_text = value('CurrentWorkflowItem', {}, 'text_text');
  const server = with_people(
    open_server_world({
      user_types,
      api: backend(
        'nightly',
        'RecurringEvent',
        { custom_event_data_type: 'custom.note' },
        note(its_text),
      ),
      workflows: {
        ...pressed(set('Daily')),
        end: tapped(set('never')),
        odd: tapped(set('sometimes')),
      },
    }),
  );
  const changes = { text_text: 'walk', 'Created By': reference('ann') };
  server.store.write([{ id: '0', type: 'custom.note', changes }]);
  const cookie = server.hosts.sessions.open('ann');
  await server.start([call('press'), call('press')], { cookie });
  const [[id, appointment] = ['']] = planned(server);
  // Ten daily times have passed since then, and the eleventh is half a day ahead. The half keeps
  // the present well away from either.
  const start_of_it = Date.now() - 10.5 * DAY_MS;
  // Written straight into the store, to put into the past what the action has planned for the
  // future.
  server.store.kept('appointment').put(id, {
    ...appointment,
    due: start_of_it + DAY_MS,
    recurs: { ...appointment?.recurs, start: start_of_it },
  });
  start(server);
  // The first is the note from the beginning, the second comes from the one run that stands for
  // all ten missed times.
  await expect.poll(() => texts(server)).toEqual(['walk', 'walk']);
  await expect.poll(() => planned(server)[0]?.[1].due).toBe(start_of_it + 11 * DAY_MS);

  const { outcomes } = await server.start([call('odd')], { cookie });
  expect(outcomes[0].error.args.display).toMatch(/“sometimes” is no frequency.*daily, weekly/);
  await server.start([call('end')], { cookie });
  expect(planned(server)).toEqual([]);
});

// All times are local to the zone. They are counted from the start, not from the last one: a start
// on the 31st falls on 28 February and is back on 31 March. An hour that the clock skips moves
// that day alone, so 02:30 becomes 03:30 and is 02:30 again the day after. The result lies
// strictly behind the given time, and is the start itself if that is still to come.
test.each([
  ['monthly', 'Europe/Berlin', '2027-01-31T09:00', '2027-02-28T09:00', '2027-03-31T09:00'],
  ['monthly', 'Europe/Berlin', '2027-01-31T09:00', '2027-03-31T09:00', '2027-04-30T09:00'],
  ['yearly', 'UTC', '2028-02-29T12:00', '2031-02-28T12:00', '2032-02-29T12:00'],
  // The clock goes from 2 to 3, and back at 3.
  ['daily', 'Europe/Berlin', '2027-03-01T02:30', '2027-03-27T02:30', '2027-03-28T03:30'],
  ['daily', 'Europe/Berlin', '2027-03-01T02:30', '2027-03-28T03:30', '2027-03-29T02:30'],
  ['daily', 'America/New_York', '2027-10-01T20:00', '2027-11-06T20:00', '2027-11-07T20:00'],
  ['weekly', 'Asia/Tokyo', '2027-03-01T08:00', '2027-05-25T11:00', '2027-05-31T08:00'],
  ['weekly', 'Asia/Tokyo', '2027-03-01T08:00', '2027-02-01T11:00', '2027-03-01T08:00'],
])('%s in %s from %s: behind %s comes %s', async (frequency, zone, start, after, next) => {
  const { default: moment } = await import('moment-timezone');
  const time = (local: string) => moment.tz(local, zone).valueOf();
  const found = next_time({ frequency, start: time(start) }, zone, time(after));
  expect(moment.tz(found, zone).format('YYYY-MM-DDTHH:mm')).toBe(next);
});
