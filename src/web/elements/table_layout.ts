import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_fitting_height, is_fitting_width } from '@/lang/evaluation/element_props';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { ListLayout } from './list_layout';

type Dimension = 'width' | 'height';

const whole = (css: string | null | undefined): number => Number.parseInt(css ?? '', 10) || 0;

/** What the element takes up, borders included. One that is hidden is shown for that moment. */
function outer_size(instance: WebElementInstance, dimension: Dimension): number {
  const node = instance.drawn_node?.[0];
  if (!node) return 0;
  const { display } = node.style;
  if (display === 'none') node.style.display = '';
  const size = node.getBoundingClientRect()[dimension];
  node.style.display = display;
  return size;
}

/**
 * Of a table: the items of the row that repeats. In a horizontal table that is a column. The columns lie
 * behind the cells, and find them through `TableContext`; the largest cell makes the others as wide.
 */
export class TableLayout extends ListLayout {
  readonly type = 'Table';

  override do_register(): void {
    this.data_source = () => evaluate_property(this.instance, 'data_source');
    super.do_register();
  }

  table_direction(): string {
    return this.instance.get_static_property('table_direction');
  }
  columns(): number {
    return 1;
  }
  estimate_one_row(): number {
    return 1;
  }
  /** The size of a page. */
  total_number_of_cells(): number {
    const axis = this.rows_of_table().find((one) => one.get_static_property('cross_axis_repeat'));
    if (!axis) return 1;
    return axis.get_static_property('fixed_number_repeating_axis')
      ? (evaluate_property(axis, 'fixed_number_repeating_axis_count') ?? 1)
      : this.guess_number_of_cells(axis);
  }

  /** As many rows as there is room for beside those that don't repeat. */
  guess_number_of_cells(axis: WebElementInstance): number {
    if (!axis.is_visible()) return 0;
    const dimension = this.table_direction() === 'vertical' ? 'height' : 'width';
    const total = this.inner_size(dimension);
    const used = this.size_of_others(axis, dimension, total);
    const css: string = evaluate_property(axis, `min_${dimension}_css`) ?? '100%';
    if (axis.run_mode() && css.includes('%')) {
      // While the table has no size of its own, the others take no share of it.
      const taken = total ? (used * 100) / total : 0;
      return Math.max(Math.ceil((100 - taken) / Math.max(whole(css), 1)), 1);
    }
    const available = Math.max(this.reach(axis, dimension), total - used);
    const row = Math.max(this.row_size(axis, dimension, css), 1);
    if (axis.run_mode()) return Math.max(Math.ceil(available / row), 1);
    const line = this.separator_width(dimension);
    return Math.max(Math.floor((available + line) / (row + line)), 1);
  }

  private rows_of_table(): WebElementInstance[] {
    const children = this.instance.current_children as readonly WebElementInstance[];
    return children.filter(({ element }) => element.type() === 'TableCrossAxis');
  }
  private inner_size(dimension: Dimension): number {
    const node = this.instance.drawn_node;
    return (dimension === 'height' ? node?.innerHeight() : node?.innerWidth()) ?? 0;
  }
  private size_of_others(axis: WebElementInstance, dimension: Dimension, total: number): number {
    const size_of = (other: WebElementInstance): number => {
      const [fits, is_single] = [`fit_${dimension}`, `single_${dimension}`].map((name) =>
        other.get_static_property(name),
      );
      if (fits && !is_single) return outer_size(other, dimension);
      const css: string = evaluate_property(other, `min_${dimension}_css`) ?? '0px';
      return css.includes('%') ? (total * Number.parseFloat(css)) / 100 : whole(css);
    };
    return this.rows_of_table()
      .filter((other) => other !== axis && other.is_visible_me())
      .reduce((sum, other) => sum + size_of(other), 0);
  }
  private row_size(axis: WebElementInstance, dimension: Dimension, css: string): number {
    const sample = axis.edit_mode() ? axis : (axis.current_children[0] as WebElementInstance);
    const is_measured =
      sample &&
      axis.get_static_property(`fit_${dimension}`) &&
      !axis.get_static_property(`single_${dimension}`);
    return is_measured ? outer_size(sample, dimension) : whole(css);
  }
  /** A table that grows with its rows is to fill what is left of the window. */
  private reach(axis: WebElementInstance, dimension: Dimension): number {
    const is_height = dimension === 'height';
    const grows = is_height ? is_fitting_height(this.instance) : is_fitting_width(this.instance);
    if (!axis.run_mode() || !grows) return 0;
    const { top = 0, left = 0 } = axis.drawn_node?.[0]?.getBoundingClientRect() ?? {};
    return Math.max(is_height ? innerHeight - top : innerWidth - left, 0);
  }
  private separator_width(dimension: Dimension): number {
    const separator = dimension === 'height' ? 'horizontal' : 'vertical';
    const style = evaluate_property(this.instance, `${separator}_separator_style`);
    if (style === 'none') return 0;
    return evaluate_property(this.instance, `${separator}_separator_width`) ?? 0;
  }
}

export type TableInstance = WebElementInstance & { table_element_layout?: TableLayout };
