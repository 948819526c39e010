import { count_tracks } from './repeating_group_grid';

/**
 * Moves each cell of a grid up to the one above it. The rows of the grid stand where their lowest cell
 * would begin, so a cell's margin follows from the heights alone, and nothing is measured twice.
 */
export class Masonry {
  private readonly grid: () => HTMLElement | undefined;
  private readonly cells = new Set<Element>();
  private readonly sizes = new ResizeObserver(() => this.arrange());

  constructor(grid: () => HTMLElement | undefined) {
    this.grid = grid;
  }

  observe(cell: HTMLElement): void {
    this.cells.add(cell);
    this.sizes.observe(cell);
  }
  disconnect(): void {
    this.sizes.disconnect();
  }

  /** In the order in which they stand. */
  arrange(): void {
    const shown = ([...(this.grid()?.children ?? [])] as HTMLElement[]).filter(
      (cell) => this.cells.has(cell) && cell.offsetParent,
    );
    const heights = shown.map((cell) => cell.getBoundingClientRect().height);
    const columns = Math.max(count_tracks(this.grid(), 'columns'), 1);
    /** Where the next cell of each column begins, and the next row. */
    const ends: number[] = Array(columns).fill(0);
    let row = 0;
    shown.forEach((cell, at) => {
      const column = at % columns;
      if (!column) row = Math.max(...ends);
      const top = ends[column] as number;
      cell.style.marginTop = `${top - row}px`;
      ends[column] = top + (heights[at] as number);
    });
  }
}
