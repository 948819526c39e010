/*
 * Plays games in which two tills sell two kinds of goods, and checks that no sale is lost or
 * counted twice. The stored expressions and the view make one tap on the button both create a sale
 * and lower the stock. `play` rolls the moves and keeps its own list, `sold`, next to what the app
 * does. When all tills are back, the stock that both show and the sales that the server ends with
 * have to agree with that list.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from '@playwright/test';
import { is_creator } from '../../example/app/data.ts';
import { on_tap, type Stored, text, told_by, value } from '../../example/app/stored_forms.ts';
import { make_dice } from '../dice.ts';
import { open_game } from '../phone_game.ts';
import { PhoneUser } from '../phone_user.ts';
import { element, view } from '../views.ts';

/*
 * Tills sell the same goods at random while their networks come and go, apps are closed, and the server
 * fails, or ends and starts again. In the end each sale has to count once, on the server and on each phone.
 * GAMES=50 plays more of them, SEED=17 a single one.
 */

const GAMES = Number(process.env.GAMES ?? 2);
const FIRST = Number(process.env.SEED ?? 1);
const STOCK = 1000;

const goods = (...messages: Stored[]) => told_by('till', 'custom.goods_', ...messages);
const sale = told_by('till', 'custom.sale_');
const amount = told_by('till', 'custom.amount_');
/**
 * Numbers the entries by position: `{ name_text: sale, amount_number: amount }` becomes `{ 0: {
 * key: 'name_text', value: sale }, 1: { key: 'amount_number', value: amount } }`.
 */
const fields = (values: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(values).map(([key, value], at) => [at, { key, value }]));
const stock_left = value(
  'InjectedValue',
  {},
  { name: 'stock_number' },
  { name: 'minus', args: amount },
);
const in_stock = value(
  'Search',
  { type_to_find: 'custom.goods' },
  { name: 'stock_number' },
  { name: 'sum' },
);
const till = view(
  'till',
  {},
  {
    custom_states: {
      goods_: { display: 'goods', value: 'custom.goods' },
      sale_: { display: 'sale', value: 'text' },
      amount_: { display: 'amount', value: 'number' },
    },
    elements: [
      element('Button', 'sell', { text: 'Sell' }),
      element('Text', 'stock', { text: text('In stock: ', in_stock) }),
    ],
    workflows: [
      on_tap(
        'sell',
        [
          'NewThing',
          {
            thing_type: 'custom.sale',
            initial_values: fields({ name_text: sale, amount_number: amount }),
          },
        ],
        ['ChangeThing', { to_change: goods(), changes: fields({ stock_number: stock_left }) }],
      ),
    ],
  },
);
const number = { display: 'number', value: 'number' };
const name_text = { display: 'name', value: 'text' };
const everyone = { permissions: { view_all: true, search_for: true } };
// Who sells for the first time gets a name by it.
const seller = { ...everyone, display: 'Seller', condition: is_creator };
const user_types = {
  goods: { fields: { stock_number: number } },
  sale: { fields: { name_text, amount_number: number }, privacy_role: { everyone, seller } },
};

class Till extends PhoneUser {
  /**
   * `goods` is an id, looked up in this till's own database, so its app has to be open.
   */
  sell(goods: string, sale: string, amount: number): void {
    this.tap('sell', { goods: this.lib.db_instance().get(goods), sale, amount });
  }
  /**
   * Takes the latest such text. It is undefined while the app is closed, and polling then goes on.
   */
  get shown(): string | undefined {
    return this.phone?.texts.findLast((text) => text.startsWith('In stock'));
  }
}

/**
 * Never answers 0, which is fine as names differ by their move. '1.10' comes before '1.2', but
 * both lists are sorted alike.
 */
const by_name = ([one]: unknown[], [other]: unknown[]): number =>
  String(one) < String(other) ? -1 : 1;

async function play(seed: number): Promise<void> {
  const dice = make_dice(seed);
  const game = await open_game({ views: [till], user_types });
  const kinds = ['nails', 'screws'];
  game.server.write(
    kinds.map((id) => ({ id, type: 'custom.goods', changes: { stock_number: STOCK } })),
  );
  const tills = [0, 1].map(() => new Till(game.open_phone));
  await Promise.all(tills.map((one) => one.start()));

  // A till gives a sale up, and says so, when the server has failed in it alone eight times.
  let failures = 7;
  // Filled before the tap, so a sale is expected whatever happens to it afterwards.
  const sold: Array<[name: string, amount: number]> = [];
  for (let move = 0; move < 40; move++) {
    await pause(dice.below(80));
    const one = dice.one_of(tills);
    // Of 100 rolls, 70 sell, 15 change a network, 3 make the server fail, 8 switch an app and 4
    // restart the server.
    const kind = dice.below(100);
    if (kind < 70) {
      if (!one.phone) continue;
      sold.push([`${seed}.${move}`, dice.below(9) + 1]);
      one.sell(dice.one_of(kinds), ...(sold.at(-1) as (typeof sold)[0]));
    } else if (kind < 85) one.device.change_network(dice.one_of(['up', 'down', 'deaf']));
    else if (kind < 88) {
      // Spends from the seven failures of the whole game: with 2 left, a roll of 4 gives 2, and
      // later rolls give 0 and are skipped.
      const times = Math.min(dice.below(4) + 1, failures);
      failures -= times;
      if (times) game.server.misbehave({ path: '/workflow/start', status: 500, times });
    } else if (kind < 96) await one.switch_app();
    else await game.restart_server();
  }
  for (const one of tills) await one.come_back();

  // Sales of 4 and 9 leave 2000 - 13 = 1987. Forty moves sell 360 at most, so no goods run out.
  const left = STOCK * kinds.length - sold.reduce((sum, [, amount]) => sum + amount, 0);
  const shown = `In stock: ${left}`;
  await expect
    .poll(() => tills.map((one) => one.shown), { message: `SEED=${seed}`, timeout: 30_000 })
    .toEqual([shown, shown]);
  for (const one of tills) one.stop();
  const sales = await game.end('custom.sale');
  const known = sales.map(({ data }) => [data?.name_text, data?.amount_number]);
  // A lost or doubled sale changes the length of the list, a wrong amount its entries.
  expect(known.sort(by_name), `SEED=${seed}`).toEqual(sold.sort(by_name));
}

test('each sale counts once, whatever happens to phones, networks and the server', async () => {
  test.setTimeout(GAMES * 120_000);
  for (let seed = FIRST; seed < FIRST + GAMES; seed++) await play(seed);
});
