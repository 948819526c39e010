/*
 * Checks when investigations are active by fixing what `Math.random` returns, the environment and
 * the app name. Mocks and environment are put back after each test, since both are shared.
 */
import { afterEach, expect, test, vi } from 'vitest';
import client_config from '@/client_config';
import { platform_apps } from '@/constants/build_config';
import { PROD, QA } from '@/constants/environments';
import { extend, set_global_lib } from '@/lib';
import { lib_of } from '../../test/lib';
import { frozen_state_discrepancies, sample_sessions, workflow_execution } from './investigations';

afterEach(() => {
  vi.restoreAllMocks();
  client_config.env = PROD;
});

test('events are drawn one by one in production, and all taken elsewhere', () => {
  const draw = vi.spyOn(Math, 'random');
  // The rate is 0.1, so 0.05 lies below it and 0.5 doesn't. Two answers from one switch show that
  // each call draws anew.
  const answers = [0.05, 0.5].map((drawn) => {
    draw.mockReturnValue(drawn);
    return frozen_state_discrepancies.active();
  });
  expect(answers).toEqual([true, false]);
  client_config.env = QA;
  expect(frozen_state_discrepancies.active()).toBe(true);
});

test('a session keeps the answer that it drew', () => {
  const draw = vi.spyOn(Math, 'random').mockReturnValue(0);
  const session = sample_sessions(0.5);
  // A second draw of 0.9 would fail the rate of 0.5, so a true answer proves that the first was
  // kept.
  draw.mockReturnValue(0.9);
  expect(session.active()).toBe(true);
});

test('special logging is for chosen apps, once an app is known', () => {
  // Has to come before `set_global_lib`, as it covers the state without an app.
  expect(workflow_execution.active()).toBe(false);
  set_global_lib(lib_of({ appname: () => 'my-app' }));
  expect(workflow_execution.active()).toBe(false);
  const appname = platform_apps.run_mode_tests;
  expect(extend({ appname }, () => workflow_execution.active())).toBe(true);
});
