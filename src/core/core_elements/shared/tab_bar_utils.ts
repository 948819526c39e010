import { appquery } from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';

/** The tab bar that all views of the app share, if it has one. */
export function getGlobalTabBar(): GenericElement | undefined {
  const bar = appquery.element(appquery.get_public_setting('global_tab_bar'));
  return bar?.exists() ? bar : undefined;
}
