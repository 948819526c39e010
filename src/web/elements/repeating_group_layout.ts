/*
 * Answers how many rows, columns and cells a repeating group has. Fixed numbers come from its
 * properties, others are counted from the tracks that the browser made. Before there are cells to
 * count, an estimate divides the visible room by the smallest size of a cell. A masonry is set up
 * only once a cell asks to be observed, and rearranging does nothing until then.
 */
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_fitting_height, is_fitting_width } from '@/lang/evaluation/element_props';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { answer_list_actions } from './list_actions';
import { ListLayout } from './list_layout';
import { Masonry } from './masonry';
import {
  count_tracks,
  type Direction,
  direction_of,
  has_fixed_columns,
  has_fixed_rows,
  is_masonry,
} from './repeating_group_grid';

/** The length in pixels, where a share is one of the whole. At least 1. */
function in_pixels(css: string | null | undefined, whole: number): number {
  // With a whole of 800, '25%' gives 200 and '200px' gives 200. Null or unreadable text gives 1,
  // which keeps the division in cells_within away from zero.
  const length = Number.parseFloat(css ?? '') || 0;
  return Math.max(css?.includes('%') ? (whole * length) / 100 : length, 1);
}

/** Of a repeating group. */
export class RepeatingGroupLayout extends ListLayout {
  readonly type = 'RepeatingGroup';
  private masonry: Masonry | undefined = undefined;

  override do_register(): void {
    const { instance } = this;
    // A function, so that each call evaluates the property anew.
    this.data_source = () => evaluate_property(instance, 'data_source');
    super.do_register();
    if (instance.run_mode()) answer_list_actions(this, () => this.fixed_list());
  }
  override destroy(): void {
    super.destroy();
    this.masonry?.disconnect();
  }

  scroll_direction(): Direction {
    return direction_of(this.instance);
  }
  is_rg_flex(): boolean {
    return this.scroll_direction() === 'flex_row';
  }
  /** Of the node that holds the cells. */
  classes(): string {
    const layout = this.is_rg_flex() ? 'kestro-rg-flex-row' : 'kestro-rg';
    return this.is_masonry() ? `${layout} masonry` : layout;
  }
  is_masonry(): boolean {
    return is_masonry(this.instance);
  }
  observe_masonry_cell(cell: HTMLElement): void {
    // Made with the first cell and kept for the rest. It gets a function for the node, which is
    // thus read when needed.
    this.masonry ??= new Masonry(() => this.instance.drawn_node?.[0]);
    this.masonry.observe(cell);
  }
  override rearrange(): void {
    this.masonry?.arrange();
  }
  /** Cells beside each other. */
  columns(): number {
    if (has_fixed_columns(this.instance)) return evaluate_property(this.instance, 'columns') ?? 1;
    return this.measured('columns');
  }
  rows(): number {
    if (has_fixed_rows(this.instance)) return evaluate_property(this.instance, 'rows') ?? 1;
    return this.measured('rows');
  }
  /**
   * The count holds for the present size only, hence the registering for resizes. It is at least
   * 1, as count_tracks gives 0 for a node that is absent or has no tracks.
   */
  private measured(kind: 'rows' | 'columns'): number {
    this.register_resize();
    return Math.max(count_tracks(this.instance.drawn_node?.[0], kind), 1);
  }
  /** Whether it shows its list page by page. */
  fixed_list(): boolean {
    return has_fixed_rows(this.instance) && has_fixed_columns(this.instance);
  }
  total_number_of_cells(): number {
    return this.rows() * this.columns();
  }

  /**
   * A row here lies across the scroll direction: in a horizontal list it is one column of cells,
   * as many as there are rows.
   */
  estimate_one_row(): number {
    const direction = this.scroll_direction();
    if (direction === 'horizontal') return this.rows();
    return direction === 'flex_row' ? this.cells_within('width') : this.columns();
  }
  /**
   * A vertical list 600 high with cells of at least 60, a gap of 8 and 3 columns: 600 / 68 rounds
   * up to 9, times 3 makes 27.
   */
  guess_number_of_cells(): number {
    const along = this.scroll_direction() === 'horizontal' ? 'width' : 'height';
    return this.cells_within(along) * this.estimate_one_row();
  }
  /** As many as would stand in what can be seen if each were as small as it may be. */
  private cells_within(dimension: 'width' | 'height'): number {
    const { instance } = this;
    const node = instance.drawn_node?.[0];
    if (!node) return 1;
    const is_width = dimension === 'width';
    const box = node.getBoundingClientRect();
    const own = is_width ? node.clientWidth : node.clientHeight;
    const grows = is_width ? is_fitting_width(instance) : is_fitting_height(instance);
    const window_left = is_width ? innerWidth - box.left : innerHeight - box.top;
    // An element that fits its content may still be empty and have no height. It is given the room
    // to the window's edge: from 300 down in a window of 900, that is 600.
    const room = Math.max(own, grows ? window_left : 0);
    const gap: number = evaluate_property(instance, is_width ? 'column_cell_gap' : 'row_cell_gap');
    // A percentage is taken of the element's own size, not of the room it might grow into.
    const cell = in_pixels(evaluate_property(instance, `cell_min_${dimension}_css`), own);
    // Rounded up, so a cell that is only partly in view counts as well.
    return Math.max(Math.ceil(room / (cell + (gap ?? 0))), 1);
  }
}

export type RepeatingGroupInstance = WebElementInstance & {
  repeating_group_layout?: RepeatingGroupLayout;
};
