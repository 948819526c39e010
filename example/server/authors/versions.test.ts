/*
 * Publishes small definitions that differ in their title, and asks which of them are still found
 * by the number that a phone names. Handing the same store to `app_versions` again stands for a
 * restart, and a faked Date lets weeks and a year go by. Other tests start with changed and
 * unchanged files, and with stores whose definitions have numbers of another kind.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { DAY_MS } from '../../../src/constants/time.ts';
import { numbered } from '../../app/version_number.ts';
import { open_store, type Store } from '../data/store.ts';
import { app_versions, change_of, type Versions } from './versions.ts';

const app = (title: number) => ({ _id: 'shop', app_version: 'live', title });
const name_of = (title: number) => change_of(numbered(app(title)));

function publish(versions: Versions, from: number, to = from, is_fetched = true): void {
  for (let title = from; title <= to; title++) {
    versions.publish(app(title));
    if (is_fetched) versions.fetched();
  }
}
/** By which of these versions phones may still run. */
const running = (versions: Versions, to: number) =>
  Array.from({ length: to }, (_, at) => at + 1).filter((title) => {
    try {
      return versions.running(name_of(title)).title === title;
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
  expect(() => versions.running(name_of(5))).toThrow('BAD_REVISION');
  // Only the last are at hand for all that looks through them.
  expect(versions.all()).toHaveLength(11);
  // Ten replaced ones, 4 and 31 to 39, and the newest fill the list, so 3 comes from its packed
  // text. Being the same object twice shows that it is unpacked once.
  expect(versions.running(name_of(3))).toBe(versions.running(name_of(3)));

  const restarted = app_versions(store, app(1));
  expect(restarted.definition).toMatchObject(app(40));
  expect(running(restarted, 40)).toEqual(fetched);
  vi.setSystemTime(Date.now() + 6 * DAY_MS);
  publish(restarted, 41);
  vi.setSystemTime(Date.now() + 2 * DAY_MS);
  expect(running(restarted, 41)).toEqual([...fetched, 41]);
  // 31 to 39 were replaced eight days ago and are put by. 40 was replaced two days ago, by 41,
  // which is within the week.
  expect(restarted.all().map(({ title }) => title)).toEqual([40, 41]);
  vi.setSystemTime(Date.now() + 366 * DAY_MS);
  publish(restarted, 42);
  // 40 is put by only as 42 is published, so its year begins then. Those put by a year earlier are
  // dropped, and 1 is found as the file of this start.
  expect(running(restarted, 42)).toEqual([1, 40, 41, 42]);
  // Phones are built with the first one to this day.
  expect(running(app_versions(store, app(43)), 43)).toEqual([1, 40, 41, 42, 43]);
});

test('to start with a changed file is to publish it, unless somebody has published something else', () => {
  const store = open_store();
  app_versions(store, app(1));
  const edited = app_versions(store, app(1));
  publish(edited, 2, 2, false);
  expect(app_versions(store, app(1)).definition).toMatchObject(app(2));
  expect(app_versions(store, app(3)).definition).toMatchObject(app(2));
  // Its owner has taken over what was published.
  expect(app_versions(store, app(2)).definition).toMatchObject(app(2));
  // The file of the last start and the newest are now the same, so nothing waits and this change
  // is published.
  const renewed = { ...app(2), settings: { secure: { token: 'renewed' } } };
  expect(app_versions(store, renewed).definition).toMatchObject(renewed);
});

test('to start with the same file publishes nothing, whatever has been served since', () => {
  const store = open_store();
  const other = { ...app(2), _id: 'other' };
  // `take_file` does not store the other file as the last one, so the next start compares app(1)
  // with app(1).
  app_versions(store, app(1)).take_file(other);
  expect(app_versions(store, app(1)).definition).toMatchObject(other);
});

test('a number tells nothing of what only the server has, and what somebody has typed is none', () => {
  const shop = { ...app(1), settings: { secure: { token: 'a' } } };
  const other = { last_change: 7, ...app(1), settings: { secure: { token: 'b' } } };
  expect(numbered(shop).last_change).toBe(numbered(other).last_change);
  expect(name_of(1)).not.toBe(name_of(2));
});

test('a store from before versions had numbers of their own still knows those of its phones', () => {
  const former = (title: number, last_change: number) => ({ ...app(title), last_change });
  const store = open_store();
  store.kept('shipped').put('app', former(1, 1));
  const versions = app_versions(store, app(1));
  // The stored file has another number than the one worked out for app(1), so the start puts it by
  // under "1".
  expect(versions.running('1').title).toBe(1);
  expect(versions.definition.last_change).toBe(numbered(app(1)).last_change);

  const edited = open_store();
  edited.kept('shipped').put('app', former(1, 1));
  const published = Date.now();
  edited.kept('version').put(String(published), { definition: former(2, 8), published });
  // The file is unchanged, but 8 is not the number worked out for the last version, so that is
  // published again with its new one.
  expect(app_versions(edited, app(1)).definition).toEqual(numbered(former(2, 8)));
  const changed = app_versions(edited, app(3));
  expect([changed.definition.title, changed.running('1').title]).toEqual([2, 1]);
});
