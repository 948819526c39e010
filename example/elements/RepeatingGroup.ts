/*
 * Shows books in four repeating groups on a page: one with a fixed number of cells, and three that
 * load by scrolling down, sideways or in wrapped rows.
 */
import type { Elements, Stored } from '../app/stored_forms.ts';
import { books, title_and_author } from './list_parts.ts';
import { page } from './view.ts';

/**
 * Equal minimum and maximum heights keep the list from growing with its content. The id also goes
 * to title_and_author, to keep the cells' elements of the four lists apart.
 */
const list = (id: string, height: number, properties: Stored) => ({
  type: 'RepeatingGroup',
  properties: {
    ...books,
    container_layout: 'column',
    separator_style: 'solid',
    single_height: true,
    min_height_css: `${height}px`,
    max_height_css: `${height}px`,
    ...properties,
  },
  elements: title_and_author(id),
});

/** Not a fixed number of cells: as many as somebody scrolls to. */
const endless = { fixed_rows: false, fixed_columns: false, cell_min_height_css: '60px' };

/**
 * leaves has 2 rows of 3 columns, so 6 cells.
 */
const elements: Elements = {
  leaves: list('leaves', 140, { rows: 2, columns: 3 }),
  grid: list('grid', 180, { ...endless, cell_min_width_css: '200px' }),
  row: list('row', 70, { ...endless, scroll_direction: 'horizontal', cell_min_width_css: '240px' }),
  wraps: list('wraps', 180, {
    ...endless,
    scroll_direction: 'flex_row',
    cell_min_width_css: '160px',
    row_cell_gap: 8,
    column_cell_gap: 16,
  }),
};

export const RepeatingGroup_page = page('RepeatingGroup', elements);
