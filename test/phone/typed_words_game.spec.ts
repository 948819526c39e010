import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from '@playwright/test';
import { FRONTS, NOTES, open_charts } from '../charts.ts';
import { make_dice } from '../dice.ts';
import { expect, test } from '../fixtures.ts';
import { read } from '../page_data.ts';

/*
 * Somebody taps people and writes notes about them on a slow road, in groups that learn in five ways whom to show.
 * In the end each letter has to stand with the person whom he saw when he typed it, or had chosen.
 * GAMES=50 plays more of them, SEED=17 a single one: a phone, a web page and one of the older layout by turns.
 */

const { GAMES, SEED } = process.env;
/** In these somebody adds to words that wait for their person, or were for nobody, and to those of the last one. */
const seeds = GAMES || SEED ? range(Number(SEED ?? 1), Number(GAMES ?? 1)) : [16, 38, 93];

function range(first: number, count: number): number[] {
  return Array.from({ length: count }, (_, at) => first + at);
}

const people = ['ann', 'ben', 'cid', 'dan', 'eva', 'fay'];
/** Milliseconds. */
const SLOWEST = 600;

interface Letter {
  letter: string;
  field: string;
  /** Whom he had tapped last. A button that still works takes no second tap. */
  tapped: string | undefined;
  /** Whom the view named as chosen, and the group around the field. */
  chosen: string | undefined;
  seen: string | undefined;
  /** What stood in the field before. */
  words: string;
}

/** Of each person, by field. */
type Notes = Record<string, Record<string, string | null>>;

/** Types a letter into the field, if that has the focus: tells what its user has seen at that moment. */
const type = (page: Page, field: string, letter: string) =>
  page.evaluate(
    ([field = '', letter]) => {
      const node = document.activeElement as HTMLInputElement;
      if (node.placeholder !== field) return undefined;
      const words = node.value;
      document.execCommand('insertText', false, letter);
      const texts = [...document.querySelectorAll('*:not(:has(*))')].map((one) => one.textContent);
      const told = (what: string) =>
        texts.find((text) => text.startsWith(`${what}: `))?.split(': ')[1];
      return { chosen: told('Chosen'), seen: told(field), words };
    },
    [field, letter],
  );

const is_saved = `['all_sent_to_server', 'all_server_completed', 'all_changes_saved'].every((name) => Lib().workflow[name].is_turned())`;

for (const seed of seeds) {
  const front = FRONTS[seed % FRONTS.length] as (typeof FRONTS)[number];
  test(`each letter stands with the person for whom it was typed: ${front}, game ${seed}`, async ({
    page,
    server,
  }) => {
    const [dice, road] = [make_dice(seed), make_dice(-seed)];
    const some_notes = (name: string) =>
      Object.fromEntries(
        NOTES.filter(() => dice.happens(0.3)).map((field) => [`${field}_text`, `(${name})`]),
      );
    const known = Object.fromEntries(people.map((name) => [name, some_notes(name)]));
    await open_charts(page, server, front, known);
    await expect(page.getByText('Ward: ward')).toBeVisible();
    await page.route(/elasticsearch\/m?(get|search)$/, async (route) => {
      await pause(road.below(SLOWEST));
      await route.continue();
    });

    const typed: Letter[] = [];
    let tapped: string | undefined;
    let is_open = true;
    for (let move = 0; move < 30; move++) {
      const kind = dice.below(100);
      if (kind < 35) {
        tapped = dice.one_of(people);
        await page.getByText(`${tapped}!`).click();
      } else if (kind < 45) {
        await page.getByText(is_open ? 'Close!' : 'Open!').click();
        is_open = !is_open;
      } else if (is_open) {
        const field = dice.one_of(NOTES);
        await page.getByPlaceholder(field, { exact: true }).focus();
        await page.keyboard.press('End');
        for (let left = dice.below(12); left >= 0; left--) {
          const letter = String.fromCharCode(0x4e00 + typed.length);
          const found = await type(page, field, letter);
          if (!found) break;
          typed.push({ letter, field, tapped, ...found });
          await pause(dice.below(100));
        }
      } else await pause(dice.below(SLOWEST));
    }
    await page.unrouteAll({ behavior: 'wait' });
    await page.evaluate('document.activeElement.blur()');
    await expect.poll(() => page.evaluate(is_saved)).toBe(true);
    await page.reload();
    const notes = await read_notes(page);
    expect(judge(typed, notes), `SEED=${seed}`).toEqual({ wrong: [], lost: [] });
  });
}

function judge(typed: Letter[], notes: Notes) {
  const has = (name: string, field: string, words: string) =>
    !!notes[name]?.[field]?.includes(words);
  const wrong = typed.filter(({ letter, field, tapped, chosen, seen, words }) => {
    // Who adds to words means whoever has them, until the one whom he has chosen is in sight. Words for somebody
    // who is still looked for are let go when he is found.
    const parts: string[] = words.match(/\(\w+\)|[^()\w]/g) ?? [];
    const is_sought = typed.some((one) => !one.seen && parts.includes(one.letter));
    const may_add = seen !== chosen || is_sought;
    const is_meant = (name: string) =>
      [tapped, chosen, seen].includes(name) ||
      (may_add && parts.some((part) => has(name, field, part)));
    return (tapped || seen) && people.some((name) => has(name, field, letter) && !is_meant(name));
  });
  const lost = typed.filter(({ letter, field, seen, chosen }, at) => {
    const stands = people.some((name) => has(name, field, letter));
    if (stands || !chosen || seen !== chosen) return false;
    // What was typed for the same person when his note had yet to come took its place.
    const later = typed.slice(at).filter((one) => one.field === field && one.chosen === chosen);
    return later.every((one) => one.seen === chosen);
  });
  return { wrong, lost };
}

async function read_notes(page: Page): Promise<Notes> {
  const notes_of = `(id) => ${JSON.stringify(NOTES)}.map((field) => [field, db.get(id).child(field + '_text').get()])`;
  const all = `${JSON.stringify(people)}.map((id) => [id, Object.fromEntries((${notes_of})(id))])`;
  await expect.poll(() => read(page, all)).not.toBe('loading');
  return Object.fromEntries((await read(page, all)) as [string, Notes[string]][]);
}
