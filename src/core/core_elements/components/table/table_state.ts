/*
 * Builds the state that the parts of one table share. Parts register their axes and cells here,
 * which writes to signals; the getters read those signals or memos over them, so a computation
 * that uses a getter runs again when an axis comes or goes. Sizes and places of the main axes are
 * left to MainAxes. Create it inside a reactive owner, since the memos and the size observer end
 * with that owner.
 */
import { type Accessor, createMemo, createSignal } from 'solid-js';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { FIRST_DIVIDER } from '../EditorContext';
import { reading_sides } from '../reading_sides';
import { type Css, MainAxes, type MainAxis } from './main_axes';
import { type Separator, separator } from './separators';

/** A row of a table, or a column where the table is horizontal. */
export interface CrossAxis {
  readonly size: number;
  readonly index: number;
  readonly repeating: boolean;
  /** The rows that it stands for. */
  readonly count: number;
  readonly visible: boolean;
}

/** What the table component follows of its element. */
export interface TableProperties {
  direction: string;
  verticalSeparatorStyle: string;
  verticalSeparatorWidth: number;
  verticalSeparatorColor: string;
  horizontalSeparatorStyle: string;
  horizontalSeparatorWidth: number;
  horizontalSeparatorColor: string;
  paddingLeft: number;
  paddingRight: number;
  paddingTop: number;
  paddingBottom: number;
}

interface Divider {
  show: boolean;
  type: string;
}
type Dividers = Record<string | symbol, Divider>;

const main_axis_of = (cell: WebElementInstance): string =>
  cell.get_static_property('cell_main_axis_id');

/** Through it the parts of a table find each other. */
export function create_table_state(props: TableProperties, keeps_cells: boolean) {
  // Read once, so the orientation stays as it was at creation, while separators and paddings are
  // read anew where they are used.
  const is_horizontal = props.direction === 'horizontal';
  const vertical = createMemo(() =>
    separator(
      props.verticalSeparatorStyle,
      props.verticalSeparatorWidth,
      props.verticalSeparatorColor,
    ),
  );
  const horizontal = createMemo(() =>
    separator(
      props.horizontalSeparatorStyle,
      props.horizontalSeparatorWidth,
      props.horizontalSeparatorColor,
    ),
  );
  // The main axes of a horizontal table are rows, so the horizontal lines divide them; otherwise
  // they are columns, divided by the vertical lines.
  const [main_separator, cross_separator]: Accessor<Separator>[] = is_horizontal
    ? [horizontal, vertical]
    : [vertical, horizontal];
  const main = new MainAxes({
    is_horizontal,
    separator: main_separator as Accessor<Separator>,
    padding: {
      // The sizes of the earlier axes are added to this: with a top padding of 10 and a first row
      // measured at 40, the strip of the second row starts at 50px.
      before: () => {
        if (is_horizontal) return props.paddingTop;
        return reading_sides().start === 'left' ? props.paddingLeft : props.paddingRight;
      },
      across: () =>
        is_horizontal
          ? props.paddingLeft + props.paddingRight
          : props.paddingTop + props.paddingBottom,
    },
  });

  const [cross, set_cross] = createSignal<Readonly<Record<string, CrossAxis>>>({});
  const sorted_cross = createMemo(() =>
    Object.entries(cross())
      .map(([id, axis]) => ({ id, axis }))
      .sort((a, b) => a.axis.index - b.axis.index),
  );
  // An axis that stands for no rows is passed over: with visible axes of counts 1, 5 and 0 in
  // order, the second is the last.
  const last_cross = createMemo(
    () => sorted_cross().findLast(({ axis }) => axis.visible && axis.count > 0)?.id,
  );

  const [cells, set_cells] = createSignal<Record<string, Record<string, WebElementInstance>>>({});
  // Without a kept cell the old entry is just dropped. Both levels are copied, since a signal that
  // is given the same object again tells nobody.
  const keep_cell = (cell: WebElementInstance, kept?: WebElementInstance) => {
    if (!keeps_cells) return;
    const id = main_axis_of(cell);
    set_cells((all) => {
      const { [cell.element_id()]: _before, ...others } = all[id] ?? {};
      return { ...all, [id]: kept ? { ...others, [cell.element_id()]: kept } : others };
    });
  };

  const [dividers, set_dividers] = createSignal<Dividers>({
    [FIRST_DIVIDER]: { show: false, type: 'DraggingIndicator' },
  });
  const [is_dragged, setMainAxisDragging] = createSignal(false);

  return {
    direction: props.direction,
    get shouldShowDivider() {
      return dividers();
    },
    // A divider named in the change is replaced whole; those it doesn't name stay as they were.
    setShouldShowDivider: (changed: Dividers) =>
      void set_dividers((before) => ({ ...before, ...changed })),
    setMainAxisDragging: (value: boolean) => void setMainAxisDragging(value),

    get mainAxes() {
      return main.axes();
    },
    registerMainAxis: (id: string, axis: MainAxis): Accessor<Css> => main.register(id, axis),
    deregisterMainAxis: (id: string): void => main.deregister(id),
    mainAxisSizingStyling: (id: string): Css => main.sizing(id),

    registerCrossAxis: (id: string, axis: CrossAxis): void =>
      void set_cross((before) => ({ ...before, [id]: axis })),
    deregisterCrossAxis: (id: string): void =>
      void set_cross(({ [id]: _gone, ...others }) => others),

    registerTableCell(cell: WebElementInstance): void {
      // A cell that has no outer canvas at this moment is not measured, so it has no part in the
      // size of its axis.
      main.observe(cell, main_axis_of(cell));
      keep_cell(cell, cell);
    },
    deregisterTableCell(cell: WebElementInstance): void {
      main.unobserve(cell);
      keep_cell(cell);
    },
    tableCellSizing: (cell: WebElementInstance): Css => main.cell_sizing(cell, main_axis_of(cell)),

    get mainAxesSeparator() {
      return (main_separator as Accessor<Separator>)();
    },
    get crossAxesSeparator() {
      return (cross_separator as Accessor<Separator>)();
    },
    get lastMainAxis() {
      return main.last();
    },
    get lastCrossAxis() {
      return last_cross();
    },

    /** For the table's own component. */
    own: { main, cells, sorted_cross, is_dragged },
  };
}

export type TableState = ReturnType<typeof create_table_state>;
