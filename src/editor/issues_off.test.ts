import { expect, test } from 'vitest';
import { platform_apps } from '@/constants/build_config';
import { set_global_lib } from '@/lib';
import { get_issues_off_status } from './issues_off';

test.each([
  ['yes', true, true],
  ['true', true, true],
  ['no', false, false],
  ['false', false, false],
  ['maybe', true, false],
])('the issue checker obeys the address, then the app: %s', (issues_off, demo, other) => {
  const statuses = [platform_apps.demo, 'my-app'].map((appname) => {
    set_global_lib({
      appname: () => appname,
      location: { get_query: () => ({ issues_off }) },
    } as never);
    return get_issues_off_status();
  });
  expect(statuses).toEqual([demo, other]);
});
