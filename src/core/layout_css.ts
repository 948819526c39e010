import { get_functional_layout } from '@/constants/layouts';
import type { GenericElement } from '@/lang/elements/GenericElement';
import {
  type ChildCss,
  fixed_element_properties,
  flex_element_properties,
  relative_element_properties,
} from './child_css';
import { button_type, type Comparison, orders_by_layout } from './child_order';

export * from './child_css';
export { create_sort_fn } from './child_order';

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
    sort_fn: orders_by_layout.fixed,
    sort_property: 'zindex',
  },
  relative: {
    classes: 'relative',
    css_func: relative_element_properties,
    container_properties: {},
    element_properties: { nonant_alignment: 'nonant_alignment' },
    sort_fn: orders_by_layout.relative,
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
    sort_fn: orders_by_layout.row,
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
    sort_fn: orders_by_layout.column,
    sort_property: 'order',
  },
  table: {
    classes: 'table',
    css_func: no_css,
    container_properties: {},
    element_properties: {},
    sort_fn: orders_by_layout.table,
    sort_property: 'axis_index',
  },
  table_cross_axis: {
    classes: 'axis',
    css_func: no_css,
    container_properties: {},
    element_properties: {},
    sort_fn: orders_by_layout.table_cross_axis,
    sort_property: 'axis_index',
  },
  app_bar: {
    classes: 'app-bar',
    css_func: flex_element_properties('row'),
    acts_as: get_functional_layout('app_bar'),
    container_properties: {},
    element_properties: flex_child('vert_alignment'),
    sort_fn: orders_by_layout.app_bar,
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
    sort_fn: orders_by_layout.short_list,
    sort_property: 'order',
  },
};
