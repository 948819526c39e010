/** @jsxImportSource solid-js */
import { type JSX, useContext } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_fitting_height, is_fitting_width } from '@/lang/evaluation/element_props';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { _get_separator_width } from '../shared/repeating_groups';
import type { RepeatingGroupLayoutStyle } from '../shared/repeating_layout';
import { createElement, type ElementProps } from './createElement';
import { EditorContext } from './EditorContext';
import { ComponentProperty, ComponentStyle } from './properties';
import { placedStyling } from './styling';
import { ThumbnailContext } from './ThumbnailContext';

/**
 * Used both as the selector of cell_size and as the key in childStyles, from where the minimum
 * sizes are handed on as cellSizing. Change one use and the cells lose their sizes.
 */
const CELLS = '> .ShortListItem';
const ROWS = 4;

/** In the editor: a phone's grid of cells, which the canvas repeats. */
function ShortListComponent(props: ElementProps): JSX.Element {
  // The editor's implementation comes before the thumbnail's. With neither context the div stays
  // empty: the children are drawn only inside the repeating component.
  const repeat =
    useContext(EditorContext)?.repeatingGroupImplementation ??
    useContext(ThumbnailContext)?.repeatingGroupImplementation;
  // Spread after props.style below, so these four values win over the same names among the
  // element's own styles.
  const grid = {
    display: 'grid',
    'justify-items': 'stretch',
    overflow: 'visible',
    'flex-wrap': 'nowrap',
  } as const;
  return (
    <div
      id={props.id}
      ref={props.ref}
      style={{ ...props.style, ...grid }}
      classList={props.classList}
    >
      {repeat && (
        <Dynamic component={repeat} {...props} cellSizing={props.childStyles[CELLS]}>
          {props.children}
        </Dynamic>
      )}
    </div>
  );
}

/**
 * For example, tracks(4, EQUAL) gives 'repeat(4, minmax(0, 1fr))'.
 */
const tracks = (count: number | 'auto-fill', size: string) => `repeat(${count}, ${size})`;
/**
 * The minimum of 0 lets a track become narrower than its content. A bare 1fr has an automatic
 * minimum, so one wide cell could make its column larger than the others.
 */
const EQUAL = 'minmax(0, 1fr)';

/**
 * Fixed columns share the width equally. Otherwise the browser fits in as many as the minimum cell
 * width allows: '120px' gives 'repeat(auto-fill, minmax(120px, 1fr))', which makes three columns
 * in 400px without gaps. The number of rows is the same in both cases.
 */
function grid_tracks(instance: ElementInstance) {
  const is_fixed = instance.get_static_property('fixed_columns');
  return {
    'grid-template-rows': tracks(ROWS, EQUAL),
    'grid-template-columns': is_fixed
      ? tracks(evaluate_property(instance, 'columns') ?? 0, EQUAL)
      : tracks(
          'auto-fill',
          `minmax(${evaluate_property(instance, 'cell_min_width_css') ?? '1fr'}, 1fr)`,
        ),
  };
}

interface ShortListInstance extends WebElementInstance {
  repeating_group_layout?: RepeatingGroupLayoutStyle;
}

/** A share is one of the list. */
function least(instance: ShortListInstance, dimension: 'width' | 'height'): string {
  // Each dimension has its own switch: fixed columns drop the minimum width, fixed rows the
  // minimum height. The tracks alone then set the size.
  const fixed = dimension === 'width' ? 'fixed_columns' : 'fixed_rows';
  if (instance.get_static_property(fixed)) return '';
  const css: string = evaluate_property(instance, `cell_min_${dimension}_css`) ?? '';
  // Only percentages need working out; a length such as '120px' is returned as it stands.
  if (!css.includes('%')) return css;
  const fits = dimension === 'width' ? is_fitting_width : is_fitting_height;
  // A list that takes its size from its cells can't also give them a share of that size, so no
  // minimum is set.
  if (fits(instance)) return '';
  // Of all the paths, only this one depends on the drawn size, so only here is the layout asked to
  // register for resizing.
  instance.repeating_group_layout?.register_resize();
  const whole = instance.drawn_node?.[dimension]() ?? 0;
  // The share is cut to a whole number and is at least 1, and the result is rounded down: '33.3%'
  // of 400 counts as 33 and gives 132px, '0%' gives 4px. A list not yet drawn measures 0 and gives
  // 0px.
  return `${Math.floor((whole * Math.max(Number.parseInt(css, 10) || 0, 1)) / 100)}px`;
}

/**
 * With content-box, a cell's padding and border are added outside these minimums instead of being
 * taken out of them.
 */
const cell_size = new ComponentStyle(
  (instance) => ({
    'min-width': least(instance as ShortListInstance, 'width'),
    'min-height': least(instance as ShortListInstance, 'height'),
    'box-sizing': 'content-box',
  }),
  { selector: CELLS, alwaysDynamic: true },
);

/**
 * Only the 'gap' spacing type sets gaps, each 0px when its property is missing. Other types add no
 * gap styles at all.
 */
const gaps = new ComponentStyle((instance) => {
  if (instance.get_static_property('spacing_type') !== 'gap') return {};
  const gap = (name: string) => `${evaluate_property(instance, `${name}_gap_shortlist`) ?? 0}px`;
  return { 'column-gap': gap('column'), 'row-gap': gap('row') };
});

const fixed = (name: string, fallback: string) =>
  new ComponentProperty((instance) => instance.get_static_property(name), { fallback });

/**
 * The three separator properties aren't used in this component's own markup; they reach the
 * repeating implementation through the spread of props. The width is taken from the element,
 * whereas colour and style are static properties of the instance.
 */
export const shortListComponent = createElement(ShortListComponent, undefined, (element) => ({
  properties: {
    separatorWidth: new ComponentProperty(() => _get_separator_width(element), { fallback: 0 }),
    separatorColor: fixed('separator_color', ''),
    separatorStyle: fixed('separator_style', 'none'),
  },
  styles: [
    ...placedStyling(element),
    new ComponentStyle((instance) => ({
      'min-height': evaluate_property(instance, 'min_height_css'),
    })),
    new ComponentStyle(grid_tracks),
    cell_size,
    gaps,
  ],
}));
