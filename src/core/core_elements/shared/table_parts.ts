/*
 * Builds the records of a new table and derives the names that the editor shows for its axes and
 * cells. Apart from the table's own name, these follow from an axis's current place among its
 * kind, so they shift when axes come or go. A single new axis relies on updateIndicesOnCreate to
 * renumber its siblings, while a new table gets its columns, rows and cells in one go.
 */
import { appquery } from '@/lang/appquery';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { type ElementRecord, element_record } from '@/lang/mobile_views/element_records';
import { UUID } from '@/u/shared/ids';
import {
  DEFAULT_HEADER_ROW_HEIGHT,
  DEFAULT_REPEATING_ROW_HEIGHT,
  getAxisNames,
  getLetterIndex,
  getRelativeIndex,
  NUM_DEFAULT_COLUMNS,
  NUM_DEFAULT_ROWS_EDITOR,
  updateIndicesOnCreate,
} from './table_axes';

/* How the editor makes and names the parts of a table. */

const capitalized = (word: string) => word.charAt(0).toUpperCase() + word.slice(1);

/** "Column" for the main axes of a vertical table, "Row" for its cross axes. */
export function axis_display(axis: GenericElement): string {
  const names = getAxisNames(axis.parent()?.get_static_property('table_direction'));
  return capitalized(axis.type() === 'TableMainAxis' ? names.main : names.cross);
}

export const is_repeating_axis = (axis: GenericElement): boolean =>
  !!axis.get_static_property('cross_axis_repeat');

/**
 * The second main axis is "Column B" in a vertical table and "Row B" in a horizontal one.
 */
export const main_axis_name = (axis: GenericElement): string =>
  `${axis_display(axis)} ${getLetterIndex(getRelativeIndex(axis))}`;

export function cross_axis_name(axis: GenericElement, short?: boolean): string {
  // Cross axes are numbered from 0, so the head of a new vertical table is "Row 0".
  const place = `${axis_display(axis)} ${getRelativeIndex(axis)}`;
  const name = is_repeating_axis(axis) ? `${place} (Repeating)` : place;
  return short ? name : `${axis.parent()?.get_name() ?? ''} ${name}`;
}

/**
 * A cell of the second cross axis that names the second main axis is "Cell 1B". If that main axis
 * doesn't exist, the letters are left out and it is "Cell 1".
 */
export function cell_name(cell: GenericElement): string {
  const row = cell.parent();
  if (!row) return 'Cell';
  const column = appquery.element(cell.get_static_property('cell_main_axis_id'));
  const letters = column?.exists() ? getLetterIndex(getRelativeIndex(column)) : '';
  return `Cell ${getRelativeIndex(row)}${letters}`;
}

export const makeName = (
  parent: GenericElement | null | undefined,
  element: GenericElement,
): string => (parent ? `${parent.get_name()}'s ${element.get_name()}` : element.get_name());

interface Creation {
  neighborId?: string;
  direction?: 'before' | 'after';
}

/** A new axis that an author puts beside another one takes its place there. */
export function place_beside_neighbour(
  record: AuthorValue,
  _place: unknown,
  { neighborId, direction }: Creation = {},
): void {
  // Without a neighbour the record keeps the index and name it came with.
  if (!neighborId) return;
  const neighbour = appquery.element(neighborId);
  const type: string = neighbour?.type() ?? record.type;
  // This already moves the siblings, so the record can take the index without sharing it: after
  // the axis at 1 the result is 2, and the axis that was at 2 goes to 3. Without a direction the
  // new axis comes after its neighbour.
  const index = updateIndicesOnCreate(neighborId, type, direction);
  record.properties = { ...record.properties, axis_index: index };
  record.name = `${neighbour ? axis_display(neighbour) : ''} ${getLetterIndex(index)}`;
}

/** Under keys of their own, which aren't their ids. */
const under_keys = (...records: ElementRecord[]): Record<string, ElementRecord> =>
  Object.fromEntries(records.map((record) => [UUID(), record]));

/** Three columns, a head, and a row that repeats. */
export function new_table_parts(): Record<string, ElementRecord> {
  // Made before the rows, because the cells of each row refer to the ids of these records.
  const columns = Array.from({ length: NUM_DEFAULT_COLUMNS }, (_, axis_index) =>
    element_record('TableMainAxis', `Column ${getLetterIndex(axis_index)}`, { axis_index }),
  );
  // Both minimums get the same size, since a cross axis is sized by its height in a vertical table
  // and by its width in a horizontal one.
  const row = (name: string, height: number, properties: Record<string, AuthorValue>) => ({
    ...element_record('TableCrossAxis', name, {
      min_height_css: `${height}px`,
      min_width_css: `${height}px`,
      ...properties,
    }),
    elements: under_keys(
      ...columns.map(({ id }) =>
        element_record('TableCell', 'Cell', { cell_main_axis_id: id, container_layout: 'row' }),
      ),
    ),
  });
  // Gives five entries side by side, three columns and two rows; each row holds three cells of its
  // own, one for each column.
  return under_keys(
    ...columns,
    row('Row 0', DEFAULT_HEADER_ROW_HEIGHT, { axis_index: 0, cross_axis_repeat: false }),
    row('Row 1 (Repeating)', DEFAULT_REPEATING_ROW_HEIGHT, {
      axis_index: 1,
      cross_axis_repeat: true,
      fixed_number_repeating_axis: true,
      fixed_number_repeating_axis_count: NUM_DEFAULT_ROWS_EDITOR,
    }),
  );
}
