/*
 * Runs members of the default library inside a small fake shop app. Before each test the creator
 * is registered again and a new lib, with a few members replaced, becomes the global one, because
 * the code under test finds the running app through or_throw(). The fakes read user and setting
 * when they are called, so a test steers them by assigning those variables.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { NO_USER } from '@/constants/db';
import { extend, type LibObject, set_global_lib } from '@/lib';
import { autorun } from '@/u/shared/async/autorun';
import { require_date_library } from '@/u/shared/dates';
import { register } from './default_lib';
import { DefaultLib } from './lib_factory';

/**
 * Takes the listener that current_timezone hands over, so that a test can play the visibility
 * change by hand.
 */
let come_back = (_is_visible: boolean) => {};
vi.mock('@/platform/visibility', () => ({
  on_visibility_change(listener: typeof come_back) {
    come_back = listener;
  },
}));

let lib: LibObject;
let user: { _id(): string } | undefined;
let setting: unknown = null;

beforeEach(() => {
  register();
  lib = {
    ...DefaultLib.get(),
    appname: () => 'shop',
    app_version: () => 'live',
    app: () => ({ get_public_setting: () => setting }),
    current_user: () => user,
  } as never;
  set_global_lib(lib);
});

test('the version of the app is the one that it shipped with, else the one in its settings', () => {
  expect(lib.kestro_version()).toBe(0);
  setting = '12';
  expect(lib.kestro_version()).toBe(12);
  expect(lib.rv().date_code).toBeDefined();
  // The global is looked at before the setting, so 30 wins although the setting still says '12'.
  globalThis.kestro_version = 30;
  expect(lib.kestro_version()).toBe(30);
});

test('a user stays in one bucket of an experiment, and users spread over all of them', () => {
  expect(lib.experiment('colours', 2)).toBe(-1);
  user = { _id: () => NO_USER };
  expect(lib.experiment('colours', 2)).toBe(-1);
  const buckets = Array.from({ length: 50 }, (_, id) => {
    user = { _id: () => String(id) };
    // The generator is seeded with name and id, such as 'colours7', so a repeated call draws the
    // same number. Times 3 and rounded down, the draw gives 0, 1 or 2.
    expect(lib.experiment('colours', 3)).toBe(lib.experiment('colours', 3));
    return lib.experiment('colours', 3);
  });
  expect(new Set(buckets)).toEqual(new Set([0, 1, 2]));
});

test('an app is named with what is given, and completed by the app that runs', () => {
  expect(lib.app_indicator('blog', 'test')).toEqual({
    appname: 'blog',
    app_version: 'test',
    temp_db: null,
  });
  const given = { app_version: 'test' };
  // The record is completed in place and handed back. Its 'test' stays; the missing name comes
  // from the extended lib, 'blog' instead of 'shop'.
  expect(extend({ appname: 'blog' }, () => lib.app_indicator(given))).toBe(given);
  expect(given).toEqual({ appname: 'blog', app_version: 'test', temp_db: null });
});

test('a traveller who comes back to the open app sees the time of where he is', async () => {
  // The guess must be set before the first call, which fills the box that later calls share.
  const guess = vi.spyOn(require_date_library().tz, 'guess').mockReturnValue('Europe/Berlin');
  const seen: string[] = [];
  autorun(() => seen.push(lib.current_timezone()));
  guess.mockReturnValue('America/New_York');
  // Going out of sight changes nothing: a new guess is made when the listener gets true.
  come_back(false);
  come_back(true);
  await expect.poll(() => seen).toEqual(['Europe/Berlin', 'America/New_York']);
});
