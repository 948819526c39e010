/*
 * Maps each phone element type to the hooks that draw it on the web: a plain HTML shell plus the
 * component that fills it. Two small factories cover the repeated cases, types that hold children
 * and types that are buttons, while bars, bar buttons and web views spell out a div without a
 * place for children. The selectable list types share their components with the short list ones,
 * so a change to either component shows in both.
 */
import type { OfTypes } from '@/core/core_elements';
import app_bar_button from '@/core/core_elements/components/AppBarButtonComponent';
import app_bar from '@/core/core_elements/components/AppBarComponent';
import horizontal_list from '@/core/core_elements/components/HorizontalListComponent';
import horizontal_list_item from '@/core/core_elements/components/HorizontalListItemComponent';
import section_header from '@/core/core_elements/components/SectionHeaderComponent';
import section_list from '@/core/core_elements/components/SectionListComponent';
import { shortListComponent } from '@/core/core_elements/components/ShortListComponent';
import { shortListItemComponent } from '@/core/core_elements/components/ShortListItemComponent';
import swipe_action from '@/core/core_elements/components/SwipeActionComponent';
import tab_bar from '@/core/core_elements/components/TabBarComponent';
import tab_item from '@/core/core_elements/components/TabItemComponent';
import vertical_list from '@/core/core_elements/components/VerticalListComponent';
import vertical_list_item from '@/core/core_elements/components/VerticalListItemComponent';
import web_view from '@/core/core_elements/components/WebViewComponent';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { sheet_hooks } from './sheet';

/**
 * For types with children: these are put straight into the drawn div, since the canvas for
 * children is the drawn node itself. A type left without this hook names no such place here.
 */
const holds_others = (solid_component: unknown): WebHalf => ({
  solid_component,
  get_html: () => '<div></div>',
  get_children_canvas: ({ drawn_node }) => drawn_node,
});
/**
 * The shell is a real button element and offers no canvas for children, so what it shows has to
 * come from its component.
 */
const is_button = (solid_component: unknown): WebHalf => ({
  solid_component,
  get_html: () => '<button></button>',
});

/** What only phones have, as the editor's canvas and its thumbnails show it. */
export const phone_previews: OfTypes<WebHalf> = {
  AppBar: { get_html: () => '<div></div>', solid_component: app_bar },
  AppBarButton: { get_html: () => '<div></div>', solid_component: app_bar_button },
  VerticalList: holds_others(vertical_list),
  SectionList: holds_others(section_list),
  HorizontalList: holds_others(horizontal_list),
  VerticalListItem: holds_others(vertical_list_item),
  HorizontalListItem: holds_others(horizontal_list_item),
  SectionHeader: holds_others(section_header),
  ShortList: holds_others(shortListComponent),
  SelectableList: holds_others(shortListComponent),
  ShortListItem: holds_others(shortListItemComponent),
  SelectableListItem: holds_others(shortListItemComponent),
  SwipeAction: is_button(swipe_action),
  TabBar: holds_others(tab_bar),
  TabItem: is_button(tab_item),
  WebView: { solid_component: web_view, get_html: () => '<div></div>' },
  Sheet: sheet_hooks,
};
