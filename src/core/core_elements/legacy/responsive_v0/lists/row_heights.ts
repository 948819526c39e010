import type { GroupItem } from '@/core/core_elements/shared/group_item_node';
import { get_external_border_height } from '@/core/core_elements/shared/repeating_groups';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { CellGrid } from './cell_grid';

const number_of = (cell: WebElementInstance): number => (cell.element as GroupItem).num + 1;

/** Keeps the cells of a row as high as the one that needs most, and the list as high as its rows. */
export class RowHeights {
  private readonly grid: CellGrid;
  /** Of the rows that a cell shows now. */
  private last_row: () => number;
  private readonly cells = new Map<WebElementInstance, number>();
  private readonly rows = new Map<number, number>();
  private is_due = false;

  constructor(grid: CellGrid, last_row: () => number) {
    this.grid = grid;
    this.last_row = last_row;
  }

  /** The content of the cell ends so much further down than its author drew it. */
  move(cell: WebElementInstance, movement: number): void {
    this.cells.set(cell, cell.element.get_height() + movement);
    this.settle_row(this.grid.row_of(number_of(cell)));
  }

  private settle_row(row: number): void {
    const { grid } = this;
    const all = grid.instance.current_children as readonly WebElementInstance[];
    const first = grid.is_row ? 0 : (row - 1) * grid.columns;
    const cells = all.slice(first, grid.is_row ? undefined : first + grid.columns);
    const needed = cells.map((cell) => this.cells.get(cell) ?? cell.element.get_height());
    const height = Math.max(...needed);
    if (height === (this.rows.get(row) ?? grid.cell_height())) return;
    this.rows.set(row, height);
    for (const cell of cells) {
      cell.drawn_node?.css('height', height + this.separator_above(row));
    }
    this.settle_list();
  }
  private separator_above(row: number): number {
    return row > 1 ? this.grid.separator_width() : 0;
  }

  /** Many cells grow at once: the list takes its height when they are through. */
  settle_list(): void {
    if (this.is_due || this.grid.style === 'infinite_scroll') return;
    this.is_due = true;
    queueMicrotask(() => {
      this.is_due = false;
      this.grid.instance.set_height(this.list_height());
    });
  }
  private list_height(): number {
    const rows = this.last_row();
    if (!rows) return 0;
    const usual = this.grid.cell_height();
    let height = get_external_border_height(this.grid.instance.element);
    for (let row = 1; row <= rows; row++) {
      height += this.separator_above(row) + (this.rows.get(row) ?? usual);
    }
    return height;
  }
}
