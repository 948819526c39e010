/** @jsxImportSource solid-js */
import { createSignal, For, type JSX, onCleanup, useContext } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { UnexpectedError } from '@/u/shared/errors';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { CELL_ZINDEX, crossAxisStyling, TableContext } from '../shared/tables';
import { createWatcher, onAfterMount } from './autorun_hooks';
import { createElement, type ElementProps } from './createElement';
import { EditorContext } from './EditorContext';
import { defaultEventHandlers } from './event_handlers';
import { ComponentProperty, type ComponentStyle } from './properties';
import { RenderElement } from './RenderElement';
import { RunRepeatingTable } from './RunRepeatingTable';
import { reading_sides } from './reading_sides';
import { ThumbnailContext } from './ThumbnailContext';
import { NoWrapper } from './table/NoWrapper';

/**
 * The three values come from static properties of the row. In particular, repeating decides
 * between a row with children and a list of rows, and much of the code below branches on it.
 */
interface Properties extends ElementProps {
  index: number;
  repeating: boolean;
  stickyAxis: boolean;
}

/** A row of a table, or one for each item of the table's list. */
function TableCrossAxisComponent(props: Properties): JSX.Element {
  const { instance } = props;
  const id = instance.element_id();
  const table = useContext(TableContext);
  // A row can't do without its table: direction, separators and registration all come from it. So
  // this throws, whereas a lone cell can still be drawn.
  if (!table) throw new UnexpectedError('Table Component outside of a Table', { axisId: id });
  const is_horizontal = table.direction === 'horizontal';
  const is_edited = instance.edit_mode();
  // How many rows this one stands for, itself included. It stays 1 until the editing component
  // reports its dummies.
  const [count, set_count] = createSignal(1);
  // The extent across the row: its width in a horizontal table, its height otherwise.
  const size = createWatcher(
    () => (is_horizontal ? instance.current_width() : instance.current_height()),
    { fallback: 0 },
  );
  const is_visible = createWatcher(() => instance.is_visible_me(), { fallback: true });
  // The table gets an object of getters under the row's id. It is registered once, yet each read
  // gives the current size, index or visibility; plain values would stay as they were at mounting.
  onAfterMount(() =>
    table.registerCrossAxis(id, {
      get size() {
        return size();
      },
      get index() {
        return props.index;
      },
      get repeating() {
        return props.repeating;
      },
      // The signal counts only for a repeating row, so an ordinary one always answers 1.
      get count() {
        return props.repeating ? count() : 1;
      },
      get visible() {
        return is_visible();
      },
    }),
  );
  onCleanup(() => table.deregisterCrossAxis(id));

  // Set in the editor or in a thumbnail, in that order of preference. Without it, a repeating row
  // is drawn from its list by RunRepeatingTable.
  const Replacement =
    useContext(EditorContext)?.editRepeatingTable ??
    useContext(ThumbnailContext)?.editRepeatingTable;
  const sides = reading_sides();
  // In order: the border facing the next row, the edge a sticky row holds on to, and the dimension
  // that runs along the row. A horizontal table has its rows upright, so all three swap.
  const [end, start, along] = is_horizontal
    ? [`border-${sides.end}`, sides.start, 'height']
    : ['border-bottom', 'top', 'width'];
  const line = () => {
    // Being last isn't enough to drop the line: a repeating row with 3 dummies has a count of 4,
    // and its first copy still needs a line towards the next.
    const is_last = table.lastCrossAxis === id && count() === 1;
    return { [end as string]: is_last ? 'none' : table.crossAxesSeparator.css };
  };
  // One above the cells' z-index, so that the cells of other rows pass beneath it when scrolling.
  // A row that isn't sticky yields false, which Object.assign skips.
  const sticky = () =>
    props.stickyAxis && {
      position: 'sticky',
      [start as string]: '0px',
      'z-index': CELL_ZINDEX + 1,
    };
  // The watchers are made here, once, and only when something previews the rows; otherwise this
  // stays undefined and the optional calls below add nothing.
  const repeated = Replacement && follow_row_styles(instance);
  // Later sources win and false ones are skipped. In edit mode the line is left to the wrapper's
  // style. A repeating row with no preview gets no line here either, since RunRepeatingTable draws
  // the separators. The minimum comes last, so nothing can make the row shorter than its content.
  const style = (): JSX.CSSProperties =>
    Object.assign(
      { position: 'relative' },
      props.style,
      !is_edited && (Replacement || !props.repeating) && line(),
      Replacement && props.repeating && repeated?.inner(),
      !is_edited && !props.repeating && sticky(),
      { [`min-${along}`]: 'fit-content' },
    );
  // This goes to the wrapper. With content-box its separator is added outside the size, so the
  // line takes no room from the row.
  const outer = (): JSX.CSSProperties => ({
    ...line(),
    ...(props.repeating && repeated?.outer()),
    'box-sizing': 'content-box',
  });
  const separator = () => table.crossAxesSeparator;
  const ref = (node: HTMLElement) => {
    props.ref(node);
    // Those of the list hear of presses from whoever draws them.
    if (!props.repeating) defaultEventHandlers(node, () => instance);
  };
  const Wrapper = props.wrapper ?? NoWrapper;
  // The div is drawn in every case, but a repeating row has no role on it, and without a preview
  // it stays empty: its rows follow as siblings. With a preview it holds the original cells, and
  // the replacement adds the copies after it.
  return (
    <>
      <Wrapper style={outer()}>
        <div
          role={props.repeating ? undefined : 'row'}
          id={props.id}
          ref={ref}
          style={style()}
          classList={{ ...props.classList, 'kestro-cross-axis': true }}
        >
          {props.repeating ? Replacement && <Cells of={instance} /> : props.children}
        </div>
      </Wrapper>
      {props.repeating && !Replacement && (
        <RunRepeatingTable
          instance={instance}
          separatorStyle={separator().style}
          separatorColor={separator().color}
          separatorWidth={separator().width}
          turnedVisible={props.turnedVisible}
          cellSizing={{}}
        />
      )}
      {props.repeating && Replacement && (
        <Dynamic
          component={Replacement}
          {...props}
          dummySeparatorCss={table.mainAxesSeparator.css}
          separatorStyle={separator().style}
          separatorColor={separator().color}
          separatorWidth={separator().width}
          cellSizing={{ ...repeated?.outer(), ...repeated?.inner() }}
          setNumDummies={(dummies: number) => set_count(dummies + 1)}
        />
      )}
    </>
  );
}

/** Nobody else draws them: a row that repeats draws its own children. */
const Cells = (props: { of: WebElementInstance }) => (
  <For each={props.of.children}>
    {(instance) => {
      // Called before the child is rendered, because no parent drawing takes care of these
      // children.
      instance.handle_individual_draw();
      return <RenderElement instance={instance} />;
    }}
  </For>
);

/** Rows that a preview repeats are styled like those that it doesn't, within the wrapper and around it. */
function follow_row_styles(instance: WebElementInstance) {
  const styles = crossAxisStyling(instance.element);
  const runs = instance.run_mode();
  // Makes one watcher for each style at once and returns a function that merges their current
  // values. Where two styles set the same name, the later one wins.
  const merged = (chosen: ComponentStyle[]) => {
    const getters = chosen.map((one) => one.createClientWatcher(instance, undefined, () => true));
    return (): JSX.CSSProperties => Object.assign({}, ...getters.map((get) => get()));
  };
  // In edit mode the styles are split: outer positioning goes to the wrapper, the rest inside. In
  // run mode both get the full set. In a mode that is neither, the wrapper gets only the
  // positioning, while the inner part gets everything.
  return {
    outer: merged(runs ? styles : styles.filter(({ outerPositioning }) => outerPositioning)),
    inner: merged(
      instance.edit_mode() ? styles.filter(({ outerPositioning }) => !outerPositioning) : styles,
    ),
  };
}

/**
 * These settings are static, so they are read directly from the instance without evaluating an
 * expression.
 */
const fixed = (name: string, fallback: unknown) =>
  new ComponentProperty((instance) => instance.get_static_property(name), {
    fallback,
    noWaitVisible: true,
  });

/**
 * A repeating row gets no styles here. In a preview follow_row_styles builds them from the same
 * crossAxisStyling and divides them between wrapper and row, so listing them here as well would
 * apply them twice.
 */
export default createElement(TableCrossAxisComponent, undefined, (element) => ({
  properties: {
    index: fixed('axis_index', 0),
    repeating: fixed('cross_axis_repeat', false),
    stickyAxis: fixed('make_sticky', false),
  },
  styles: element.get_static_property('cross_axis_repeat') ? [] : crossAxisStyling(element),
}));
