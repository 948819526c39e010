/*
 * Builds the app's tab bar as plain data: tab makes one item from its order, view, text and icon,
 * and by_id gathers the items into the bar's elements. The bar's minimum of 57px is the 56 of an
 * item plus the 1 of the line above it, so these numbers change together.
 */
import { colour } from './look.ts';
import { height } from './parts/basics.ts';
import { by_id, value } from './stored_forms.ts';

/**
 * The id comes from the view, 'my_list' giving tab_my_list, so two tabs to one view would share an
 * id. While the tab is selected, state 0 swaps in the filled icon and the primary colour; the rest
 * stays as it is.
 */
const tab = (order: number, target_view: string, text: string, icon: string) => ({
  id: `tab_${target_view}`,
  type: 'TabItem',
  properties: {
    order,
    target_view,
    text,
    button_type: 'label_icon',
    icon: `phosphor ${icon}`,
    icon_placement: 'top',
    icon_size: 24,
    icon_color: colour('soft'),
    button_gap: 4,
    button_vert_alignment: 'center',
    font_weight: '600',
    font_size: 11,
    font_color: colour('soft'),
    ...height(56),
  },
  states: {
    0: {
      name: 'open',
      condition: value('ThisElement', {}, 'get_tab_item_selected'),
      properties: {
        icon: `phosphor fill ${icon}`,
        icon_color: colour('primary'),
        font_color: colour('primary'),
      },
    },
  },
  transitions: { icon_color: { duration: 150, fn: 'ease' } },
});

/** The views that are always one tap away. */
export const tab_bar = {
  id: 'tab_bar',
  type: 'TabBar',
  properties: {
    container_layout: 'row',
    background_style: 'bgcolor',
    bgcolor: colour('surface'),
    four_border_style: true,
    border_style_top: 'solid',
    border_width_top: 1,
    border_color_top: colour('line'),
    fit_height: true,
    min_height_css: '57px',
  },
  elements: by_id(
    tab(1, 'home', 'Everybody', 'books'),
    tab(2, 'my_list', 'My list', 'bookmark-simple'),
    tab(3, 'you', 'You', 'user'),
  ),
};
