import { get_functional_layout } from '@/constants/layouts';
import type { ElementInstance } from '@/core/element_instance';
import appquery from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';
import * as order from '@/u/shared/compare';
import {
  type ChildCss,
  fixed_element_properties,
  flex_element_properties,
  relative_element_properties,
} from './child_css';

export * from './child_css';

/** A child as its node or as its instance. */
type Child = GenericElement | ElementInstance;
type Comparison = (a: Child, b: Child) => number;

/** How a container lays out its children. */
export interface LayoutEntry {
  /** Of the container in a web page. */
  classes: string;
  /** How a web page places a child. */
  css_func: ChildCss;
  /** Properties of the container, and of each child, that the layout reads, by the names it uses. */
  container_properties: Readonly<Record<string, string>>;
  element_properties: Readonly<Record<string, string>>;
  /** The order in which the children are drawn; `sort_property` is what gives it. */
  sort_fn: Comparison;
  sort_property: string;
  /** The layout whose rules this one follows. */
  acts_as?: string;
  /** The elements among which a child has its place; else all of the container. */
  get_siblings?(element: GenericElement): GenericElement[];
}

const id_of = (child: Child) => ('element_id' in child ? child.element_id() : child.id());

/** By a property of the children. One that is no number counts as 0; equals go by their ids. */
export function create_sort_fn(property: string): Comparison {
  const place = (child: Child) => Number(child.get_static_property(property)) || 0;
  return (a, b) => place(a) - place(b) || order.compare(id_of(a), id_of(b));
}

const by_zindex = create_sort_fn('zindex');
const by_order = create_sort_fn('order');
const by_axis_index = create_sort_fn('axis_index');

/** The cells of a row follow their columns. Those whose column is gone come last. */
const by_column: Comparison = (a, b) => columns_in_order(column_of(a), column_of(b));
const columns_in_order = order.filterNulls(by_axis_index);

function column_of(cell: Child): GenericElement | null {
  const column = appquery.element(cell.get_static_property('cell_main_axis_id'));
  return column?.exists() ? column : null;
}

const button_type = (button: Child) => button.get_static_property('app_bar_button_type');

const leading_first: Comparison = (a, b) => {
  const type = button_type(a);
  if (type === button_type(b)) return by_order(a, b);
  return type === 'leading' ? -1 : 1;
};

/** Its parts place each other. */
const no_css: ChildCss = () => ({});

const flex_child = (across: string) => ({ [across]: 'align_self', order: 'order' });

/** By container layout. */
export const LAYOUT_PROPERTIES: Readonly<Record<string, LayoutEntry>> = {
  fixed: {
    classes: 'fixed',
    css_func: fixed_element_properties,
    container_properties: {},
    element_properties: { top: 'top', left: 'left' },
    sort_fn: by_zindex,
    sort_property: 'zindex',
  },
  relative: {
    classes: 'relative',
    css_func: relative_element_properties,
    container_properties: {},
    element_properties: { nonant_alignment: 'nonant_alignment' },
    sort_fn: by_zindex,
    sort_property: 'zindex',
  },
  row: {
    classes: 'flex row',
    css_func: flex_element_properties('row'),
    container_properties: {
      container_horiz_alignment: 'container_alignment',
      use_gap: 'use_gap',
      row_gap: 'row_gap',
      column_gap: 'column_gap',
    },
    element_properties: flex_child('vert_alignment'),
    sort_fn: by_order,
    sort_property: 'order',
  },
  column: {
    classes: 'flex column',
    css_func: flex_element_properties('column'),
    container_properties: {
      container_vert_alignment: 'container_alignment',
      use_gap: 'use_gap',
      row_gap: 'row_gap',
    },
    element_properties: flex_child('horiz_alignment'),
    sort_fn: by_order,
    sort_property: 'order',
  },
  table: {
    classes: 'table',
    css_func: no_css,
    container_properties: {},
    element_properties: {},
    sort_fn: by_axis_index,
    sort_property: 'axis_index',
  },
  table_cross_axis: {
    classes: 'axis',
    css_func: no_css,
    container_properties: {},
    element_properties: {},
    sort_fn: by_column,
    sort_property: 'axis_index',
  },
  app_bar: {
    classes: 'app-bar',
    css_func: flex_element_properties('row'),
    acts_as: get_functional_layout('app_bar'),
    container_properties: {},
    element_properties: flex_child('vert_alignment'),
    sort_fn: leading_first,
    sort_property: 'order',
    get_siblings: (element) =>
      (element.parent()?.elements().to_array() ?? []).filter(
        (other) => button_type(other) === button_type(element),
      ),
  },
  short_list: {
    classes: 'short-list',
    css_func: no_css,
    container_properties: {},
    element_properties: {},
    sort_fn: by_order,
    sort_property: 'order',
  },
};
