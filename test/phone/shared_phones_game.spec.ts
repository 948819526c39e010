/*
 * Plays random games with two simulated phones against a server, and fixed stories with one, then
 * checks the sales that the server has stored. A seed decides the moves of a game: selling,
 * signing in or out, changing the network, switching the app or restarting the server. Before each
 * sale of a game the expected seller is noted, or left open while a sign-in is under way. At the
 * end the phones are brought back, have to settle and are stopped, and only then are the stored
 * sales read and compared with the notes.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from '@playwright/test';
import { is_creator } from '../../example/app/data.ts';
import { on_tap, told_by } from '../../example/app/stored_forms.ts';
import type { Thing } from '../../example/server/data/store.ts';
import { referred_id } from '../../example/server/references.ts';
import { make_dice } from '../dice.ts';
import { open_game } from '../phone_game.ts';
import { PhoneUser } from '../phone_user.ts';
import { element, view } from '../views.ts';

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
    elements: [
      ...['sell', 'sign_up', 'sign_in', 'type_in', 'sign_out', 'end_shift'].map((id) =>
        element('Button', id, { text: id }),
      ),
      element('Input', 'password', { content_format: 'password' }),
    ],
    workflows: [
      on_tap('sell', ['NewThing', { thing_type: 'custom.sale', initial_values: fields }]),
      on_tap('sign_up', ['SignUp', login]),
      on_tap('sign_in', ['LogIn', { ...login, stay_logged_in: true }]),
      on_tap('type_in', ['LogIn', { ...login, password: told_by('password', 'get_data') }]),
      on_tap('sign_out', ['LogOut']),
      on_tap('end_shift', ['NewThing', { thing_type: 'custom.shift' }], ['LogOut']),
    ],
  },
);
const everyone = { permissions: { view_all: true, search_for: true } };
const seller = { ...everyone, display: 'Seller', condition: is_creator };
const user_types = {
  shift: { privacy_role: { everyone } },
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
    // Set before the tap, so that a sale right behind it counts as uncertain.
    this.is_signing = true;
    this.tap(way, { email });
  }
  /** With a password, which no device keeps. */
  type_in(email: string): void {
    const password = this.lib.native_bridge.currentView.find_instance_by_id_no_retry('password');
    password.message('user_change', 'correct horse');
    this.tap('type_in', { email });
  }
  /** Who is signed in, as far as the phone knows. */
  get user(): string {
    return this.lib.current_user()._id();
  }
  /** Whose a sale has to be, where that is certain. */
  get seller(): string | undefined {
    // Reading this also clears the mark, once nothing is unsaved or on its way. Until then the
    // server may hear of the sign-in before or after a sale, and undefined says that either owner
    // will do.
    if (this.is_settled) this.is_signing = false;
    return this.is_signing ? undefined : this.user;
  }
  get is_settled(): boolean {
    const { workflow, location } = this.lib;
    return workflow.all_changes_saved.is_turned() && location.open_requests.is_turned();
  }
}

const app = { views: [bar], user_types };

/** Who has made each sale, by its name. */
const makers_of = (sales: Thing[]) =>
  sales.map(({ data }) => ({
    name: String(data?.name_text),
    maker: referred_id(data?.['Created By']) ?? '',
  }));

async function play(seed: number): Promise<void> {
  const dice = make_dice(seed);
  const game = await open_game(app);
  const phones = EMAILS.map(() => new Waiter(game.open_phone));
  const waiters = new Set<string>();
  // One after the other, each phone gets its own account, and the set collects their ids. They
  // later tell a waiter from somebody who has not signed in.
  for (const [at, one] of phones.entries()) {
    await one.start();
    one.sign('sign_up', EMAILS[at] ?? '');
    await expect.poll(() => one.user).not.toBe('no_user');
    waiters.add(one.user);
  }

  const sold = new Map<string, string | undefined>();
  for (let move = 0; move < 50; move++) {
    await pause(dice.below(80));
    const one = dice.one_of(phones);
    // Out of a hundred, 0 to 54 sells, 55 to 74 signs in or out, 75 to 88 changes the network, 89
    // to 96 switches the app and 97 to 99 restarts the server. A 60, for example, is a sign-in or
    // a sign-out.
    const kind = dice.below(100);
    if (kind < 75) {
      if (!one.phone) continue;
      // A move sells at most once, so seed 9 and move 12 give the unique name 9.12, and a sale
      // stored twice is seen by its name.
      const sale = `${seed}.${move}`;
      if (kind < 55) {
        // Noted before the tap, as the sale itself leaves the phone unsettled, and a finished
        // sign-in would then still look open.
        sold.set(sale, one.seller);
        one.tap('sell', { sale });
      } else {
        // A waiter who is signed in signs out for three of the four values, and otherwise signs in
        // on top, perhaps as the other one. With nobody signed in it is a sign-in.
        const stays = waiters.has(one.user) && dice.below(4) > 0;
        one.sign(stays ? 'sign_out' : 'sign_in', dice.one_of(EMAILS));
      }
    } else if (kind < 89) one.device.change_network(dice.one_of(['up', 'up', 'down', 'deaf']));
    else if (kind < 97) await one.switch_app();
    else await game.restart_server();
  }
  // Phones that are away or offline have to return first, or their waiting sales would be missing
  // from the count.
  for (const one of phones) await one.come_back();
  await expect
    .poll(() => phones.map((one) => one.is_settled), { message: `SEED=${seed}` })
    .toEqual([true, true]);
  for (const one of phones) one.stop();

  const made = makers_of(await game.end('custom.sale'));
  expect(made.map(({ name }) => name).sort(), `SEED=${seed}`).toEqual([...sold.keys()].sort());
  const not_his = made.filter(({ name, maker }) => {
    // An open seller is passed over. If Ann sold it, the maker has to be Ann; if somebody without
    // an account did, the maker may have another id but must be neither Ann nor Ben.
    const seller = sold.get(name);
    return seller && (waiters.has(seller) ? maker !== seller : waiters.has(maker));
  });
  expect(not_his, `SEED=${seed}`).toEqual([]);
}

test('each sale is there once, whoever has the phone, and is his who has made it', async () => {
  test.setTimeout(GAMES * 120_000);
  for (let seed = FIRST; seed < FIRST + GAMES; seed++) await play(seed);
});

const [ANN = '', BEN = ''] = EMAILS;

/** Ann has the phone, and sells a tea at last. */
const stories: Array<[story: string, seller: 'Ann' | 'Ben', play: (one: Waiter) => unknown]> = [
  [
    'behind a sign-in whose answer was lost',
    'Ben',
    async (one) => {
      one.device.change_network('deaf');
      one.tap('sign_in', { email: BEN });
      one.tap('sell', { sale: 'tea' });
      // An attempt has failed, and others follow.
      await expect.poll(() => one.lib.location.is_online()).toBe(false);
    },
  ],
  [
    'behind such a sign-in before the app was closed',
    'Ben',
    async (one) => {
      one.device.change_network('deaf');
      one.tap('sign_in', { email: BEN });
      one.tap('sell', { sale: 'tea' });
      await one.switch_app();
    },
  ],
  [
    'behind a sign-in that waits for what she has sold',
    'Ben',
    (one) => {
      one.device.change_network('down');
      // With the network down, these three taps wait on the phone. The tea comes behind the
      // sign-in and so has to be Ben's, though Ann is still the one the server knows.
      one.tap('sell', { sale: 'coffee' });
      one.tap('sign_in', { email: BEN });
      one.tap('sell', { sale: 'tea' });
    },
  ],
  [
    'behind her sign-out without a connection',
    'Ann',
    async (one) => {
      one.device.change_network('down');
      one.tap('sign_out');
      one.tap('sell', { sale: 'tea' });
      await one.switch_app();
    },
  ],
  [
    'behind the end of her shift without a connection',
    'Ann',
    async (one) => {
      one.device.change_network('down');
      one.tap('end_shift');
      await expect.poll(() => one.lib.location.is_online()).toBe(false);
      one.tap('sell', { sale: 'tea' });
    },
  ],
];

/** Ann and Ben have accounts, and she is signed in. */
async function open_bar() {
  const game = await open_game(app);
  const one = new Waiter(game.open_phone);
  await one.start();
  const ids: Record<string, string> = {};
  // The order counts: Ann signs up last, so she is the one signed in when a story begins.
  for (const [name, email] of Object.entries({ Ben: BEN, Ann: ANN })) {
    const before = one.user;
    one.tap('sign_up', { email });
    await expect.poll(() => one.user).not.toBe(before);
    await expect.poll(() => one.is_settled).toBe(true);
    ids[name] = one.user;
  }
  const end = async () => {
    await one.come_back();
    await expect.poll(() => one.is_settled).toBe(true);
    one.stop();
    // Only the tea is judged; one story sells a coffee as well.
    return makers_of(await game.end('custom.sale')).filter(({ name }) => name === 'tea');
  };
  return { one, ids, end };
}

for (const [story, seller, play] of stories) {
  test(`what is sold ${story} is ${seller}'s`, async () => {
    const { one, ids, end } = await open_bar();
    await play(one);
    expect(await end()).toEqual([{ name: 'tea', maker: ids[seller] }]);
  });
}

for (const tap of ['sell', 'end_shift']) {
  test(`"${tap}" behind a typed password, whose answer the app has not lived to hear, is refused with a word`, async () => {
    const { one, end } = await open_bar();
    const told: string[] = [];
    // Takes the place of the native alert, so that its words can be read here.
    one.device.own.DialogManagerAndroid = {
      showAlert: ({ title = '', message = '' }) => told.push(title + message),
    };
    one.device.change_network('deaf');
    // Once the app is closed the typed password is gone, so the sign-in cannot be sent again, and
    // what was tapped behind it has no certain owner.
    one.type_in(BEN);
    one.tap(tap, { sale: 'tea' });
    await one.switch_app();
    await one.come_back();
    await expect.poll(() => told).toEqual([expect.stringContaining('was not saved')]);
    expect(await end()).toEqual([]);
  });
}

test('who signs out behind a typed password is signed out, though the app was closed', async () => {
  const { one, ids, end } = await open_bar();
  one.device.change_network('down');
  one.type_in(BEN);
  one.tap('sign_out');
  await one.switch_app();
  await one.come_back();
  // The sign-out has to hold although the typed sign-in before it is lost; the tea sold next is to
  // belong to neither account.
  await expect.poll(() => one.user).not.toBe(ids.Ann);
  one.tap('sell', { sale: 'tea' });
  const [tea] = await end();
  expect(Object.values(ids)).not.toContain(tea?.maker);
});
