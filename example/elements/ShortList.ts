import { books, row, title_and_author } from './list_parts.ts';
import { view } from './view.ts';

/** Two cells in each row. */
export const ShortList = view('ShortList', {
  short_list: {
    type: 'ShortList',
    properties: { ...books, columns: 2, min_width_css: '0px' },
    elements: {
      short_list_item: {
        type: 'ShortListItem',
        properties: row,
        elements: title_and_author('short'),
      },
    },
  },
});
