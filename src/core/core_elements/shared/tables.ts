import { createContext } from 'solid-js';
import { LAYOUT_PROPERTIES } from '@/core/layout_css';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import * as sizes from '@/lang/evaluation/element_props';
import { ComponentStyle } from '../components/properties';
import { basicStyling } from '../components/styling';
import { GroupItem } from './group_item_node';

export { PSEUDO_TABLE_ELEMENTS } from './table_types';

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

/** What a table shares with all that is drawn inside it. */
export const TableContext = createContext<AuthorValue>();

type Table = GenericElement | null | undefined;

export const isTableDirectionHorizontal = (table: Table): boolean =>
  table?.get_static_property('table_direction') === 'horizontal';

export const getAxisNames = (direction: string | null | undefined) =>
  direction === 'horizontal' ? { main: 'row', cross: 'column' } : { main: 'column', cross: 'row' };

export const getAxes = (table: Table, type: string): GenericElement[] =>
  (table?.elements().to_array() ?? []).filter((element) => element.type() === type);

/** From 0, among the axes of its kind. */
export const getRelativeIndex = (axis: GenericElement): number =>
  getAxes(axis.parent(), axis.type())
    .sort(LAYOUT_PROPERTIES.table?.sort_fn)
    .findIndex((other) => other.id() === axis.id());

/** "A" for 0, "Z" for 25, "AA" for 26. */
export function getLetterIndex(index: number): string {
  const before = index < 26 ? '' : getLetterIndex(Math.floor(index / 26) - 1);
  return before + String.fromCharCode('A'.charCodeAt(0) + (index % 26));
}

const table_of = (axis: GenericElement): GenericElement | null =>
  (axis instanceof GroupItem ? axis.repeating_instance.element : axis).parent();

/** Of a cross axis, or of one item of a cross axis that repeats. */
export function crossAxisStyling(axis: GenericElement): ComponentStyle[] {
  const is_horizontal = isTableDirectionHorizontal(table_of(axis));
  const dimension = is_horizontal ? 'width' : 'height';
  const [get_min, get_max, fits] = is_horizontal
    ? [sizes.min_width_css, sizes.max_width_css, sizes.is_fitting_width]
    : [sizes.min_height_css, sizes.max_height_css, sizes.is_fitting_height];
  return [
    ...basicStyling(axis),
    new ComponentStyle(() => ({
      'flex-direction': is_horizontal ? 'column' : 'row',
      'box-sizing': 'content-box',
    })),
    new ComponentStyle(
      (instance) => {
        const min = get_min(instance) ?? '0px';
        const always = { 'z-index': CROSS_AXIS_ZINDEX, 'flex-shrink': 0 };
        if (instance.get_static_property(`single_${dimension}`)) {
          return { ...always, [dimension]: min, 'flex-grow': 0 };
        }
        const is_fitting = fits(instance);
        return {
          ...always,
          [`min-${dimension}`]: min,
          [`max-${dimension}`]: get_max(instance) ?? '',
          [dimension]: is_fitting ? 'max-content' : min,
          'flex-grow': is_fitting ? 0 : 1,
        };
      },
      { outerPositioning: true },
    ),
    new ComponentStyle((instance) => (instance.is_visible_me() ? {} : { display: 'none' }), {
      alwaysDynamic: true,
      noWaitVisible: true,
      notInStylesheet: true,
      outerPositioning: true,
    }),
  ];
}
