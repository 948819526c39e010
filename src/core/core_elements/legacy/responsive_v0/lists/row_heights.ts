import type { GroupItem } from '@/core/core_elements/shared/group_item_node';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { CellGrid } from './cell_grid';

const number_of = (cell: WebElementInstance): number => (cell.element as GroupItem).num + 1;

/** Keeps the cells of a row as high as the one that needs most, and the list as high as its rows. */
export class RowHeights {
  private readonly grid: CellGrid;
  /** How many cells show an item now. The others need no room. */
  private count: () => number;
  /** Of the rows that show an item, or a blank place. */
  private last_row: () => number;
  private readonly cells = new Map<WebElementInstance, number>();
  private readonly rows = new Map<number, number>();
  private is_due = false;

  constructor(grid: CellGrid, count: () => number, last_row: () => number) {
    this.grid = grid;
    this.count = count;
    this.last_row = last_row;
  }

  /** The content of the cell ends so much further down than its author drew it. */
  move(cell: WebElementInstance, movement: number): void {
    this.cells.set(cell, cell.element.get_height() + movement);
    this.settle_row(this.grid.row_of(number_of(cell)));
  }

  /** A cell that joins a row, or was placed anew, is as high as the others there. */
  join(cell: WebElementInstance): void {
    const row = this.grid.row_of(number_of(cell));
    const height = this.rows.get(row);
    if (height !== undefined) cell.drawn_node?.css('height', height + this.separator_above(row));
  }

  /** The list shows more or fewer items. */
  settle(): void {
    const rows = this.grid.row_of(Math.max(this.count(), 1));
    for (let row = 1; row <= rows; row++) this.settle_row(row);
    this.settle_list();
  }
  /** Other cells stand in a row than before. */
  forget_rows(): void {
    this.rows.clear();
  }

  private settle_row(row: number): void {
    const { grid } = this;
    const all = grid.instance.current_children as readonly WebElementInstance[];
    const first = grid.is_row ? 0 : (row - 1) * grid.columns;
    const last = Math.min(grid.is_row ? all.length : first + grid.columns, this.count());
    const cells = all.slice(first, last);
    if (!cells.length) return;
    const needed = cells.map((cell) => this.cells.get(cell) ?? cell.element.get_height());
    const height = Math.max(...needed);
    if (height === (this.rows.get(row) ?? grid.cell_height())) return;
    this.rows.set(row, height);
    for (const cell of cells) this.join(cell);
    this.settle_list();
  }
  private separator_above(row: number): number {
    return row > 1 ? this.grid.separator_width() : 0;
  }

  /** Many cells grow at once: the list takes its height when they are through. */
  private settle_list(): void {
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
    let height = this.grid.border_height();
    for (let row = 1; row <= rows; row++) {
      height += this.separator_above(row) + (this.rows.get(row) ?? usual);
    }
    return height;
  }
}
