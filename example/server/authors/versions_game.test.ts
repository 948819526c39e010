import { isDeepStrictEqual } from 'node:util';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { DAY_MS, MINUTE_MS } from '../../../src/constants/time.ts';
import { make_dice } from '../../../test/dice.ts';
import type { Definition } from '../../app/ship.ts';
import { translation_data } from '../../app/texts.ts';
import { number_of } from '../../app/version_number.ts';
import { open_store } from '../data/store.ts';
import { value_at } from './editor_places.ts';
import { editor_versions } from './editor_versions.ts';
import { app_versions } from './versions.ts';

/*
 * An owner changes his app in its file, or gets a newer runtime; its authors change it in the editor, and phones
 * sleep through versions. Whatever is sold has to cost what the phone has shown, no edit is lost, and only what
 * somebody has published is live, also when the server is killed right after its start. GAMES=2000 plays more games,
 * SEED=17 a single one.
 */

const GAMES = Number(process.env.GAMES ?? 60);
const FIRST = Number(process.env.SEED ?? 1);
const START = Date.now();
const { yes } = translation_data.en_us;

beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterAll(() => {
  vi.useRealTimers();
  translation_data.en_us.yes = yes;
});

type Prices = Record<'tea' | 'water', number>;
const GOODS = ['tea', 'water'] as const;
type Shop = Prices & { token: number };

const shop = ({ token, ...prices }: Shop): Definition => ({
  _id: 'shop',
  app_version: 'live',
  // Nobody has to raise it.
  last_change: 1,
  settings: { client_safe: { ...prices }, secure: { token } },
});
const with_edits = (before: Shop, edited: Shop, now: Shop): Shop => {
  const changed = GOODS.filter((one) => edited[one] !== before[one]);
  return { ...now, ...Object.fromEntries(changed.map((one) => [one, edited[one]])) };
};
const prices_in = ({ settings }: Definition) => (settings as { client_safe: Prices }).client_safe;

async function play(seed: number): Promise<unknown[]> {
  const dice = make_dice(seed);
  // Each game begins as it does alone.
  vi.setSystemTime(START);
  translation_data.en_us.yes = yes;
  const store = open_store();
  const wrong: unknown[] = [];
  const note_if = (is_wrong: boolean, ...what: unknown[]) => is_wrong && wrong.push(what);
  let last_price = 0;
  const new_price = () => ++last_price;

  let file: Shop = { tea: new_price(), water: new_price(), token: 1 };
  const files = [file];
  let live = file;
  let edited = file;
  /** On top of which the editor has the edits. */
  let edited_file: Shop | undefined;
  /** What both have changed since somebody has published. */
  let by_both: string[] = [];
  const start = () => {
    const versions = app_versions(store, shop(file));
    const own = {
      ...store,
      /** The editor takes a while to open. */
      is_opening: true,
      together<T>(write: () => T): T {
        if (own.is_opening) throw new Error('It is still to open');
        return store.together(write);
      },
    };
    return { versions, own, editor: editor_versions(own, versions) };
  };
  let server = start();
  const phones: { number: number; shown: Prices; unsent: [number: number, shown: Prices][] }[] = [];

  function start_with(next: Shop): void {
    if (isDeepStrictEqual(live, file)) live = next;
    file = next;
    server = start();
  }
  async function open_editor(): Promise<void> {
    server.own.is_opening = false;
    await server.editor.ready();
    const before = edited_file ?? file;
    const has_two = (one: keyof Shop) => ![edited[one], file[one]].includes(before[one]);
    if (edited_file) by_both.push(...GOODS.filter(has_two));
    edited = with_edits(before, edited_file ? edited : file, file);
    edited_file = file;
  }
  const place = (one: string) => ['settings', 'client_safe', one];
  async function edit(price: (one: keyof Prices) => number): Promise<void> {
    await open_editor();
    const one = dice.one_of(GOODS);
    edited = { ...edited, [one]: price(one) };
    server.editor.change('test', [{ path: place(one), data: edited[one] }]);
  }
  const moves: Array<() => void | Promise<void>> = [
    () => {
      files.push({ ...file, [dice.one_of(GOODS)]: new_price() });
      start_with(files.at(-1) as Shop);
    },
    () => start_with(dice.one_of(files)),
    () => start_with(file),
    () => start_with({ ...file, token: file.token + 1 }),
    () => {
      translation_data.en_us.yes += '!';
      start_with(file);
    },
    () => edit(new_price),
    () => edit((one) => file[one]),
    async () => {
      await open_editor();
      if (isDeepStrictEqual(edited, live)) return;
      const path = ['settings'];
      const data = value_at(server.editor.version('test').stored, path);
      server.editor.change('live', [{ path, data }]);
      live = edited;
      by_both = [];
    },
    // Somebody installs the app as it was built with the file.
    () => void phones.push({ number: number_of(shop(file)), shown: file, unsent: [] }),
    () => void vi.setSystemTime(Date.now() + dice.below(20) * DAY_MS),
  ];
  const on_phone = (phone: (typeof phones)[number]) => {
    phone.unsent.push([phone.number, phone.shown]);
    if (dice.happens(0.6)) return;
    for (const [number, shown] of phone.unsent.splice(0)) {
      try {
        const sold = prices_in(server.versions.running(String(number)));
        note_if(
          GOODS.some((one) => sold[one] !== shown[one]),
          'sold',
          sold,
          'and shown',
          shown,
        );
      } catch (error) {
        note_if(true, 'lost', shown, String(error));
      }
    }
    const { definition } = server.versions;
    if (Number(definition.last_change) === phone.number) return;
    server.versions.fetched();
    phone.number = Number(definition.last_change);
    phone.shown = { ...prices_in(definition) };
  };

  const seen = { test: 0, live: 0 };
  for (let move = 0; move < 40; move++) {
    vi.setSystemTime(Date.now() + MINUTE_MS);
    if (phones.length && dice.happens(0.5)) on_phone(dice.one_of(phones));
    else await dice.one_of(moves)();
    const { definition } = server.versions;
    const now = prices_in(definition);
    note_if(definition.last_change !== number_of(definition), 'phones lack new words');
    note_if(
      GOODS.some((one) => now[one] !== live[one]),
      'published',
      live,
      'and served',
      now,
    );
    if (dice.happens(0.7)) continue;
    await open_editor();
    const told = await server.editor.unpublished();
    const disputed = GOODS.filter((one) => by_both.includes(one) && edited[one] !== file[one]);
    const expected = { any: !isDeepStrictEqual(edited, live), disputed };
    note_if(!isDeepStrictEqual(told, expected), 'the start says', told, 'not', expected);
    for (const name of ['test', 'live'] as const) {
      const { stored, last_change } = server.editor.version(name);
      const expected = name === 'test' ? edited : live;
      const has = value_at(stored, ['settings', 'client_safe']) as Prices;
      note_if(
        GOODS.some((one) => has[one] !== expected[one]),
        name,
        'has',
        has,
        'not',
        expected,
      );
      note_if(last_change < seen[name], name, 'goes back to', last_change);
      seen[name] = last_change;
    }
  }
  store.close();
  return wrong;
}

test('after any game of owner, authors and phones nothing is lost, and all costs what was shown', async () => {
  const lost: unknown[] = [];
  for (let seed = FIRST; seed < FIRST + GAMES && lost.length < 5; seed++) {
    const wrong = await play(seed);
    if (wrong.length) lost.push({ seed, wrong: wrong.slice(0, 3) });
  }
  expect(lost).toEqual([]);
}, 3_600_000);
