/*
 * Builds the web page about tables: three columns, a head row that stays in sight and a row
 * repeated for the books found. Columns and rows stand side by side among the table's elements, so
 * a cell belongs to its row by nesting but to its column by id. The tree is written with plain
 * ids, which `page` prefixes with `page_` at the end; references inside properties are not
 * rewritten, so `cells` writes that prefix itself.
 */
import { type Elements, type Message, type Stored, value } from '../app/stored_forms.ts';
import { books, line } from './list_parts.ts';
import { page } from './view.ts';

/**
 * The field is read from the row around the cell, so this has a value only inside a
 * `TableCrossAxis`; further messages follow the field's name.
 */
const of_row = (field: string, ...more: Message[]) =>
  value(
    'ElementAncestor',
    { ancestor_type: 'TableCrossAxis', fetch_data: true },
    { name: field },
    ...more,
  );

/**
 * Columns and rows count `axis_index` apart: `title` and `head` both have 0.
 */
const column = (axis_index: number, properties: Stored) => ({
  type: 'TableMainAxis',
  properties: { axis_index, ...properties },
});

/** A cell for each column. */
const cells = (row: string, contents: Record<string, unknown>): Elements =>
  Object.fromEntries(
    Object.entries(contents).map(([column_id, text]) => [
      `${row}_${column_id}`,
      {
        type: 'TableCell',
        properties: {
          cell_main_axis_id: `page_${column_id}`,
          container_layout: 'row',
          padding_top: 10,
          padding_right: 12,
          padding_bottom: 10,
          padding_left: 12,
        },
        elements: { [`${row}_${column_id}_text`]: fitting(text) },
      },
    ]),
  );
/**
 * `cells` names this constant above its definition, which works because `cells` is first called in
 * `elements`, further down. A call placed above this line would throw.
 */
const fitting = (text: unknown) => {
  const { type, properties } = line(text);
  return { type, properties: { ...properties, fit_width: true, min_width_css: '0px' } };
};

/**
 * `properties` is spread last, so a row can replace the height defaults.
 */
const row = (axis_index: number, elements: Elements, properties: Stored) => ({
  type: 'TableCrossAxis',
  properties: { axis_index, fit_height: true, min_height_css: '20px', ...properties },
  elements,
});

/**
 * Traced for one cell: `cells('head', …)` turns `title` into `head_title` with `head_title_text`
 * inside. `page` makes that `page_head_title`, whose `cell_main_axis_id` is `page_title`, the
 * column's final id. A renamed column needs the same new key in both calls of `cells`.
 */
const elements: Elements = {
  books: {
    type: 'Table',
    properties: {
      ...books,
      single_height: true,
      min_height_css: '300px',
      max_height_css: '300px',
      border_style: 'solid',
      border_width: 1,
      border_color: '#EBD8CD',
    },
    elements: {
      title: column(0, { fit_width: true, min_width_css: '80px' }),
      pages: column(1, { single_width: true, min_width_css: '90px' }),
      author: column(2, { fit_width: false, min_width_css: '120px' }),
      head: row(0, cells('head', { title: 'Title', pages: 'Pages', author: 'Author' }), {
        make_sticky: true,
        background_style: 'bgcolor',
        bgcolor: '#F9DECB',
      }),
      rows: row(
        1,
        cells('rows', {
          title: of_row('title_text'),
          pages: of_row('pages_number'),
          author: of_row('author_text'),
        }),
        { cross_axis_repeat: true },
      ),
    },
  },
};

export const Table_page = page('Table', elements);
