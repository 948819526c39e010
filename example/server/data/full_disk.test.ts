/*
 * Checks what stays in the store when SQLite refuses to write, by setting limits on the open
 * connection instead of filling a real disk. One test sends a call through a whole server, the
 * other uses the store directly. Both let a write fail, lift the limit and do the same again.
 */
import { DatabaseSync } from 'node:sqlite';
import { expect, test, vi } from 'vitest';
import { call, open_server_world } from '../../../test/server_world.ts';
import { new_thing, tapped } from '../../../test/workflows.ts';
import { open_store } from './store.ts';

type Fill = (is_full: boolean, limit?: 'room' | 'rights') => void;

/** Gives what opens a store, and what takes its room or gives it back. */
function with_disk<T>(open: () => T): [opened: T, fill: Fill] {
  // The spy still runs the real exec and notes on which connection it was called. So open must
  // call exec, and first on the database that is to be limited.
  const exec = vi.spyOn(DatabaseSync.prototype, 'exec');
  const opened = open();
  const sqlite = exec.mock.contexts[0] as DatabaseSync;
  exec.mockRestore();
  const pages = () => Number(sqlite.prepare('PRAGMA page_count').get()?.page_count);
  const fill: Fill = (is_full, limit = 'room') => {
    // The present number of pages becomes the maximum: a file of 40 pages can't get a 41st, though
    // free room inside its pages can still be used.
    const pragma =
      limit === 'room'
        ? `max_page_count = ${is_full ? pages() : 2 ** 30}`
        : `query_only = ${is_full}`;
    sqlite.exec(`PRAGMA ${pragma}`);
  };
  return [opened, fill];
}

/**
 * 12 characters a thousand times make 12,000, so that storing them takes new pages.
 */
const long = 'a long line '.repeat(1000);
test('while the disk is full, a call is refused for now; when it comes again, it does all of it once', async () => {
  const text = (id: string, text_text: string) => new_thing('note', { text_text }, id);
  const [{ start, store }, fill] = with_disk(() =>
    open_server_world({
      user_types: { note: { fields: { text_text: { display: 'text', value: 'text' } } } },
      workflows: {
        note: tapped(text('first', 'short'), text('last', long)),
      },
    }),
  );
  const lengths = () =>
    store.things('live', 'custom.note').map(({ data }) => String(data?.text_text).length);
  const asked = call('note');
  fill(true);
  await expect(start([asked])).rejects.toMatchObject({ status: 503 });
  expect(lengths()).not.toContain(long.length);
  fill(false);
  // The very same call is sent again, not a new one, as a client would after a 503.
  const { outcomes } = await start([asked]);
  expect(outcomes).toMatchObject([{ outcome: 'success' }]);
  // Without a comparer numbers are sorted as text, 12000 before 5. Both sides are sorted alike, so
  // just the two lengths count, and a third note would fail.
  expect(lengths().sort()).toEqual([long.length, 5].sort());
});

test.each([
  ['is full', 'room'],
  ['can only be read', 'rights'],
] as const)(
  'of what is written together nothing stays when the disk %s, also where the failure was caught',
  (_, limit) => {
    const [store, fill] = with_disk(open_store);
    const write = (id: string, text = '') => store.write([{ id, type: 'note', changes: { text } }]);
    write('known');
    fill(true, limit);
    const both = () =>
      store.together(() => {
        write('known', 'changed');
        try {
          write('long', long);
        } catch {}
      });
    // The inner catch hides the failure from the callback, yet together must still throw and undo
    // the first write.
    expect(both).toThrow("can't be written");
    expect(store.thing('live', 'known')?.data).toMatchObject({ text: '' });
    fill(false, limit);
    both();
    expect(store.things('live', 'note').map(({ id }) => id)).toEqual(['known', 'long']);
  },
);
