import { mkdtempSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from '@playwright/test';
import { is_creator } from '../../example/app/data.ts';
import { on_tap, told_by } from '../../example/app/stored_forms.ts';
import { open_store } from '../../example/server/data/store.ts';
import { referred_id } from '../../example/server/references.ts';
import { type RunningServer, startServer } from '../../example/server/server.ts';
import { make_dice } from '../dice.ts';
import { open_on_phone } from '../phone.ts';
import { PhoneUser } from '../phone_user.ts';
import { element, serve, view } from '../views.ts';

/*
 * Waiters share phones: they sell, sign in and out, and sell again while nobody is signed in, on networks that
 * come and go. In the end each sale has to be there once, and none may be another waiter's.
 * GAMES=50 plays more of them, SEED=17 a single one.
 */

const GAMES = Number(process.env.GAMES ?? 2);
const FIRST = Number(process.env.SEED ?? 9);
const EMAILS = ['ann@example.com', 'ben@example.com'];

const sale = told_by('bar', 'custom.sale_');
const email = told_by('bar', 'custom.email_');
const login = { email, password: 'correct horse' };
const fields = { 0: { key: 'name_text', value: sale } };
const bar = view(
  'bar',
  {},
  {
    custom_states: {
      sale_: { display: 'sale', value: 'text' },
      email_: { display: 'email', value: 'text' },
    },
    elements: ['sell', 'sign_up', 'sign_in', 'sign_out'].map((id) =>
      element('Button', id, { text: id }),
    ),
    workflows: [
      on_tap('sell', ['NewThing', { thing_type: 'custom.sale', initial_values: fields }]),
      on_tap('sign_up', ['SignUp', login]),
      on_tap('sign_in', ['LogIn', { ...login, stay_logged_in: true }]),
      on_tap('sign_out', ['LogOut']),
    ],
  },
);
const everyone = { permissions: { view_all: true, search_for: true } };
const seller = { ...everyone, display: 'Seller', condition: is_creator };
const user_types = {
  sale: {
    fields: { name_text: { display: 'name', value: 'text' } },
    // Who sells without having signed in gets a name by it.
    privacy_role: { everyone, seller },
  },
};

class Waiter extends PhoneUser {
  /** Somebody signs in or out: whose the next sales are depends on when the server hears of it. */
  private is_signing = false;

  sign(way: 'sign_up' | 'sign_in' | 'sign_out', email: string): void {
    this.is_signing = true;
    this.tap(way, { email });
  }
  /** Who is signed in, as far as the phone knows. */
  get user(): string {
    return this.lib.current_user()._id();
  }
  /** Whose a sale has to be, where that is certain. */
  get seller(): string | undefined {
    if (this.is_settled) this.is_signing = false;
    return this.is_signing ? undefined : this.user;
  }
  get is_settled(): boolean {
    const { workflow, location } = this.lib;
    return workflow.all_changes_saved.is_turned() && location.open_requests.is_turned();
  }
}

const app_of = (server: RunningServer) => ({
  originallyBundledAppData: serve(server, { views: [bar], user_types }),
  originallyBundledMetadata: { timestamp: 1 },
  runtimeVersion: '1',
});

/** Who has made each sale, by its name. */
const makers_in = (store: string) =>
  open_store(store)
    .things('live', 'custom.sale')
    .map(({ data }) => ({
      name: String(data?.name_text),
      maker: referred_id(data?.['Created By']) ?? '',
    }));

async function play(seed: number, bundle: string): Promise<void> {
  const dice = make_dice(seed);
  const folder = mkdtempSync(join(tmpdir(), 'bar-'));
  const store = join(folder, 'things.sqlite');
  let server: RunningServer = await startServer({ store });
  const { port } = new URL(server.url);
  const properties = app_of(server);
  const phones = EMAILS.map(
    () => new Waiter((device) => open_on_phone(bundle, properties, device)),
  );
  const waiters = new Set<string>();
  for (const [at, one] of phones.entries()) {
    await one.start();
    one.sign('sign_up', EMAILS[at] ?? '');
    await expect.poll(() => one.user).not.toBe('no_user');
    waiters.add(one.user);
  }

  const sold = new Map<string, string | undefined>();
  const pause = (milliseconds: number) => new Promise((go_on) => setTimeout(go_on, milliseconds));
  for (let move = 0; move < 50; move++) {
    await pause(dice.below(80));
    const one = dice.one_of(phones);
    const kind = dice.below(100);
    if (kind < 75) {
      if (!one.phone) continue;
      const sale = `${seed}.${move}`;
      if (kind < 55) {
        sold.set(sale, one.seller);
        one.tap('sell', { sale });
      } else {
        const stays = waiters.has(one.user) && dice.below(4) > 0;
        one.sign(stays ? 'sign_out' : 'sign_in', dice.one_of(EMAILS));
      }
    } else if (kind < 89) one.device.change_network(dice.one_of(['up', 'up', 'down', 'deaf']));
    else if (kind < 97) {
      // What somebody has just tapped is kept a moment later.
      await pause(200);
      if (one.phone) one.stop();
      else await one.start();
    } else {
      await server.close();
      server = await startServer({ store, port: Number(port) });
    }
  }
  for (const one of phones) {
    one.device.change_network('up');
    if (!one.phone) await one.start();
  }
  await expect
    .poll(() => phones.map((one) => one.is_settled), { message: `SEED=${seed}` })
    .toEqual([true, true]);
  for (const one of phones) one.stop();
  await server.close();

  const made = makers_in(store);
  expect(made.map(({ name }) => name).sort(), `SEED=${seed}`).toEqual([...sold.keys()].sort());
  const not_his = made.filter(({ name, maker }) => {
    const seller = sold.get(name);
    return seller && (waiters.has(seller) ? maker !== seller : waiters.has(maker));
  });
  expect(not_his, `SEED=${seed}`).toEqual([]);
  rmSync(folder, { recursive: true });
}

test('each sale is there once, whoever has the phone, and is his who has made it', async () => {
  test.setTimeout(GAMES * 120_000);
  const bundle = await readFile('dist/android.js', 'utf8');
  for (let seed = FIRST; seed < FIRST + GAMES; seed++) await play(seed, bundle);
});

test('what a waiter sells behind his sign-in is his, also when its answer was lost', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'bar-'));
  const store = join(folder, 'things.sqlite');
  const server = await startServer({ store });
  const properties = app_of(server);
  const bundle = await readFile('dist/android.js', 'utf8');
  const one = new Waiter((device) => open_on_phone(bundle, properties, device));
  await one.start();
  const [ann = '', ben = ''] = EMAILS;
  const waiters: string[] = [];
  for (const email of [ben, ann]) {
    one.sign('sign_up', email);
    await expect.poll(() => one.user).not.toBe(waiters.at(-1) ?? 'no_user');
    await expect.poll(() => one.is_settled).toBe(true);
    waiters.push(one.user);
  }
  one.device.change_network('deaf');
  one.sign('sign_in', ben);
  one.tap('sell', { sale: 'tea' });
  // An attempt has failed, and others follow.
  await expect.poll(() => one.lib.location.is_online()).toBe(false);
  one.device.change_network('up');
  await expect.poll(() => one.is_settled).toBe(true);
  one.stop();
  await server.close();
  expect(makers_in(store)).toEqual([{ name: 'tea', maker: waiters[0] }]);
  rmSync(folder, { recursive: true });
});
