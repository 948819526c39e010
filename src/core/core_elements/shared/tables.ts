/*
 * Styles the cross axes of a table, passes on the helpers and types that table code needs from one
 * place, and holds the context for a table's state. The table's direction is read once, when
 * crossAxisStyling is called, and decides which dimension is sized; sizes and visibility are read
 * from the instance when the returned styles are run.
 */
import { createContext } from 'solid-js';
import type { GenericElement } from '@/lang/elements/GenericElement';
import * as sizes from '@/lang/evaluation/element_props';
import { ComponentStyle } from '../components/properties';
import { basicStyling } from '../components/styling';
import type { TableState } from '../components/table/table_state';
import { GroupItem } from './group_item_node';
import { CROSS_AXIS_ZINDEX, isTableDirectionHorizontal } from './table_axes';

export * from './table_axes';
export { PSEUDO_TABLE_ELEMENTS } from './table_types';

/** What a table shares with all that is drawn inside it. */
export const TableContext = createContext<TableState>();

/**
 * For one item of a repeating axis, the table is the parent of the element that repeats, not of
 * the item.
 */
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
        // A fixed axis is exactly its minimum size; its maximum isn't read, and it neither grows
        // nor shrinks.
        if (instance.get_static_property(`single_${dimension}`)) {
          return { ...always, [dimension]: min, 'flex-grow': 0 };
        }
        // A fitting axis is as large as its content, within its limits. Any other starts at the
        // minimum and takes a share of the free space: a row with a minimum of 40px gets height
        // 40px and flex-grow 1.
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

/** Lies over an axis while its author drags it in the editor. */
export function createAxisReorderingOverlay(): HTMLElement {
  // Fully transparent, so the axis stays visible beneath it. It fills its nearest positioned
  // ancestor, and the caller has to attach it.
  const overlay = document.createElement('div');
  const whole = { top: '0px', left: '0px', width: '100%', height: '100%' };
  Object.assign(overlay.style, {
    position: 'absolute',
    ...whole,
    backgroundColor: 'rgba(0, 0, 0, 0)',
    cursor: 'move',
  });
  return overlay;
}
