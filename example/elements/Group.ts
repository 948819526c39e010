/*
 * Shows the same three coloured boxes in a row, in a column and in a bordered card, for both a
 * view and a page. Only the properties of the container differ, which makes the layouts
 * comparable.
 */
import type { Elements } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

const box = (bgcolor: string, width: number) => ({
  type: 'Group',
  properties: {
    background_style: 'bgcolor',
    bgcolor,
    single_width: true,
    min_width_css: `${width}px`,
    min_height_css: '40px',
  },
});

/**
 * The name goes before each id, so three calls give row_first, column_first and card_first instead
 * of one id three times.
 */
const boxes = (name: string): Elements => ({
  [`${name}_first`]: box('#6A2C55', 60),
  [`${name}_second`]: box('#E8B04A', 120),
  [`${name}_third`]: box('#1F5C57', 90),
});

/**
 * Both gaps are set so that one object serves either direction: column_gap parts the boxes of a
 * row, row_gap those of a column.
 */
const group = { use_gap: true, row_gap: 8, column_gap: 8, fit_height: true };

const elements: Elements = {
  group_row: {
    type: 'Group',
    properties: { container_layout: 'row', ...group },
    elements: boxes('row'),
  },
  group_column: {
    type: 'Group',
    properties: { container_layout: 'column', ...group },
    elements: boxes('column'),
  },
  group_card: {
    type: 'Group',
    properties: {
      container_layout: 'column',
      ...group,
      background_style: 'bgcolor',
      bgcolor: '#FFFDFB',
      border_style: 'solid',
      border_width: 1,
      border_color: '#8F7085',
      border_roundness: 20,
      padding_top: 16,
      padding_right: 16,
      padding_bottom: 16,
      padding_left: 16,
    },
    elements: boxes('card'),
  },
};

export const Group = view('Group', elements);
export const Group_page = page('Group', elements);
