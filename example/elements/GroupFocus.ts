/*
 * Puts a button on a page and a menu of three entries that it toggles. The map's keys have no
 * prefix, yet the reference and the workflow say page_opens_menu and page_menu: elements of a page
 * are addressed with page_ before their key.
 */
import { by_id, type Elements, on_tap } from '../app/stored_forms.ts';
import { page } from './view.ts';

const entry = (text: string): Elements[string] => ({
  type: 'Button',
  properties: {
    text,
    single_height: true,
    min_height_css: '40px',
    background_style: 'none',
    font_color: '#33192B',
  },
});

/**
 * ToggleElement lets the same button open and close the menu. The reference ties the menu to that
 * button, with an offset of 4 below it.
 */
export const GroupFocus_page = page(
  'GroupFocus',
  {
    opens_menu: {
      type: 'Button',
      properties: { text: 'Menu', single_height: true, min_height_css: '48px', fit_width: true },
    },
    menu: {
      type: 'GroupFocus',
      properties: {
        container_layout: 'column',
        reference: 'page_opens_menu',
        offset_top: 4,
        fit_height: true,
        min_height_css: '0px',
        max_width_css: '200px',
        bgcolor: '#FFFDFB',
        border_roundness: 12,
        boxshadow_style: 'outset',
        boxshadow_vertical: 4,
        boxshadow_blur: 16,
        boxshadow_color: 'rgba(51,25,43,.3)',
      },
      elements: { menu_copy: entry('Copy'), menu_move: entry('Move'), menu_share: entry('Share') },
    },
  },
  {
    workflows: by_id(on_tap('page_opens_menu', ['ToggleElement', { element_id: 'page_menu' }])),
  },
);
