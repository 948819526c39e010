/*
 * Checks the store by itself: versions and dates when the clock goes back, files read in ranges,
 * and what a reopened store keeps of uploads.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { open_store } from './store.ts';

afterEach(() => vi.useRealTimers());

test('once a clock that was ahead is right again, so are the dates, and versions go on rising', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const store = open_store();
  const write = (id: string) => {
    store.write([{ id, type: 'custom.order', changes: {} }]);
    const { version, data } = store.thing('live', id) ?? {};
    return { version: Number(version), date: Number(data?.['Created Date']) - Date.now() };
  };
  const now = Date.now();
  vi.setSystemTime(now + 24 * 60 * 60_000);
  const early = write('early');
  vi.setSystemTime(now);
  const late = write('late');
  // The faked clock stands still, so a right date differs by 0. The late write gets the early
  // version plus 1, which is a day ahead; as that is more than a minute, its dates come from the
  // clock instead.
  expect([early.date, late.date]).toEqual([0, 0]);
  expect(late.version).toBeGreaterThan(early.version);
});

test('a file is read to its end, whatever parts it has come in', async () => {
  const store = open_store();
  for (const part of ['', 'abc', '', 'def', '']) store.add_to_file('file', Buffer.from(part));
  const read = (...range: number[]) => new Response(store.file('file', ...range)).text();
  // The end of a range is left out: 2 to 4 of 'abcdef' gives 'cd'. Starting at 3 falls exactly on
  // the border between two parts.
  expect(await Promise.all([read(), read(2), read(2, 4), read(3)])).toEqual([
    'abcdef',
    'cdef',
    'cd',
    'def',
  ]);
  store.close();
});

test('half an upload takes no room once the server is back', () => {
  const folder = mkdtempSync(join(tmpdir(), 'store-'));
  const open = () => open_store(join(folder, 'things.sqlite'));
  const killed = open();
  for (const key of ['whole', 'whole half']) killed.add_to_file(key, Buffer.from('a'));
  killed.close();
  const store = open();
  // Both were added alike, so the key alone decides: the one that ends in " half" is gone when the
  // store opens again.
  expect([!!store.file('whole'), !!store.file('whole half')]).toEqual([true, false]);
  store.close();
  rmSync(folder, { recursive: true });
});
