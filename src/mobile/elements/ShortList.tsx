/*
 * Draws a list as a wrapping grid, with the cells side by side in a single container. The settings
 * become a grid, which together with the measured width gives the number of columns; the columns
 * give the number of rows, and the rows that useRows lets through decide how many items become
 * cells. A new width can therefore change the columns, and with them the rows and the cells that
 * are drawn. The last row is filled up with empty slots, so that separators run across it too.
 */
import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { ElementInstance } from '@/core/element_instance';
import type { ListWrapper } from '@/db/values/ListWrapper';
import type { AuthorValue } from '@/lang/contracts/values';
import { opacity_style, padding_style } from '@/native/style_hooks';
import { handleColor } from '../handleColor';
import { useLook } from '../hooks/look';
import { useWatcher } from '../hooks/watchers';
import { NativeElement } from '../NativeElement';
import type { NativeComponent } from '../nativeComponentRegistry';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { convertLength, placement_style } from '../styles/layoutHooks';
import { read, type Style } from '../styles/rules';
import { arrange_items, draw_key, initialize, useSettled } from './list_cells';
import { RowsToCome, useRows } from './rows_to_come';
import { ShortListContext } from './ShortListContext';

/**
 * The upper limit for any setting, and also the count when neither a number of columns nor a cell
 * width above zero is given.
 */
const MOST_COLUMNS = 100;
/** What a row leaves free, in percent: else inexact fractions could push its last cell down. */
const SLACK = 0.01;

const look = element_look(
  background_style,
  placement_style,
  border_style,
  opacity_style,
  padding_style,
);

/**
 * Shows all items of its list, in rows of equally wide cells. No view stands around a row, so that a
 * cell is drawn on when it moves to another one.
 */
export const ShortListElement: NativeComponent = ({ instance }) => {
  initialize(instance);
  const items = useItems(instance);
  // Zero until the first layout. A cell width in points then gives one column, since 0 / 100 is 0
  // and count_columns raises that to 1.
  const [width, measure] = useState(0);
  const grid = useLook(instance, get_grid);
  useEffect(() => instance.mark_children_drawn(), [instance]);

  const columns = grid ? count_columns(grid, width) : 1;
  const { drawn, to_come } = useRows(
    instance.state('repeating_instance'),
    Math.ceil(items.length / columns),
  );
  // Whole rows are asked for, and the last one may be short: 2 drawn rows of 3 columns ask for 6
  // cells, but a list of 5 items gives 5.
  const cells = useCells(instance, items, Math.min(drawn * columns, items.length));
  // How many slots the last row lacks: 7 cells in 3 columns give (3 - 1) % 3 = 2. The outer
  // remainder turns a full last row, 3 - 0, into 0 instead of a whole empty row.
  const rest = (columns - (cells.length % columns)) % columns;
  const slots = [...cells, ...Array.from({ length: rest }, () => undefined)];
  return (
    <ElementView instance={instance} look={look} style={styles.listContainer}>
      {!instance.state('repeating_instance') &&
        instance.children.map((child) => (
          <NativeElement key={child.element_id()} instance={child} />
        ))}
      <View
        style={[styles.list, grid?.list]}
        onLayout={(event) => measure(event.nativeEvent.layout.width)}
      >
        {slots.map((cell, at) => (
          <View
            key={cell ? draw_key(cell) : `empty ${at % columns}`}
            style={[
              place_in_row(at % columns, columns, grid?.gap),
              grid?.cell,
              at >= columns && grid?.row_separator,
              at % columns > 0 && grid?.cell_separator,
            ]}
          >
            {cell && (
              <ShortListContext value={in_short_list}>
                <NativeElement instance={cell} />
              </ShortListContext>
            )}
          </View>
        ))}
        {to_come && (
          <RowsToCome
            {...to_come}
            drawn={drawn}
            gap={Number(grid?.list?.rowGap ?? 0)}
            least_height={Number(grid?.cell.minHeight) || 0}
          />
        )}
      </View>
    </ElementView>
  );
};
ShortListElement.looks = [look, get_grid];

/**
 * Kept outside the component so that the context value stays the same object, and a redraw of the
 * list does not by itself redraw its readers.
 */
const in_short_list = { hasShortListParent: true };
/**
 * One shared array, so that a list without data gives the same items at each render and the memo
 * in useCells holds.
 */
const no_items: AuthorValue[] = [];

function useItems(list: ElementInstance): AuthorValue[] {
  const items = useWatcher(() => {
    const data: ListWrapper | null = list.state('list_data');
    return data ? data.all() : no_items;
  }, [list]);
  // A list whose data is null has no_items, which is truthy, so it stops loading too. Only when
  // the watcher gives nothing does the state stay as it is.
  useEffect(() => {
    if (items) list.state('loading', false);
  }, [list, items]);
  return items ?? no_items;
}

/** Of the first `count` items. */
function useCells(list: ElementInstance, items: AuthorValue[], count: number): ElementInstance[] {
  const { cells, settle } = useMemo(
    () => arrange_items(list, items.slice(0, count)),
    [list, items, count],
  );
  useSettled(settle);
  return cells;
}

interface Grid {
  /** Nothing where the width of the cells decides. */
  columns: number | undefined;
  /**
   * A number is measured against the width in points, a string against 100 percent.
   */
  cell_width: string | number | undefined;
  /** Between two columns, in points. */
  gap?: number;
  list?: Style;
  /**
   * Its minHeight may be a percent string; the rows to come then count with a least height of 0,
   * as Number makes NaN of it.
   */
  cell: Style;
  row_separator?: Style;
  cell_separator?: Style;
}

function get_grid(instance: ElementInstance): Grid {
  const grid: Grid = {
    columns: read(instance, 'fixed_columns') ? (read(instance, 'columns') ?? 1) : undefined,
    cell_width: convertLength(read(instance, 'cell_min_width_css')),
    cell: { minHeight: convertLength(read(instance, 'cell_min_height_css')) as Style['minHeight'] },
  };
  const spacing = read(instance, 'spacing_type');
  if (spacing === 'gap') {
    // place_in_row turns this into padding. With 12 and three columns the cells get 0 and 8, 4 and
    // 4, 8 and 0 on their left and right: each gives up 8, and neighbours stand 12 apart.
    grid.gap = Number(read(instance, 'column_gap_shortlist') ?? 0);
    grid.list = { rowGap: read(instance, 'row_gap_shortlist') ?? 0 };
  }
  if (spacing === 'separator') {
    const line = read(instance, 'separator_style');
    const borderStyle = line === 'none' ? undefined : line;
    const given = read(instance, 'separator_width');
    const width = given === 'hairline' ? StyleSheet.hairlineWidth : Number(given ?? 0);
    const color = handleColor(read(instance, 'separator_color'));
    const { minHeight: least } = grid.cell;
    // The border takes its room from the cell's height, so a least height in points grows by it:
    // 40 with a line of 2 becomes 42. This style comes after the cell's own in the list of styles
    // and so wins. A percent string can't be added to and stays.
    grid.row_separator = {
      borderStyle,
      borderTopWidth: width,
      borderTopColor: color,
      minHeight: typeof least === 'number' ? least + width : least,
    };
    grid.cell_separator = { borderStyle, borderLeftWidth: width, borderLeftColor: color };
  }
  return grid;
}

/** Each cell gives up as much for the gaps as the others, and the outer ones reach the edges. */
const place_in_row = (column: number, columns: number, gap = 0): Style => ({
  width: `${(100 - SLACK) / columns}%`,
  paddingLeft: (gap * column) / columns,
  paddingRight: (gap * (columns - 1 - column)) / columns,
});

/**
 * A fixed number of columns wins over the width of the cells. Otherwise as many cells as fit: at
 * least 100 points in a width of 350 give 3.5 and so 3, while "25%" gives 100 / 25 = 4 whatever
 * the width is.
 */
export function count_columns(
  { columns, cell_width }: Pick<Grid, 'columns' | 'cell_width'>,
  width: number,
): number {
  const least = Number.parseFloat(`${cell_width ?? 0}`);
  const room = typeof cell_width === 'string' ? 100 : width;
  const count = columns ?? (least > 0 ? room / least : MOST_COLUMNS);
  // The result is a whole number from 1 to MOST_COLUMNS. Zero and NaN become 1, so that callers
  // can divide by it.
  return Math.max(1, Math.min(Math.floor(count) || 1, MOST_COLUMNS));
}

const styles = StyleSheet.create({
  listContainer: { flexDirection: 'column', overflow: 'hidden' },
  list: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'stretch', height: 'auto' },
});
