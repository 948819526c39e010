/*
 * Shows books side by side in a horizontal list, with the title and author in each cell.
 */
import { books, row, title_and_author } from './list_parts.ts';
import { view } from './view.ts';

/**
 * Cells have a fixed width of 160px. fit_height: false must stay after the spread of row, or a
 * value from row would win over it.
 */
export const HorizontalList = view('HorizontalList', {
  horizontal_list: {
    type: 'HorizontalList',
    properties: {
      ...books,
      single_height: true,
      min_height_css: '150px',
      use_item_gap: true,
      item_row_gap: 6,
      padding_left: 16,
    },
    elements: {
      horizontal_item: {
        type: 'HorizontalListItem',
        properties: {
          ...row,
          fit_height: false,
          single_width: true,
          min_width_css: '160px',
          background_style: 'bgcolor',
          bgcolor: '#FFFDFB',
          border_roundness: 10,
        },
        elements: title_and_author('horizontal'),
      },
    },
  },
});
