/*
 * Checks that the upload queue sends one upload at a time for each plugin and reuses known
 * addresses. Both uploaders are replaced by mocks that only note what has begun, so a test decides
 * when and how each upload ends.
 */
import '@/mobile/prelude';
import { beforeEach, expect, test, vi } from 'vitest';

type Finish = (outcome?: string | Error | null) => void;
/** Uploads that have begun, in their order; each ends when the test says so. */
const begun: Array<{ name: string; succeed: Finish; fail: Finish }> = [];
vi.mock('@/core/presigned_uploader', () => ({
  upload_file: ({ name }: File, ...[, , succeed, , fail]: Finish[]) =>
    begun.push({ name, succeed: succeed as Finish, fail: fail as Finish }),
}));
vi.mock('@/core/widgets', () => ({
  upload_file: async ({ name }: File, ...[, , succeed, , fail]: Finish[]) =>
    void begun.push({ name, succeed: succeed as Finish, fail: fail as Finish }),
}));

import { add_upload } from './upload_queue';

// Only the notes are cleared; the queue module keeps its addresses between tests, which is why the
// tests use different plugin names.
beforeEach(() => void begun.splice(0));

const instance = {} as never;
const file = (name: string, size: number, lastModified = 0) =>
  ({ name, size, lastModified }) as File;

test('uploads of a plugin go one after another, whatever becomes of each', () => {
  const told: unknown[] = [];
  const callback = (error: unknown, address?: unknown) => told.push(error ?? address);
  for (const file_name of ['a', 'b', 'c']) {
    add_upload('stars', { file_name, contents: 'text', callback });
  }
  add_upload('others', { file_name: 'd', contents: 'text', callback });
  // The second plugin has a queue of its own, so d begins while b and c still wait behind a.
  expect(begun.map(({ name }) => name)).toEqual(['a', 'd']);
  const failure = new Error('full');
  begun[0]?.fail(failure);
  // The failure of a started b as the third upload; its null address isn't remembered, but c still
  // follows.
  begun[2]?.succeed(null);
  begun[3]?.succeed('//c');
  expect(told).toEqual([failure, null, '//c']);
  // It is there already.
  add_upload('stars', { file_name: 'c', contents: 'text', callback });
  expect([told.at(-1), begun.length]).toEqual(['//c', 4]);
});

test('two files are one only when name, size and time say so', () => {
  const files = [file('image.jpg', 1), file('image.jpg', 1), file('b_c', 1, 5), file('b', 1, 5)];
  const told: unknown[] = [];
  let count = 0;
  for (const one of [...files, file('b_c', 1, 5), file('b_c', 2, 5)]) {
    add_upload('pictures', {
      instance,
      file: one,
      callback: (_, address) => told.push(address),
    });
    // For a known file nothing has begun, so the optional call is skipped together with its
    // argument, and the count stays at 4 until the last file gets //5.
    begun.shift()?.succeed(`//${++count}`);
  }
  expect(told).toEqual(['//1', '//2', '//3', '//4', '//3', '//5']);
});
