/*
 * Feeds a list on an older page from its data source and tells the rest of the list how many cells
 * and rows it has. The grid supplies columns, rows and style, while the item count is kept here.
 * The row heights get both through this object, so grid, count and heights must describe the same
 * list.
 */
import {
  check_astable_loop,
  type StabilityMemory,
} from '@/core/core_elements/shared/repeating_groups';
import { SampleObject } from '@/db/values/samples';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { answer_list_actions } from '@/web/elements/list_actions';
import { ListLayout } from '@/web/elements/list_layout';
import { CellGrid } from './cell_grid';
import type { OlderList } from './older_list';
import { RowHeights } from './row_heights';

/** Of a list on a page of the older layout. */
export class OlderListLayout extends ListLayout {
  readonly type = 'RepeatingGroup';
  readonly grid = new CellGrid(this.instance);
  /**
   * Passed as functions, since the count changes later and the heights must read it afresh
   * whenever they settle.
   */
  readonly heights = new RowHeights(
    this.grid,
    () => this.count,
    () => this.last_row(),
  );
  /** Once the list was first seen. */
  list: OlderList | undefined = undefined;
  /** Items on show. */
  count = 0;
  /**
   * Kept as long as the layout, so that successive evaluations of the data source are checked
   * against the same memory.
   */
  private readonly memory: StabilityMemory = new Map();

  override do_register(): void {
    const { instance } = this;
    this.data_source = () => {
      const list = evaluate_property(instance, 'data_source');
      check_astable_loop(instance, list, this.memory);
      return list;
    };
    super.do_register();
    if (instance.run_mode()) answer_list_actions(this, () => this.grid.style === 'limit_items');
    // The delay lets the current registration finish before the sample is put into the state.
    if (instance.responsive_mode()) instance.setTimeout(() => this.show_sample(), 0);
  }
  protected override keeps_list(): boolean {
    return true;
  }
  private show_sample(): void {
    const type: string = this.instance.get_static_property('group_type') ?? 'user';
    const sample = new SampleObject(type);
    this.instance.state('list_data', or_throw().db_instance().static_list(type, [sample]));
  }

  total_number_of_cells(): number {
    return this.grid.page_size();
  }
  guess_number_of_cells(): number {
    return this.total_number_of_cells();
  }
  estimate_one_row(): number {
    return this.grid.columns;
  }
  /**
   * Blank places count only under 'limit_items', which keeps its full number of rows even without
   * items. Otherwise 7 items in 3 columns give 3 rows, and none give 0.
   */
  private last_row(): number {
    const { grid } = this;
    if (grid.style === 'limit_items') return grid.rows;
    if (grid.is_row) return 1;
    return Math.ceil(this.count / grid.columns);
  }
}

export type OlderListInstance = CellGrid['instance'] & { repeating_group_layout?: OlderListLayout };
