/*
 * Checks the feature flags against a stubbed library whose query, app features and mobile app each
 * test chooses. It also covers the conditions under which two push message actions are offered.
 */
import { expect, test, vi } from 'vitest';
import { RequestPushNotificationPermissions } from '@/core/core_actions/device/RequestPushNotificationPermissions';
import { SendPushNotification } from '@/core/core_actions/messages/SendPushNotification';
import type { Page } from '@/lang/elements/Page';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../test/lib';
import {
  changelogFlag,
  circleCIEnv,
  jenkinsBuildsEnabled,
  pushNotificationsEnabled,
} from './query_feature_flags';

// Where a window exists, the code runs on a phone or in a page.
vi.hoisted(() => vi.stubGlobal('window', {}));

/**
 * Replaces the global library, so each call overrides what the one before has set.
 */
function open_page(query: Record<string, string>, features: string[] = [], has_mobile_app = true) {
  set_global_lib(
    lib_of({
      location: { get_query: () => query },
      app: () => ({
        has_mobile_app: () => has_mobile_app,
        has_feature_enabled: (name: string) => features.includes(name),
      }),
    }),
  );
}

test('a switch is on for the exact text "true" only', () => {
  for (const [text, answer] of Object.entries({ true: true, TRUE: false, 1: false })) {
    open_page({ jenkins: text });
    expect(jenkinsBuildsEnabled()).toBe(answer);
  }
  // Without a mobile app the switch in the query doesn't help, and push messages are off because
  // this doesn't run as a server.
  open_page({ jenkins: 'true' }, [], false);
  expect([jenkinsBuildsEnabled(), pushNotificationsEnabled()]).toEqual([false, false]);
});

test.each([true, false])('push messages are offered to apps with a mobile app: %s', (has_one) => {
  open_page({}, [], has_one);
  const offered = (is_mobile: boolean) =>
    [SendPushNotification, RequestPushNotificationPermissions].map(({ condition }) =>
      condition?.({ is_mobile: () => is_mobile } as Page),
    );
  // Sending depends on the app alone, while asking for permission also needs a mobile page.
  expect([offered(true), offered(false)]).toEqual([
    [has_one, has_one],
    [has_one, false],
  ]);
});

test('the changelog is also an experimental feature of the app', () => {
  // The query is empty, so the answer can only come from the app's feature.
  open_page({}, ['vc_changelog']);
  expect(changelogFlag()).toBe(true);
});

test('the build environment is for the team', () => {
  open_page({ circleci_env: 'x' });
  expect(circleCIEnv()).toBeUndefined();
  // This stays set afterwards, so the check without a team has to come first.
  globalThis.is_team = true;
  expect(circleCIEnv()).toBe('x');
});
