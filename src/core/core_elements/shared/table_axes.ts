import { LAYOUT_PROPERTIES } from '@/core/layout_css';
import type { EditedElement } from '@/editor/host';
import { appquery } from '@/lang/appquery';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';

/*
 * A table has main axes and cross axes: its columns and rows, or the other way round when it is
 * horizontal. Cross axes hold the cells, and each cell names its main axis.
 */

export const NUM_DEFAULT_COLUMNS = 3;
export const NUM_DEFAULT_ROWS_EDITOR = 3;

// In pixels.
export const DEFAULT_COLUMN_WIDTH = 158;
export const DEFAULT_HEADER_ROW_HEIGHT = 43;
export const DEFAULT_REPEATING_ROW_HEIGHT = 77;

export const MAIN_AXIS_ZINDEX = 0;
export const CROSS_AXIS_ZINDEX = 1;
/** An axis that sticks to its edge lies one higher. */
export const CELL_ZINDEX = 2;
export const DIVIDER_ZINDEX = 100_000;

type Table = GenericElement | null | undefined;

export const isTableDirectionHorizontal = (table: Table): boolean =>
  table?.get_static_property('table_direction') === 'horizontal';

export const getAxisNames = (direction: string | null | undefined) =>
  direction === 'horizontal' ? { main: 'row', cross: 'column' } : { main: 'column', cross: 'row' };

export const getAxes = (table: Table, type: string): GenericElement[] =>
  (table?.elements().to_array() ?? []).filter((element) => element.type() === type);

const in_order = (table: Table, type: string): GenericElement[] =>
  getAxes(table, type).sort(LAYOUT_PROPERTIES.table?.sort_fn);

const place_of = (id: string | null, axes: readonly GenericElement[]): number =>
  axes.findIndex((axis) => axis.id() === id);

/** From 0, among the axes of its kind. */
export const getRelativeIndex = (axis: GenericElement): number =>
  place_of(axis.id(), in_order(axis.parent(), axis.type()));

/** Whether the cell stands before the rows of the table's list, and so names its column. */
export function is_heading(cell: GenericElement): boolean {
  const axis = cell.parent();
  const axes = in_order(axis?.parent(), 'TableCrossAxis');
  const first_of_list = axes.findIndex((one) => one.get_static_property('cross_axis_repeat'));
  return place_of(axis?.id() ?? null, axes) < first_of_list;
}

/** "A" for 0, "Z" for 25, "AA" for 26. */
export function getLetterIndex(index: number): string {
  const before = index < 26 ? '' : getLetterIndex(Math.floor(index / 26) - 1);
  return before + String.fromCharCode('A'.charCodeAt(0) + (index % 26));
}

// For the editor.

const set_index = (axis: GenericElement, index: number, change?: AuthorValue): void =>
  axis.property('axis_index').json.set(index, change);

/** Makes room for an axis beside the neighbour, and gives its index. */
export function updateIndicesOnCreate(
  neighbour_id: string,
  type: string,
  side: 'before' | 'after' = 'after',
): number {
  const axes = in_order(appquery.element(neighbour_id)?.parent(), type);
  const index = place_of(neighbour_id, axes) + (side === 'before' ? 0 : 1);
  axes.forEach((axis, at) => {
    set_index(axis, at < index ? at : at + 1, { disable_changelog: true });
  });
  return index;
}

export function updateIndicesOnDelete(removed_id: string, type: string): void {
  const axes = in_order(appquery.element(removed_id)?.parent(), type);
  const removed = place_of(removed_id, axes);
  axes.forEach((axis, at) => {
    if (at !== removed) set_index(axis, at < removed ? at : at - 1);
  });
}

/** Takes the cells of a deleted main axis out of the cross axes. */
export function deleteCells(table: Table, removed_id: string | null): void {
  const cells = getAxes(table, 'TableCrossAxis').flatMap(
    (axis) =>
      getAxes(axis, 'TableCell').find(
        (cell) => cell.get_static_property('cell_main_axis_id') === removed_id,
      ) ?? [],
  ) as EditedElement[];
  for (const cell of cells) {
    cell.delete({ user_action: 'Delete TableCell', disable_changelog: true });
  }
  cells.at(0)?.commit();
}
