/*
 * Drives the editor's undo and redo against a server kept in memory, with a colleague's changes
 * arriving between the author's own. `open` loads the editor, hands it `note` so that writes land
 * in the undo steps, and gives back `place` to read and `write` to edit. A colleague's change
 * takes two calls, `server.version.change` and then `server.tell`. The long waits on the fake
 * clock let both sides catch up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { EditorNode } from '@/lang/editor_json/node';
import { make_dice } from '../../../test/dice.ts';
import { MemoryServer, open_browser } from '../../../test/editor_world.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function open(stored: object) {
  const editor = await open_browser();
  await import('@/lang/lang');
  const steps = await import('./undo.ts');
  Object.assign(editor.lib.undostack, { note: steps.note });
  const server = new MemoryServer('shop', stored);
  const root = editor.open(server);
  await vi.advanceTimersByTimeAsync(5000);
  const place = (path: string) => root.by_path(path) as EditorNode;
  const write = async (path: string, value: unknown) => {
    place(path)._set(value);
    // `note` closes its step in a timeout, which the fake clock runs here. Without this wait two
    // writes in a row would be one step, and one undo would take back both.
    await vi.advanceTimersByTimeAsync(10);
  };
  return { ...steps, server, place, write };
}

test('an author takes back what he has done, but for what a colleague has changed since', async () => {
  const { server, place, write, undo, redo, can_undo, can_redo } = await open({
    settings: { title: 'a', colour: 'red' },
  });
  await write('settings', { title: 'b', colour: 'blue', size: 2 });
  await write('settings.title', 'c');
  await vi.advanceTimersByTimeAsync(20_000);
  server.version.change(['settings', 'colour'], 'green');
  server.tell();
  await vi.advanceTimersByTimeAsync(20_000);
  undo();
  expect(place('settings').cache).toEqual({ title: 'b', colour: 'green', size: 2 });
  // This step had made title b, colour blue and size 2. The title is still b and goes back to a,
  // the size was not there before and goes, but the colour is no longer blue, so green stays.
  undo();
  expect(place('settings').cache).toEqual({ title: 'a', colour: 'green' });
  expect([can_undo(), can_redo()]).toEqual([false, true]);
  redo();
  redo();
  expect(place('settings').cache).toEqual({ title: 'c', colour: 'green', size: 2 });
  undo();
  await write('settings.size', 3);
  expect(can_redo()).toBe(false);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(server.version.stored).toMatchObject({ settings: place('settings').cache });
});

test('an author hears when a colleague writes over his words', async () => {
  const { server, place, write, undo } = await open({ settings: { title: 'a', size: 1 } });
  const { overwritten } = await import('./overwritten.ts');
  await write('settings.size', 2);
  for (const title of ['b', 'c']) await write('settings.title', title);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(overwritten()).toBe('');
  server.version.change(['settings', 'title'], 'd');
  server.tell();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(overwritten()).toBe('A colleague has changed “title”, where you wrote “c”');
  // The last step made the title c, but d stands there now, so nothing is restored and the message
  // comes instead. Undo does not go on to the older step: the size stays 2.
  undo();
  expect(place('settings').cache).toEqual({ title: 'd', size: 2 });
  expect(overwritten()).toBe('A colleague has changed since what you would take back');
});

test.each([0, 5000])(
  'an author hears that a colleague has cut what he was writing in, %s ms later',
  async (delay) => {
    const { server, place, write } = await open({ pages: { a: { id: 'a', title: 'A' } } });
    const { overwritten } = await import('./overwritten.ts');
    place('pages.a').ensure_loading();
    await vi.advanceTimersByTimeAsync(1000);
    await write('pages.a.title', 'mine');
    await vi.advanceTimersByTimeAsync(delay);
    server.version.change(['pages', 'a'], null);
    server.tell();
    await vi.advanceTimersByTimeAsync(20_000);
    expect(overwritten()).toBe('A colleague has changed “title”, where you wrote “mine”');
  },
);

test('what was deleted comes back whole, also when a colleague was at work on a part of it', async () => {
  const { server, place, write, undo } = await open({ pages: { a: { id: 'a', name: 'A' } } });
  await write('pages.a', null);
  await vi.advanceTimersByTimeAsync(20_000);
  server.version.change(['pages', 'a', 'title'], 'Hello');
  server.tell();
  await vi.advanceTimersByTimeAsync(20_000);
  // The deletion made null, but a record with only a title is there now, so the parts are compared
  // one by one. The id and name are still missing and come back; the title was not in what was
  // deleted and is left alone.
  undo();
  expect(place('pages.a').cache).toEqual({ id: 'a', name: 'A', title: 'Hello' });
});

test('a deleted step of a workflow comes back to its place, whatever a colleague has made of the others', async () => {
  const [a, b] = [
    { id: 'a', text: 'old' },
    { id: 'b', text: 'old' },
  ];
  const { server, place, write, undo } = await open({ api: { pay: { actions: { 0: a, 1: b } } } });
  const { overwritten } = await import('./overwritten.ts');
  const edited = (text: string, ...before: object[]) => {
    // Spreading an array into an object makes its indexes the keys: `edited('new')` puts b at 0,
    // `edited('theirs', a)` puts a at 0 and b at 1.
    server.version.change(['api', 'pay', 'actions'], { ...[...before, { ...b, text }] });
    server.tell();
    return vi.advanceTimersByTimeAsync(20_000);
  };
  await write('api.pay.actions', { 0: b });
  await vi.advanceTimersByTimeAsync(20_000);
  await edited('new');
  undo();
  expect(place('api.pay.actions').cache).toEqual({ 0: a, 1: { ...b, text: 'new' } });
  await write('api.pay.actions.1.text', 'mine');
  await vi.advanceTimersByTimeAsync(20_000);
  expect(server.written.at(-1)).toMatchObject({
    path_array: ['api', 'pay', 'actions', '1', 'text'],
    steps_before: { 0: a, 1: { ...b, text: 'new' } },
  });
  // Now c stands at 1 and b at 2, still with the author's text. Nothing of his is overwritten,
  // though the place he wrote to holds another step.
  await edited('mine', a, { id: 'c' });
  expect(overwritten()).toBe('');
  await edited('theirs', a);
  expect(overwritten()).toBe('A colleague has changed “text”, where you wrote “mine”');
});

// The last ones go on while the server tells of the first.
test.each([2, 7])(
  'any chain of edits can be undone to its beginning and done again to its end (%s)',
  async (seed) => {
    const dice = make_dice(seed);
    const { place, write, undo, redo } = await open({ settings: { a: { b: 1 }, c: 'text' } });
    const now = () => JSON.stringify(place('settings').cache, (_, value) => sorted(value));
    const chain = [now()];
    while (chain.length < 300) {
      const path = [
        'settings',
        ...Array.from({ length: dice.below(3) + 1 }, () => dice.one_of(KEYS)),
      ];
      await write(path.join('.'), dice.one_of([null, 1, 'text', { a: 2 }, { b: { c: 3 } }]));
      // A write may change nothing, such as null where nothing is. It adds no state to the chain,
      // because one undo has to pass over a step without effect.
      if (now() !== chain.at(-1)) chain.push(now());
    }
    for (const state of chain.slice(0, -1).reverse()) {
      undo();
      expect(now()).toBe(state);
    }
    for (const state of chain.slice(1)) {
      redo();
      expect(now()).toBe(state);
    }
  },
);

const KEYS = ['a', 'b', 'c'];

/**
 * As the replacer of `JSON.stringify` it gets nested values too, so {b: 1, a: 2} and {a: 2, b: 1}
 * give the same text at any depth.
 */
const sorted = (value: unknown) =>
  typeof value === 'object' && value !== null
    ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
    : value;
