/** @jsxImportSource solid-js */
import { createEffect, type JSX, onCleanup } from 'solid-js';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { UnexpectedError } from '@/u/shared/errors';
import type {
  RepeatingGroupInstance,
  RepeatingGroupLayout,
} from '@/web/elements/repeating_group_layout';
import type { TableInstance, TableLayout } from '@/web/elements/table_layout';
import type { GroupItem } from '../shared/group_item_node';
import { crossAxisStyling } from '../shared/tables';
import { onAfterMount } from './autorun_hooks';
import {
  ChildWrapper,
  type ContainerProperties,
  containerProperties,
  containerStyling,
} from './container_wrappers';
import { createBorderStyle, type Separators } from './createBorderStyle';
import { createElement, type ElementProps } from './createElement';
import { ComponentProperty } from './properties';
import { clickabilityStyles } from './styling';

/** What the list that draws a cell tells it. */
export interface CellProps extends Separators {
  /** Of its item, from 0. */
  index?: number;
  /**
   * Set by the list. It works in two ways: directly on the node's display and, a little later,
   * through the instance's own visibility.
   */
  hidden?: boolean;
  cellSizing?: JSX.CSSProperties;
  /** Is told when the end of the list comes near. */
  intersectionObserver?: IntersectionObserver;
}

type Properties = ElementProps & ContainerProperties & CellProps;

function layout_of(cell: GroupItem): TableLayout | RepeatingGroupLayout {
  // A table's layout hangs on the data instance, that of any other list on the repeating instance.
  // The casts rest on repeating_layout alone.
  const layout =
    cell.repeating_layout === 'Table'
      ? (cell.data_instance as TableInstance).table_element_layout
      : (cell.repeating_instance as RepeatingGroupInstance).repeating_group_layout;
  // The list must have its layout before it draws a cell; otherwise the cell fails here and not
  // somewhere later with a missing method.
  if (!layout) throw new UnexpectedError('Layout not found');
  return layout;
}

/** One cell of a list, or one row of a table that repeats. */
function GroupItemComponent(props: Properties): JSX.Element {
  const { instance } = props;
  const layout = layout_of(instance.element as GroupItem);
  const is_table = layout.type === 'Table';
  // The index counts from 0 and the entry class from 1, so index 0 gives entry-1. Without an index
  // cell_index is used as it is, with nothing added.
  const entry = () => (props.index === undefined ? instance.state('cell_index') : props.index + 1);
  const borders = createBorderStyle(props, !is_table);
  // In a vertical table the row gets a min-width of fit-content, in any other direction a
  // min-height. Cells outside a table get neither.
  const along = is_table && layout.table_direction() === 'vertical' ? 'width' : 'height';
  const around = is_table ? { [`min-${along}`]: 'fit-content' } : undefined;
  const style = (): JSX.CSSProperties => {
    const display = { display: props.hidden ? 'none' : '' };
    // Later objects win: the element's own styles override the sizing and the borders, and the
    // minimum size overrides them all. The display set first can thus be replaced by one in
    // props.style.
    const whole = Object.assign(display, props.cellSizing, borders(), props.style, around);
    // What follows the visibility of a row hears of it later than this: the rows below would give way to it.
    if (!props.hidden && instance._is_visible_me) whole.display = '';
    return whole;
  };
  let node: HTMLElement | undefined;
  const ref = (made: HTMLElement) => {
    node = made;
    props.ref(made);
  };

  // Starting from false, a cell that is visible at first queues nothing, while one that starts
  // hidden queues do_hide. After that only a real change calls the instance, not every run of the
  // effect.
  createEffect((was_hidden) => {
    const hidden = !!props.hidden;
    if (hidden !== was_hidden) {
      // Put off until the current update has finished, so that what do_hide and do_show read is
      // not tracked by this effect and their changes do not fall into the middle of it.
      queueMicrotask(() => (hidden ? instance.do_hide() : instance.do_show()));
    }
    return hidden;
  }, false);
  createEffect(() => {
    const { intersectionObserver } = props;
    // The node is set by the ref while the cell is drawn, before effects run. Without an observer
    // there is nothing to do.
    if (!node || !intersectionObserver) return;
    const observed = node;
    intersectionObserver.observe(observed);
    // Runs when the cell goes and also when the list passes another observer, so the old one does
    // not hold on to the node.
    onCleanup(() => intersectionObserver.unobserve(observed));
  });
  // Only a running list in masonry layout needs to watch its cells; the test for a table comes
  // first because is_masonry is asked of the other kind of layout.
  if (!is_table && instance.run_mode() && layout.is_masonry()) {
    onAfterMount(() => node && layout.observe_masonry_cell(node));
  }
  return (
    <div
      role={is_table ? 'row' : undefined}
      ref={ref}
      style={style()}
      class={`kestro-element group-item entry-${entry()} ${props.containerClass ?? ''}`}
    >
      <ChildWrapper {...props} />
    </div>
  );
}

const CROSS_AXIS = 'kestro-cross-axis';
/**
 * The class never depends on the instance. Giving it as the fallback too means that a row has it
 * before the property is first worked out.
 */
const of_cross_axis = {
  containerClass: new ComponentProperty(() => CROSS_AXIS, {
    fallback: CROSS_AXIS,
    noWaitVisible: true,
  }),
};

const is_row = (cell: GenericElement) => (cell as GroupItem).repeating_layout === 'Table';

/**
 * A row takes its clickability from the element of the repeating instance and its layout from the
 * cross axis. A cell gets the usual container set, and for it shouldAddWrapper is always false,
 * since is_row has already failed.
 */
export default createElement(
  GroupItemComponent,
  (cell) => ({ shouldAddWrapper: is_row(cell) && cell.should_add_extra_wrapper() }),
  (cell, { shouldAddWrapper }) =>
    is_row(cell)
      ? {
          properties: of_cross_axis,
          styles: [
            ...clickabilityStyles((cell as GroupItem).repeating_instance.element),
            ...crossAxisStyling(cell),
          ],
        }
      : {
          properties: containerProperties(shouldAddWrapper),
          styles: containerStyling(shouldAddWrapper),
        },
);
