/*
 * Defines a tab bar with two tabs and the views they lead to. Each tab names its target view as a
 * string, which must match the name given to view below. A button in the first view leads to a
 * view without tabs.
 */
import { by_id, on_tap, open_view, value } from '../app/stored_forms.ts';
import { view } from './view.ts';

const is_open = value('ThisElement', {}, 'get_tab_item_selected');

/**
 * The order also makes the id, so it must be unique: 1 gives tab_1. The icon is a bare name used
 * twice, 'star' becoming 'phosphor star' and, when open, 'phosphor fill star', so both forms must
 * exist.
 */
const tab = (order: number, text: string, icon: string, target_view: string) => ({
  id: `tab_${order}`,
  type: 'TabItem',
  properties: {
    order,
    target_view,
    text,
    button_type: 'label_icon',
    icon: `phosphor ${icon}`,
    icon_placement: 'top',
    icon_color: '#735768',
    font_color: '#735768',
    font_size: 11,
    button_gap: 4,
    min_height_css: '48px',
  },
  states: {
    0: {
      name: 'open',
      condition: is_open,
      properties: {
        icon: `phosphor fill ${icon}`,
        icon_color: '#6A2C55',
        font_color: '#6A2C55',
      },
    },
  },
});

/** It belongs to the whole app: the settings name it. */
export const tab_bar = {
  id: 'tab_bar',
  type: 'TabBar',
  properties: {
    container_layout: 'row',
    background_style: 'bgcolor',
    bgcolor: '#FFFDFB',
    min_height_css: '49px',
    fit_height: true,
  },
  elements: by_id(tab(1, 'First', 'star', 'TabBar'), tab(2, 'Second', 'heart', 'other_tab')),
};

const size = { single_height: true, min_height_css: '48px' };

export const TabBar = view(
  'TabBar',
  { leave_tabs: { type: 'Button', properties: { text: 'To a view without tabs', ...size } } },
  { workflows: by_id(on_tap('leave_tabs', open_view('Button'))) },
);

/**
 * The name is the target of the second tab.
 */
export const other_tab = view('other_tab', {
  second: { type: 'Button', properties: { text: 'The second tab', ...size } },
});
