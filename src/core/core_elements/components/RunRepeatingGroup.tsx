/** @jsxImportSource solid-js */
import type { Accessor, JSX } from 'solid-js';
import type { RepeatingGroupInstance } from '@/web/elements/repeating_group_layout';
import type { Separators } from './createBorderStyle';
import { createIndexFns } from './createIndexFns';
import { type ListProps, RunRepeatingComponent } from './RunRepeatingComponent';

interface Properties extends ListProps {
  instance: RepeatingGroupInstance;
}

/** The cells of a repeating group while the app runs. */
export function RunRepeatingGroup(props: Properties): JSX.Element {
  // Solid runs this body once for each mounted group, so instance and layout stay those of the
  // first run. A group without a layout draws nothing.
  const { instance } = props;
  const { repeating_group_layout: layout } = instance;
  if (!layout) return undefined;
  // The layout values go in as functions, and place() is called anew inside each getter below, so
  // rows and columns are worked out from the layout as it is when a border is asked for.
  const place = createIndexFns({
    scrollDirection: () => layout.scroll_direction(),
    columns: () => layout.columns(),
    rows: () => layout.rows(),
  });
  // Read once at setup, unlike place() and index(), so the getters keep to the same choice for the
  // life of the component.
  const is_masonry = layout.is_masonry();
  const cell_props = (index: Accessor<number>): Separators => ({
    get hasTopBorder() {
      // Row 0 has no cell above it and so no top border. An index that falls in row 1, column 0
      // gets a top border but no left one.
      return !is_masonry && place().indexToRow(index()) > 0;
    },
    get hasLeftBorder() {
      return !is_masonry && place().indexToColumn(index()) > 0;
    },
    get firstRow() {
      // Only masonry reports a first row, and there both border getters answer false.
      return is_masonry && place().indexToRow(index()) === 0;
    },
  });
  return (
    <RunRepeatingComponent
      {...props}
      layout={layout}
      fixedList={layout.fixed_list()}
      showAllItems={!!instance.get_static_property('show_all_items')}
      scrollDirection={layout.scroll_direction()}
      rows={layout.rows()}
      totalCells={layout.total_number_of_cells()}
      childProps={cell_props}
    />
  );
}
