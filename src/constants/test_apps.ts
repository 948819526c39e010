import { platform_apps } from './build_config';

const { functional_test_key, functional_test_words } = platform_apps;

export const EDITOR_TESTS_APPNAME = platform_apps.editor_tests;
export const MAIN_RUNMODE_TESTS_APPNAME = platform_apps.run_mode_tests;
/** The end-to-end test apps are named after the run-mode test app. */
export const E2E_TEST_APPS_PREFIX = MAIN_RUNMODE_TESTS_APPNAME;

/** Marks the names of functional test apps. */
export const TEST_APP_KEY = `test-app-${functional_test_key}`;
export const OLD_TEST_APP_KEY = `test_app_${functional_test_key}`;
/** Begin the names of the apps that the tests of backup and restore create. */
export const FUNCTIONAL_TEST_APPNAME_PREFIXES = functional_test_words.flatMap((word) => [
  `${word}_test`,
  `${word}-test`,
]);

export const APP_WITHOUT_PE_INSPECTOR = platform_apps.demo;
export const APPS_WITHOUT_PE_HELP_BUTTON = [platform_apps.demo, platform_apps.tour];
export const APPS_EXCLUDED_FROM_TUTORIALS = [EDITOR_TESTS_APPNAME, MAIN_RUNMODE_TESTS_APPNAME];

export const NUMBER_OF_EDIT_TESTS = 31;
export const MAX_EDITMODE_TESTS_PER_CHUNK = 7;
