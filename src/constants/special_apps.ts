import client_config from '@/client_config';
import { platform_apps } from './build_config';

export interface SpecialApp {
  blocked: boolean;
  /** Its definition may be edited locally. */
  editable: boolean;
  /** New apps may start as a copy of it. */
  forkable: boolean;
  /** Its definition is part of the platform. */
  hard_code: boolean;
  /** The platform's own main app or its twin. */
  vantor: boolean;
  no_issue_checker: boolean;
  test: boolean;
}

const plain: SpecialApp = {
  blocked: false,
  editable: false,
  forkable: false,
  hard_code: false,
  vantor: false,
  no_issue_checker: false,
  test: false,
};

const apps = platform_apps;
const groups: Array<[names: string[], flags: Partial<SpecialApp>]> = [
  [apps.templates, { editable: true, forkable: true, hard_code: true }],
  [[apps.demo, apps.tour], { editable: true, hard_code: true, no_issue_checker: true }],
  [apps.hard_coded, { hard_code: true }],
  [[apps.device_test], { no_issue_checker: true }],
  [[apps.main], { vantor: true, hard_code: !!client_config.vantor_hardcoded }],
  [[apps.main_twin], { vantor: true, hard_code: true }],
  [
    [apps.editor_tests, ...apps.unchecked_tests],
    { hard_code: true, test: true, no_issue_checker: true },
  ],
  [[apps.run_mode_tests, ...apps.checked_tests], { hard_code: true, test: true }],
  [apps.blocked, { blocked: true }],
];

export const SPECIAL_APPS: ReadonlyMap<string, SpecialApp> = new Map(
  groups.flatMap(([names, flags]) => {
    const app = { ...plain, ...flags };
    return names.map((name) => [name, app]);
  }),
);
