import {
  E2E_TEST_APPS_PREFIX,
  FUNCTIONAL_TEST_APPNAME_PREFIXES,
  OLD_TEST_APP_KEY,
  TEST_APP_KEY,
} from '@/constants/test_apps';
import { hardcoded_apps } from './special_apps';

export function is_e2e_test_appname(appname: string): boolean {
  return hardcoded_apps().has(appname) && appname.startsWith(E2E_TEST_APPS_PREFIX);
}

/** The markers may stand anywhere in the name: copies put their own words in front. */
export function is_functional_test_appname(appname: string): boolean {
  const markers = [TEST_APP_KEY, OLD_TEST_APP_KEY, ...FUNCTIONAL_TEST_APPNAME_PREFIXES];
  return markers.some((marker) => appname.includes(marker));
}
