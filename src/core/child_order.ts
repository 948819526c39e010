import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import * as order from '@/u/shared/compare';

/** A child as its node or as its instance. */
type Child = GenericElement | ElementInstance;
export type Comparison = (a: Child, b: Child) => number;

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
  const column = or_throw().app().element(cell.get_static_property('cell_main_axis_id'));
  return column?.exists() ? column : null;
}

export const button_type = (button: Child) => button.get_static_property('app_bar_button_type');

const leading_first: Comparison = (a, b) => {
  const type = button_type(a);
  if (type === button_type(b)) return by_order(a, b);
  return type === 'leading' ? -1 : 1;
};

/** The order in which the children of a container are drawn, by its layout. */
export const orders_by_layout = {
  fixed: by_zindex,
  relative: by_zindex,
  row: by_order,
  column: by_order,
  table: by_axis_index,
  table_cross_axis: by_column,
  app_bar: leading_first,
  short_list: by_order,
};
