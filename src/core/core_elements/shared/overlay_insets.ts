import { editor_lib } from '@/editor/host';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { getAppBar } from './app_bar_utils';
import { getPageTabBar } from './tab_bar_utils';

/** In the editor: how much of a phone's view its bars cover, in pixels. */
export function getOverlayInsets(element: GenericElement): { top?: number; bottom?: number } {
  const view = element.root();
  if (!view?.is_mobile()) return {};
  const height_of = (bar: GenericElement | null | undefined): number =>
    (bar && editor_lib().design_tab.get_instance(bar)?.current_height()) || 0;
  return { top: height_of(getAppBar(view)), bottom: height_of(getPageTabBar(view)) };
}
