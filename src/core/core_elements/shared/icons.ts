import { getDefaultIcon, type Icon, type IconState, to_icon_string } from '@/constants/icon_sets';
import { appquery } from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { own } from '@/u/shared/k_object';
import { ICONS_CONTENT } from './icons_content';

/** Of the square in which web pages draw a glyph. */
export const ICON_SIZE = 50;

/** Web pages of earlier apps begin with icons of the first set. */
const VERSION_ICON_SETS = 21;

/** As an icon string, from the app's icon set. */
export function get_default_icon(state: IconState = 'inactive'): string {
  const chosen = getDefaultIcon(appquery.get_public_setting('default_icon_set'), state);
  return to_icon_string((chosen.icon ? chosen : getDefaultIcon('material', state)) as Icon);
}

/** The icon with which a new element under the parent begins. */
export function get_default_icon_for_parent(parent?: GenericElement | null): string {
  const root = parent?.root();
  const is_older_page =
    root &&
    !root.is_mobile() &&
    (root.get_responsive_version() < 1 ||
      appquery.get_public_setting('kestro_version') < VERSION_ICON_SETS);
  return is_older_page ? 'fa fa-star-o' : get_default_icon();
}

/** The glyph of a class like "fa-star". */
export const get_static_icon = (icon_class: string): string | undefined =>
  own(ICONS_CONTENT, icon_class);
