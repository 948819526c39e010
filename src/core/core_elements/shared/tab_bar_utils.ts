import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';

/** In pixels. */
export const DEFAULT_TAB_BAR_HEIGHT = 49;
/** In pixels. */
export const DEFAULT_TAB_ITEM_HEIGHT = 48;
export const MAX_TAB_ITEMS = 5;

/** The tab bar that all views of the app share, if it has one. */
export function getGlobalTabBar(): GenericElement | undefined {
  const app = or_throw().app();
  const bar = app.element(app.get_public_setting('global_tab_bar'));
  return bar?.exists() ? bar : undefined;
}

/** The item whose tab opens the view. */
export const findTabItem = (tab_bar: GenericElement, view_id: string): GenericElement | undefined =>
  tab_bar
    .elements()
    .to_array()
    .find((item) => item.get_static_property('target_view') === view_id);

export function globalBarHasTabItem(view_id: string): boolean {
  const tab_bar = getGlobalTabBar();
  return !!tab_bar && !!findTabItem(tab_bar, view_id);
}

/** The app's tab bar, if the view shows it. */
export function getPageTabBar(view: GenericElement): GenericElement | null {
  const tab_bar = getGlobalTabBar();
  if (!tab_bar?.elements().to_array().length) return null;
  const has_place = findTabItem(tab_bar, view.id() as string);
  return has_place || view.get_static_property('show_tab_bar') ? tab_bar : null;
}
