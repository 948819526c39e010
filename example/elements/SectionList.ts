/*
 * Shows books grouped under headers by genre, in a view of the type section_list.
 */
import { value } from '../app/stored_forms.ts';
import { books, line, row, title_and_author } from './list_parts.ts';
import { view } from './view.ts';

/**
 * The header's message names the field to group by; the text inside then climbs to its
 * SectionHeader, takes the first grouping value and shows its display text. The empty third
 * argument fills the place where other views pass workflows, so that view_type can come fourth.
 */
export const SectionList = view(
  'SectionList',
  {
    section_list: {
      type: 'SectionList',
      properties: { ...books, separators: 'full' },
      elements: {
        section_header: {
          type: 'SectionHeader',
          properties: {
            ...row,
            message: 'genre_option_genre',
            background_style: 'bgcolor',
            bgcolor: '#F2D3D0',
          },
          elements: {
            section_name: line(
              value(
                'ElementAncestor',
                { ancestor_type: 'SectionHeader', fetch_data: true },
                'grouping0',
                'display',
              ),
            ),
          },
        },
        section_item: {
          type: 'VerticalListItem',
          properties: row,
          elements: title_and_author('section'),
        },
      },
    },
  },
  {},
  { view_type: 'section_list' },
);
