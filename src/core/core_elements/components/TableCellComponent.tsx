/** @jsxImportSource solid-js */
import { type JSX, onCleanup, useContext } from 'solid-js';
import { CELL_ZINDEX, is_heading, TableContext } from '../shared/tables';
import { onAfterMount } from './autorun_hooks';
import {
  ChildWrapper,
  type ContainerProperties,
  containerProperties,
  containerStyling,
} from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { reading_sides } from './reading_sides';
import { basicStyling } from './styling';
import { NoWrapper } from './table/NoWrapper';

/**
 * Both parents describe an instance, so the container's is left out and the type from ElementProps
 * holds.
 */
interface Properties extends ElementProps, Omit<ContainerProperties, 'instance'> {
  mainAxisId: string;
  role: 'cell' | 'columnheader';
  hidden?: boolean;
  childStyles: ElementProps['childStyles'];
  children?: JSX.Element;
}

/** Where a row and a column of a table meet. */
function TableCellComponent(props: Properties): JSX.Element {
  const { instance } = props;
  const table = useContext(TableContext);
  const classes = () => ({ ...props.classList, [props.containerClass ?? '']: true });
  // Outside a table the cell is drawn as a plain container, without a role, and returns before the
  // hooks, so nothing is registered that would need to be undone.
  if (!table) {
    return (
      <div id={props.id} ref={props.ref} style={props.style} classList={classes()}>
        <ChildWrapper {...props} />
      </div>
    );
  }
  // Registering waits until after mounting, and the cleanup pairs with it: without it the table
  // would keep a cell that is gone.
  onAfterMount(() => table.registerTableCell(instance));
  onCleanup(() => table.deregisterTableCell(instance));

  // The separator lies on the side facing the next main axis: below in a horizontal table,
  // otherwise at the end of the reading direction.
  const end = table.direction === 'horizontal' ? 'border-bottom' : `border-${reading_sides().end}`;
  // The last main axis has no neighbour and so no separator. The table's two sizing results are
  // spread last and win over any of the same names set before them.
  const place = (): JSX.CSSProperties => ({
    position: 'relative',
    'box-sizing': 'border-box',
    ...(props.hidden && { display: 'none' }),
    [end]: props.mainAxisId === table.lastMainAxis ? 'none' : table.mainAxesSeparator.css,
    'z-index': CELL_ZINDEX,
    ...table.mainAxisSizingStyling(props.mainAxisId),
    ...table.tableCellSizing(instance),
  });
  // In edit mode the table's placement goes only to the wrapper, and the cell keeps its own
  // styles. In other modes the cell's div carries the placement itself, over its own styles.
  const style = () => (instance.edit_mode() ? props.style : { ...props.style, ...place() });
  const Wrapper = props.wrapper ?? NoWrapper;
  return (
    <Wrapper style={place()}>
      <div role={props.role} id={props.id} ref={props.ref} style={style()} classList={classes()}>
        <ChildWrapper {...props} />
      </div>
    </Wrapper>
  );
}

/**
 * Role and main axis id are fixed from the element before the rest is built. The same wrapper flag
 * goes to the container's properties and to its styling, so that markup and styles agree.
 */
export default createElement(
  TableCellComponent,
  (element) => ({
    shouldAddWrapper: element.should_add_extra_wrapper(),
    mainAxisId: element.get_static_property('cell_main_axis_id'),
    role: is_heading(element) ? 'columnheader' : 'cell',
  }),
  (element, { shouldAddWrapper }) => ({
    properties: containerProperties(shouldAddWrapper),
    styles: [...containerStyling(shouldAddWrapper), ...basicStyling(element)],
  }),
);
