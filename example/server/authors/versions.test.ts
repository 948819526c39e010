import { afterEach, expect, test, vi } from 'vitest';
import { open_store, type Store } from '../data/store.ts';
import { app_versions, change_of, type Versions } from './versions.ts';

const app = (last_change: number, _id = 'shop') => ({ _id, app_version: 'live', last_change });
const DAY = 24 * 60 * 60_000;

function publish(versions: Versions, from: number, to = from, is_fetched = true): void {
  for (let change = from; change <= to; change++) {
    versions.publish(app(change));
    if (is_fetched) versions.fetched();
  }
}
/** By which of these versions phones may still run. */
const running = (versions: Versions, to: number) =>
  Array.from({ length: to }, (_, at) => at + 1).filter((change) => {
    try {
      return versions.running(String(change)).last_change === change;
    } catch {
      return false;
    }
  });

afterEach(() => vi.useRealTimers());

test('versions that phones have run are kept for a year, and the one that shipped for good', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const store: Store = open_store();
  const versions = app_versions(store, app(1));
  publish(versions, 2, 4);
  // An author tries much that no phone ever sees.
  publish(versions, 5, 30, false);
  expect(running(versions, 30)).toEqual([1, 2, 3, 4, 30]);
  publish(versions, 31, 40);
  const fetched = [1, 2, 3, 4, 31, 32, 33, 34, 35, 36, 37, 38, 39, 40];
  expect(running(versions, 40)).toEqual(fetched);
  expect(() => versions.running('5')).toThrow('BAD_REVISION');
  // Only the last are at hand for all that looks through them.
  expect(versions.all()).toHaveLength(12);
  expect(versions.running('3')).toBe(versions.running('3'));

  const restarted = app_versions(store, app(1));
  expect(restarted.definition).toEqual(app(40));
  expect(running(restarted, 40)).toEqual(fetched);
  vi.setSystemTime(Date.now() + 6 * DAY);
  publish(restarted, 41);
  vi.setSystemTime(Date.now() + 2 * DAY);
  expect(running(restarted, 41)).toEqual([...fetched, 41]);
  expect(restarted.all().map(change_of)).toEqual(['1', '40', '41']);
  vi.setSystemTime(Date.now() + 366 * DAY);
  publish(restarted, 42);
  expect(running(restarted, 42)).toEqual([1, 40, 41, 42]);
});

test('a web page runs its own app, also when a view of another has the same id', () => {
  const versions = app_versions(open_store(), {
    ...app(1, 'library'),
    mobile_views: { home: { id: 'home', name: 'Home' } },
  });
  versions.publish({ ...app(1), pages: { home: { id: 'home', name: 'index' } } });
  expect(versions.running('1', 'home')._id).toBe('shop');
});

test('phones of the app that the server was started with before go on', () => {
  const store = open_store();
  app_versions(store, app(1));
  app_versions(store, app(2));
  const versions = app_versions(store, app(2));
  expect(versions.definition).toEqual(app(2));
  expect(running(versions, 3)).toEqual([1, 2]);
});
