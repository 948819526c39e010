import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';

/** The tab bar that all views of the app share, if it has one. */
export function getGlobalTabBar(): GenericElement | undefined {
  const app = or_throw().app();
  const bar = app.element(app.get_public_setting('global_tab_bar'));
  return bar?.exists() ? bar : undefined;
}
