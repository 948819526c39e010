import { type Accessor, createMemo } from 'solid-js';
import type { Direction } from '@/web/elements/repeating_group_grid';
import { createWatcher } from './autorun_hooks';

interface Grid {
  scrollDirection(): Direction;
  columns(): number;
  rows(): number;
}

interface IndexFns {
  indexToRow(index: number): number;
  indexToColumn(index: number): number;
}

const first = () => 0;
const in_first: IndexFns = { indexToRow: first, indexToColumn: first };

/** Where the cells of a grid stand, by their places in the list. */
export function createIndexFns(grid: Grid): Accessor<IndexFns> {
  // A list is compared by what is in it: a grid that is resized and keeps its columns tells nobody.
  const shape = createWatcher((): [Direction, number] => {
    const direction = grid.scrollDirection();
    return [direction, direction === 'horizontal' ? grid.rows() : grid.columns()];
  });
  return createMemo(() => {
    const [direction, across = 1] = shape() ?? [];
    const along = (index: number) => Math.floor(index / across);
    const beside = (index: number) => index % across;
    if (direction === 'vertical') return { indexToRow: along, indexToColumn: beside };
    if (direction === 'horizontal') return { indexToRow: beside, indexToColumn: along };
    return in_first;
  });
}
