/** @jsxImportSource solid-js */
import { type Accessor, type JSX, useContext } from 'solid-js';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import type { Direction } from '@/web/elements/repeating_group_grid';
import type { TableInstance } from '@/web/elements/table_layout';
import { TableContext } from '../shared/tables';
import { onAfterMount } from './autorun_hooks';
import type { Separators } from './createBorderStyle';
import { type ListProps, RunRepeatingComponent } from './RunRepeatingComponent';

const scrolls = { overflow: 'auto', '-webkit-overflow-scrolling': 'touch' };

/** The rows of a table that come from its list. */
export function RunRepeatingTable(props: ListProps): JSX.Element {
  const { instance } = props;
  // The row holds the static settings of the list, while the layout and the drawn node belong to
  // its parent table. That is why the table is passed on as dataInstance.
  const table: TableInstance | null | undefined = instance.parent();
  const layout = table?.table_element_layout;
  const context = useContext(TableContext);
  // Without a table or its context there is nothing to scroll or to fill, so this leaves before
  // the mount hook is set. A missing layout is tested only after the hook, so such a table still
  // gets its scroll styles.
  if (!table || !context) return undefined;
  onAfterMount(() => void table.drawn_node?.css(scrolls));
  if (!layout) return undefined;

  // With rows given as 1, the index alone tells where an entry stands. Index 0 has no separator;
  // index 1 has one on its left in a horizontal table and on its top otherwise.
  const is_horizontal = context.direction === 'horizontal';
  const cell_props = (index: Accessor<number>): Separators => ({
    get hasTopBorder() {
      return !is_horizontal && index() > 0;
    },
    get hasLeftBorder() {
      return is_horizontal && index() > 0;
    },
    get firstRow() {
      return index() === 0;
    },
  });
  return (
    <RunRepeatingComponent
      {...props}
      dataInstance={table}
      layout={layout}
      fixedList={!!instance.get_static_property('fixed_number_repeating_axis')}
      showAllItems={false}
      scrollDirection={context.direction as Direction}
      rows={1}
      totalCells={evaluate_property(instance, 'fixed_number_repeating_axis_count') ?? 0}
      childProps={cell_props}
    />
  );
}
