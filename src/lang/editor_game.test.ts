/*
 * Plays seeded games in which two editors and a server change one small tree while fake timers
 * stand in for a slow, failing network. The test runs one game after another and collects what
 * `play` reports as wrong. A game makes random moves, lets the traffic settle in fake time, and
 * then compares each editor's nodes, its earlier reads and its saved writes with the end state.
 * The dice made from the seed decide each value, delay and failure, so adding, dropping or moving
 * a draw changes the game that a seed stands for.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { own } from '@/u/shared/k_object';
import { value_at } from '../../example/server/authors/editor_places.ts';
import { make_dice } from '../../test/dice.ts';
import { type Editor, MemoryServer, open_browser } from '../../test/editor_world.ts';
import type { EditorNode } from './editor_json/node';

/*
 * Two editors change the same small app at random, on a network that is slow in any way it likes. In the
 * end both trees have to hold what the server holds. GAMES=5000 plays more of them, SEED=17 a single one.
 */

const GAMES = Number(process.env.GAMES ?? 40);
const FIRST = Number(process.env.SEED ?? 1);
/**
 * Milliseconds of fake time. Each wait is drawn below `2 * LENGTH / moves`: with 10 moves, below
 * 8000.
 */
const LENGTH = 40_000;

let browsers: Editor[];
beforeAll(() => void vi.useFakeTimers());
afterAll(() => void vi.useRealTimers());

type Dice = ReturnType<typeof make_dice>;

/**
 * So few keys make the two editors often meet at the same place; "0" and "2" reach into lists as
 * well as records.
 */
const KEYS = ['a', 'b', '0', '2', 'id', 'actions'];

function some_path(dice: Dice): string[] {
  const top = dice.one_of(['%p3', 'settings', 'user_types', 'x']);
  return [top, ...Array.from({ length: dice.below(4) }, () => dice.one_of(KEYS))];
}

function some_value(dice: Dice, depth = 0): unknown {
  // From depth 3 on only null, a number or a text can come, which ends the recursion.
  const kind = dice.below(depth > 2 ? 3 : 8);
  if (kind < 3) return [null, dice.below(5), `text ${dice.below(5)}`][kind];
  const items = Array.from({ length: dice.below(4) }, () => some_value(dice, depth + 1));
  if (kind === 3) return items;
  // A key drawn twice keeps the later item, so the record may have fewer members than `items`.
  return Object.fromEntries(items.map((item) => [dice.one_of(KEYS), item]));
}

/** Nulls are not there, and a list is a record of its places. */
const plain = (value: unknown): unknown =>
  typeof value === 'object' && value !== null
    ? Object.fromEntries(
        Object.entries(value)
          .filter(([, member]) => member != null)
          .map(([key, member]) => [key, plain(member)]),
      )
    : (value ?? null);

/** Where the tree differs from the server, or from itself. */
function differences(root: EditorNode, server: MemoryServer): unknown[] {
  const found: unknown[] = [];
  const visit = (node: EditorNode) => {
    const path = node.path_array();
    // A node that isn't ready is passed over, but its children are still visited below.
    if (node !== root && node.is_ready()) {
      const there = plain(value_at(server.version.stored, path));
      const here = plain(node.cache);
      if (JSON.stringify(sorted(here)) !== JSON.stringify(sorted(there))) {
        found.push([path.join('.'), here, there]);
      }
      const parent = node._parent;
      // Compares by identity: an equal copy in the parent's cache counts as a difference, while
      // null and absent are the same.
      if (parent?._has_value && (node.cache ?? null) !== (own(parent.cache, node.__name) ?? null)) {
        found.push([path.join('.'), 'is not what its parent holds']);
      }
    }
    for (const child of node.made_children()) visit(child);
  };
  visit(root);
  return found;
}
/**
 * Pairs instead of a record, so that the order in which keys were added doesn't count in the JSON
 * texts.
 */
const sorted = (value: unknown): unknown =>
  typeof value === 'object' && value !== null
    ? Object.entries(value)
        .sort(([a], [b]) => (a < b ? -1 : 1))
        .map(([key, member]) => [key, sorted(member)])
    : value;

async function play(seed: number): Promise<unknown[]> {
  const dice = make_dice(seed);
  const server = new MemoryServer(`game${seed}`, {
    settings: { a: { b: 1 } },
    x: [1, { a: 2 }, 3],
    '%p3': { a: { id: 'a', b: { a: 'text' } }, b: { id: 'b' } },
  });
  const slowness = dice.one_of([100, 1000, 10_000]);
  // With a slowness of 1000, a delay is usually drawn below 1000, and one time in ten below 3000.
  server.delay = () => dice.below(dice.happens(0.1) ? slowness * 3 : slowness);
  server.comes_by_key = () => dice.happens(0.2);
  server.fails = (what) => what === 'changes' && dice.happens(0.1);
  const trouble = dice.one_of([0, 0.1, 0.5]);
  server.write_ends = () =>
    dice.happens(trouble) ? dice.one_of(['lost', 'down', 'refused'] as const) : 'well';
  const roots = browsers.map((browser) => browser.open(server));
  const seen: unknown[][] = [];

  const notes: unknown[] = [];
  const moves = dice.below(60) + 1;
  for (let move = 0; move < moves; move++) {
    await vi.advanceTimersByTimeAsync(dice.below((2 * LENGTH) / moves));
    const at = dice.below(2);
    const root = roots[at] as EditorNode;
    const path = some_path(dice);
    const node = path.reduce((place, key) => place._child(key), root);
    if (dice.happens(0.2)) {
      notes.push(move);
      // `some_path` never leads to "notes", and each editor has its own key there, so the move's
      // number can be looked for among the writes at the end.
      root._child('notes')._child(`of ${at}`)._set(move);
    }
    // Of 100 draws, 70 write, 15 load, 5 read, 3 invalidate or pause, 5 change the server's side,
    // and 98 and 99 do nothing.
    const kind = dice.below(100);
    if (kind < 70) node._set(some_value(dice));
    else if (kind < 85) node.ensure_loading();
    else if (kind < 90) {
      // Filled in place by the function below; should it run again, the newer reads replace the
      // older ones.
      const reads: unknown[] = [node];
      seen.push(reads);
      browsers[at]?.core.autotop(() => {
        reads[1] = plain(node._raw());
        reads[2] = node.get();
        reads[3] = [...node._child_names()];
      });
    } else if (kind < 91) node.mark_invalid().callback(() => {});
    else if (kind < 92) root.mark_invalid().callback(() => {});
    else if (kind < 93) root.pause(dice.below(10_000) + 1);
    else if (kind < 96) {
      server.version.change([], { x: some_value(dice), settings: some_value(dice) });
      server.tell();
    } else if (kind < 98) {
      server.version.overwrite({ x: some_value(dice), '%p3': some_value(dice) });
      server.tell();
    }
  }
  await vi.advanceTimersByTimeAsync(600_000);
  // Trouble ends only after the first quiet stretch, so retries first run under it and then get
  // time to succeed.
  server.fails = () => false;
  server.write_ends = () => 'well';
  await vi.advanceTimersByTimeAsync(600_000);
  // Asked for again because `differences` skips nodes that aren't ready.
  for (const root of roots)
    for (const name of ['%p3', 'settings', 'x']) root._child(name).ensure_loading();
  await vi.advanceTimersByTimeAsync(600_000);

  const wrong = roots.flatMap((root, at) => differences(root, server).map((one) => [at, one]));
  for (const [given, raw, scalar, names] of seen) {
    const node = given as EditorNode;
    const now = [plain(node.cache), node.get(), node._child_names()];
    if (JSON.stringify(sorted([raw, scalar, names])) !== JSON.stringify(sorted(now))) {
      wrong.push([node._path(), 'was read as', raw, scalar, names, 'and is', ...now]);
    }
  }
  // A refused write counts too: the note has reached the server, which is all that is asked here.
  const saved = new Set([...server.written, ...server.refused].map(({ body }) => body));
  for (const note of notes) if (!saved.has(note)) wrong.push([note, 'was never saved']);
  for (const [at, { tree }] of browsers.entries()) {
    if (!tree.get_stable_list().is_turned()) wrong.push([at, 'is not stable']);
    if (!tree.unsaved_writes.is_turned()) wrong.push([at, 'has not saved']);
  }
  return wrong;
}

test('after any game of edits both editors hold what the server holds', async () => {
  const lost: unknown[] = [];
  for (let seed = FIRST; seed < FIRST + GAMES; seed++) {
    // What older games have left behind would have to be played on.
    if ((seed - FIRST) % 100 === 0) {
      vi.clearAllTimers();
      browsers = [await open_browser(), await open_browser()];
    }
    const wrong = await play(seed);
    if (wrong.length) lost.push({ seed, wrong: wrong.slice(0, 3) });
    // Stops at the sixth game that went wrong, each told with its seed and at most three findings.
    if (lost.length > 5) break;
  }
  expect(lost).toEqual([]);
}, 3_600_000);
