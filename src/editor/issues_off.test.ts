/*
 * Checks that a clear answer in the page's address decides whether the issue checker is off, and
 * that the app decides otherwise.
 */
import { expect, test } from 'vitest';
import { platform_apps } from '@/constants/build_config';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../test/lib';
import { get_issues_off_status } from './issues_off';

// "maybe" is no known answer, so the demo app gives true and the other false.
test.each([
  ['yes', true, true],
  ['true', true, true],
  ['no', false, false],
  ['false', false, false],
  ['maybe', true, false],
])('the issue checker obeys the address, then the app: %s', (issues_off, demo, other) => {
  const statuses = [platform_apps.demo, 'my-app'].map((appname) => {
    set_global_lib(
      lib_of({
        appname: () => appname,
        location: { get_query: () => ({ issues_off }) },
      }),
    );
    return get_issues_off_status();
  });
  expect(statuses).toEqual([demo, other]);
});
