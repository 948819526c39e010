/*
 * Pins what the table of special apps says of a few known names, and the name tests that build on
 * it. The module under test works out its set of hard-coded apps once and keeps it, so the second
 * test needs a fresh copy of the module to see another client configuration.
 */
import { expect, test, vi } from 'vitest';
import client_config from '@/client_config';
import { platform_apps } from '@/constants/build_config';
import { SPECIAL_APPS } from '@/constants/special_apps';
import { TEST_APP_KEY } from '@/constants/test_apps';
import { hardcoded_apps, is_blocked, is_test, is_vantor } from './special_apps';
import { is_e2e_test_appname, is_functional_test_appname } from './test_app_names';

test('an app is special only by its own name', () => {
  expect(SPECIAL_APPS.size).toBe(36);
  const { main, main_twin, run_mode_tests } = platform_apps;
  // The name 'constructor' is one that plain objects inherit, and it must not pass for an entry of
  // the table.
  expect([main, main_twin, run_mode_tests, 'constructor'].map(is_vantor)).toEqual([
    true,
    true,
    false,
    false,
  ]);
  expect([run_mode_tests, 'my-app'].map(is_test)).toEqual([true, false]);
  expect(is_blocked('my-app')).toBe(false);
  expect([run_mode_tests, `${run_mode_tests}-of-mine`].map(is_e2e_test_appname)).toEqual([
    true,
    false,
  ]);
  expect([`copy-${TEST_APP_KEY}-1`, 'test-app'].map(is_functional_test_appname)).toEqual([
    true,
    false,
  ]);
});

test('the main app is hard-coded where the deployment says so, its twin everywhere', async () => {
  const { main, main_twin } = platform_apps;
  expect([main, main_twin].map((name) => hardcoded_apps().has(name))).toEqual([false, true]);
  // A mock set with doMock reaches only imports that come after it, and the reset makes the next
  // import run the module anew.
  vi.resetModules();
  vi.doMock('@/client_config', () => ({ default: { ...client_config, vantor_hardcoded: true } }));
  const elsewhere = await import('./special_apps');
  expect(elsewhere.hardcoded_apps().has(main)).toBe(true);
});
