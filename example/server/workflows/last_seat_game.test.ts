/*
 * Plays games of chance against a whole server world to find out whether seats are sold twice or
 * left over. The workflows are thrown together by dice and differ in where they look for a free
 * seat: in the condition of their trigger or in a step before the ticket is made. Each has its own
 * type of wish, so writing a wish chooses the workflow that serves it. A game writes the wishes of
 * its guests together, waits until no appointment is left and then counts the tickets in the
 * store.
 */
import { afterAll, expect, test } from 'vitest';
import { make_dice } from '../../../test/dice.ts';
import { call } from '../../../test/server_world.ts';
import { actions, new_thing, result, type Step, workflow } from '../../../test/workflows.ts';
import type { Definition } from '../../app/ship.ts';
import { type Stored, value } from '../../app/stored_forms.ts';
import { open_world } from '../world.ts';

/*
 * Guests want seats of one show in the same moment. The workflows that serve them look whether one is free, each in
 * its own place, and take it. GAMES=3000 plays more games, SEED=17 others.
 */

const GAMES = Number(process.env.GAMES ?? 60);
const dice = make_dice(Number(process.env.SEED ?? 1));

/**
 * Counts the tickets of a show and compares: with 2 seats it holds at 0 and 1 tickets and no
 * longer at 2.
 */
const is_free = (show: unknown, seats: unknown): Stored => {
  const of_show = { 0: { key: 'show_number', constraint_type: 'equals', value: show } };
  const tickets = { type_to_find: 'custom.ticket', constraints: of_show };
  return value('Search', tickets, 'count', { name: 'less_than', args: seats });
};
const make = (type: string, condition?: unknown, values = {}): Step => {
  const [action, properties] = new_thing(type, values);
  return [action, { ...properties, condition }];
};
/**
 * Notes have nothing to do with seats. They move the steps that matter to other positions and put
 * time between looking and taking.
 */
const other_steps = () => Array.from({ length: dice.below(3) }, () => make('note'));

const WAYS = 30;
/** Each answers wishes of a type of its own. */
const ways = Array.from({ length: WAYS }, (_, at) => {
  const [show_number, seats] = ['show_number', 'seats_number'].map((name) =>
    value('CurrentDataItem', {}, name),
  );
  const look = is_free(show_number, seats);
  const take = (condition?: unknown) => make('ticket', condition, { show_number });
  const first = other_steps();
  // The look will stand right after the first notes, and steps get their ids from their position
  // below. In way 4 with two notes in front it is step '4 2'.
  const has_looked = result(`${at} ${first.length}`, 'is_not_empty');
  const looks_first = dice.happens(0.5);
  // A way that doesn't look first makes a note only if a seat is free, and later a ticket only if
  // that note exists. Between the two, other guests may have bought.
  const own = looks_first ? [take()] : [make('note', look), ...other_steps(), take(has_looked)];
  const steps = [...first, ...own, ...other_steps()].map(
    ([type, properties], step): Step => [type, properties, `${at} ${step}`],
  );
  const condition = looks_first ? look : undefined;
  const when = { data_trigger_type: `custom.wish${at}`, condition };
  return { id: `way${at}`, ...workflow('DatabaseTriggerEvent', when, actions(...steps)) };
});

/**
 * Show 0 has a single seat, and the phones below all want it.
 */
const buy = workflow(
  'ButtonClicked',
  { condition: is_free(0, 1) },
  actions(make('ticket', undefined, { show_number: 0 })),
);
const number = { display: 'number', value: 'number' };
const wish = { fields: { show_number: number, seats_number: number } };
const app: Definition = {
  _id: 'theatre',
  app_version: 'live',
  settings: { client_safe: { kestro_version: 30 } },
  user_types: {
    ticket: { fields: { show_number: number } },
    note: {},
    ...Object.fromEntries(ways.map((_, at) => [`wish${at}`, wish])),
  },
  mobile_views: {
    view: {
      id: 'view',
      name: 'view',
      type: 'Page',
      is_mobile_view: true,
      workflows: { buy: { id: 'buy', ...buy } },
    },
  },
  api: Object.fromEntries(ways.map((way) => [way.id, way])),
};
const url = 'http://localhost';
const world = open_world({ app }, { url, catalogue_url: url });
afterAll(world.stop);
const { store } = world;

const sold = (show: number) =>
  store.things('live', 'custom.ticket').filter(({ data }) => data?.show_number === show).length;

test('phones that have waited for the server to start buy the last seat once', async () => {
  await world.ready('live');
  const tap = async () => {
    const body = JSON.stringify({ calls: [call('buy')], wait_for: [], timezone_string: 'UTC' });
    const request = new Request(`${url}/workflow/start`, { method: 'POST', body });
    return (await world.routes['POST /workflow/start']?.(request, ''))?.status;
  };
  // All requests are under way before the first answer is awaited. Each is answered with 200, also
  // those whose condition no longer held, and just one ticket exists afterwards.
  const statuses = await Promise.all(Array.from({ length: 20 }, tap));
  expect([new Set(statuses), sold(0)]).toEqual([new Set([200]), 1]);
});

test('no seat is sold twice, and none stays free', async () => {
  await world.go_on();
  // Games that go wrong are collected, so that one run shows all of them together with their
  // guests.
  const wrong: unknown[] = [];
  // Counting starts at 1 because show 0 has been sold in the test before.
  for (let show = 1; show <= GAMES; show++) {
    const seats = 1 + dice.below(3);
    // There is at least one guest more than there are seats, so a show must sell out. The same way
    // may be drawn for several guests.
    const guests = Array.from({ length: seats + 1 + dice.below(6) }, () => dice.below(WAYS));
    store.write(
      guests.map((way, guest) => ({
        id: `${show} ${guest}`,
        type: `custom.wish${way}`,
        changes: { show_number: show, seats_number: seats },
      })),
    );
    // Tickets may still be made while appointments are kept, so counting sooner could find too
    // few.
    await expect.poll(() => store.kept('appointment').under(''), { interval: 1 }).toEqual([]);
    if (sold(show) !== seats) wrong.push({ show, seats, guests, sold: sold(show) });
  }
  expect(wrong).toEqual([]);
});
