import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from '@playwright/test';
import { is_creator } from '../../example/app/data.ts';
import { on_tap, told_by } from '../../example/app/stored_forms.ts';
import type { AuthorValue } from '../../src/lang/contracts/values.ts';
import { make_dice } from '../dice.ts';
import { open_game } from '../phone_game.ts';
import { PhoneUser } from '../phone_user.ts';
import { element, view } from '../views.ts';

/*
 * A guest without an account books seats that only he may see, on a slow line that comes and goes. Now and then he
 * closes the app, and once he signs up. In the end he sees all that he has booked: he has been one person.
 * GAMES=50 plays more of them, SEED=17 a single one.
 */

const { GAMES, SEED } = process.env;
/** In the first of these he goes on in a new run before an answer has come, in the last he signs up while bookings are held back. */
const seeds = GAMES || SEED ? range(Number(SEED ?? 1), Number(GAMES ?? 1)) : [1011, 2009, 21015];

function range(first: number, count: number): number[] {
  return Array.from({ length: count }, (_, at) => first + at);
}

const seat = { 0: { key: 'name_text', value: told_by('hall', 'custom.seat_') } };
const hall = view(
  'hall',
  {},
  {
    custom_states: { seat_: { display: 'seat', value: 'text' } },
    elements: ['sell', 'join'].map((id) => element('Button', id, { text: id })),
    workflows: [
      on_tap('sell', ['NewThing', { thing_type: 'custom.booking', initial_values: seat }]),
      on_tap('join', ['SignUp', { email: 'gus@example.com', password: 'correct horse' }]),
    ],
  },
);
const guest = { condition: is_creator, permissions: { view_all: true, search_for: true } };
const user_types = {
  booking: {
    fields: { name_text: { display: 'name', value: 'text' } },
    privacy_role: { everyone: { permissions: {} }, guest: { display: 'Guest', ...guest } },
  },
};

async function play(seed: number): Promise<void> {
  const dice = make_dice(seed);
  const game = await open_game({ views: [hall], user_types });
  const gus = new PhoneUser(game.open_phone);
  await gus.start();

  const booked: string[] = [];
  let has_joined = false;
  for (let move = 0; move < 25; move++) {
    await pause(dice.below(80));
    const kind = dice.below(100);
    if (kind < 45) {
      if (!gus.phone) continue;
      booked.push(`${seed}.${move}`);
      gus.tap('sell', { seat: booked.at(-1) });
    } else if (kind < 55) {
      if (has_joined || !gus.phone || !booked.length) continue;
      has_joined = true;
      gus.tap('join');
    } else if (kind < 70) {
      game.server.misbehave({ path: '/workflow/start', delay: dice.below(1500), times: 2 });
    } else if (kind < 88) gus.device.change_network(dice.one_of(['up', 'up', 'down', 'deaf']));
    else if (kind < 96) await gus.switch_app();
    else await game.restart_server();
  }
  await gus.come_back();

  function seen(): string[] | undefined {
    const { db_instance, workflow } = gus.lib;
    if (!workflow.all_changes_saved.is_turned()) return undefined;
    try {
      const bookings: AuthorValue[] = db_instance().find('custom.booking', []).all();
      return bookings.map((one) => one.child('name_text').get()).sort();
    } catch {
      // They are on their way.
      return undefined;
    }
  }
  await expect.poll(seen, { message: `SEED=${seed}`, timeout: 30_000 }).toEqual(booked.sort());
  gus.stop();
  await game.end('custom.booking');
}

test('a guest whose first answer the app has not lived to hear is the same at the next start', async () => {
  const game = await open_game({ views: [hall], user_types });
  const gus = new PhoneUser(game.open_phone);
  await gus.start();
  gus.device.change_network('deaf');
  gus.tap('sell', { seat: 'first' });
  await gus.switch_app();
  // He books again before that has its answer.
  game.server.misbehave({ path: '/workflow/start', delay: 1000 });
  await gus.come_back();
  gus.tap('sell', { seat: 'second' });
  await expect.poll(() => gus.lib.workflow.all_changes_saved.is_turned()).toBe(true);
  gus.stop();
  const bookings = await game.end('custom.booking');
  const guests = new Set(bookings.map(({ data }) => data?.['Created By']));
  expect([bookings.length, guests.size]).toEqual([2, 1]);
});

test('a guest sees all that he has booked, however late he hears his name', async () => {
  test.setTimeout(seeds.length * 120_000);
  for (const seed of seeds) await play(seed);
});
