import { books, line, row, title_and_author } from './list_parts.ts';
import { view } from './view.ts';

export const VerticalList = view(
  'VerticalList',
  {
    vertical_list: {
      type: 'VerticalList',
      properties: { ...books, separators: 'inset' },
      elements: {
        above_rows: line('All books', 24),
        vertical_item: { type: 'VerticalListItem', properties: row, elements: title_and_author },
        below_rows: line('That is all'),
      },
    },
  },
  {},
  { view_type: 'vertical_list' },
);
