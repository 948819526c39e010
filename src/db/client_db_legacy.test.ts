/*
 * Lets autoruns read a range from a legacy ClientDB whose query is replaced by a list as long as a
 * box says. Each run adds its outcome to a shared array, which shows who ran again and what they
 * got.
 */
import '@/mobile/prelude';
import { beforeEach, expect, test, vi } from 'vitest';
import * as logger from '@/logger';
import { autorun, Box, wait_for_updates } from '@/u/shared/async/autorun_legacy';
import { ClientDB } from './client_db_legacy';

vi.spyOn(logger, 'log').mockReturnValue();
vi.spyOn(console, 'error').mockReturnValue();

const settled = async () => {
  // A changed range is worked out again from a setTimeout, so timers must fire before updates are
  // awaited.
  await new Promise((resolve) => setTimeout(resolve, 5));
  await new Promise<void>((resolve) => wait_for_updates(resolve));
};
const length = Box(2);
let db: ClientDB;
let seen: string[];
/** What a view shows of a list, which is as long as the box says. */
const read = () => {
  try {
    seen.push(db.execute_with_dependency({ t: 'Books' }, 0, 3).join());
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
    seen.push(error.message);
  }
};

beforeEach(async () => {
  length(2);
  await settled();
  seen = [];
  db = new ClientDB(undefined, 'shop', 'test', false);
  db.execute_query = vi.fn(() => Array.from(Array(length()).keys()).slice(0, 3));
});

test('a range is worked out once for all readers, who hear of other results only', async () => {
  const readers = [autorun(read), autorun(read)];
  for (const next of [3, 4, 1]) {
    length(next);
    await settled();
  }
  // From 3 to 4 the cut list stays 0,1,2, so no reader runs. The query still does: four calls, for
  // lengths 2, 3, 4 and 1.
  expect(seen).toEqual(['0,1', '0,1', '0,1,2', '0,1,2', '0', '0']);
  expect(db.execute_query).toHaveBeenCalledTimes(4);

  for (const reader of readers) reader.destroy();
  length(2);
  await settled();
  expect([db.result_dependency_cache.size, vi.mocked(db.execute_query).mock.calls.length]).toEqual([
    0, 4,
  ]);
});

test('readers go on following a range that has failed for a while', async () => {
  const reader = autorun(read);
  // Array(-1) throws, but the failed result still registers its dependency, so the change to 1
  // reaches the reader.
  for (const next of [-1, 1]) {
    length(next);
    await settled();
  }
  reader.destroy();
  expect(seen).toEqual(['0,1', 'Invalid array length', '0']);
});
