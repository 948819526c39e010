import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { reset_inputs_and_groups } from '../core_elements_utilities/element_utils';
import { release_workflows } from './cells';
import { begin_anew } from './fresh_cells';
import type { GroupItem } from './group_item_node';

/** An item, and where the list shows it. */
export interface Entry {
  item: AuthorValue;
  /** Equal for equal items. */
  key: unknown;
  /** Within the section, from 0. */
  index: number;
  /** Nothing in a list that has none. */
  section?: number;
}

/** What each cell really shows: a draw can be dropped, and with it what was planned for a cell. */
const shown = new WeakMap<ElementInstance, Entry>();

/** Of a cell that is out of use. */
const nothing: Entry = { item: null, key: Symbol('nothing'), index: -1 };

export interface Arranged<Cell = ElementInstance> {
  /** In the order of their items. */
  cells: Cell[];
  /**
   * Hands the cells what is new to them, and tells whether anything was. To be called once they are on
   * the screen.
   */
  settle(): boolean;
}

/**
 * The cells of a list, or the headers of its sections. They live as long as the list, whoever draws
 * it. An item keeps the cell that shows it, wherever it moves: who types in a row, or has swiped it,
 * goes on. A new item takes the cell of one that is gone.
 */
export class ItemCells<Cell extends ElementInstance = ElementInstance> {
  /** As they stand on the screen, then those whose items are gone. */
  all: readonly Cell[] = [];

  has(key: unknown): boolean {
    return this.all.some((cell) => key_in(cell) === key);
  }

  /** Missing cells are made, and have their item from the start: they are drawn but once. */
  arrange(entries: readonly Entry[], make: (entry: Entry) => Cell): Arranged<Cell> {
    const found = this.find(entries);
    const known = new Set(found);
    const gone = this.all.filter((cell) => !known.has(cell)).values();
    const made: Cell[] = [];
    const add = (entry: Entry) => {
      const cell = make(entry);
      give(cell, entry);
      made.push(cell);
      return cell;
    };
    const cells = entries.map((entry, at) => found[at] ?? gone.next().value ?? add(entry));
    if (made.length) this.all = [...this.all, ...made];
    return { cells, settle: () => this.settle(cells, entries) };
  }

  private settle(cells: Cell[], entries: readonly Entry[]): boolean {
    const on_screen = new Set(cells);
    this.all = [...cells, ...this.all.filter((cell) => !on_screen.has(cell))];
    const changed = entries.flatMap((entry, at) => {
      const cell = cells[at] as Cell;
      return is_same(shown.get(cell), entry) ? [] : { cell, entry };
    });
    for (const { cell, entry } of changed) give(cell, entry);
    return changed.length > 0;
  }

  /** The cell that shows each item; of equal items the first has the first cell. */
  private find(entries: readonly Entry[]): (Cell | undefined)[] {
    const { all } = this;
    const same = entries.findIndex(({ key }, at) => !all[at] || key_in(all[at]) !== key);
    // Most often nothing has changed, or the list has grown at its end.
    if (same < 0) return all.slice(0, entries.length);
    const others = new Map<unknown, Cell[]>();
    for (const cell of all.slice(same)) {
      const equal = others.get(key_in(cell));
      if (equal) equal.push(cell);
      else others.set(key_in(cell), [cell]);
    }
    return entries.map(({ key }, at) => (at < same ? all[at] : others.get(key)?.shift()));
  }
}

/** Equal for equal items. */
export const key_in = (cell: ElementInstance): unknown => shown.get(cell)?.key;

const is_same = (a: Entry | undefined, b: Entry): boolean =>
  a !== undefined && a.key === b.key && a.index === b.index && a.section === b.section;

export function place(cell: ElementInstance, index: number, section?: number): void {
  (cell.element as GroupItem).num = index;
  cell.state('cell_index', index + 1);
  if (section !== undefined) cell.state('grouping_index', section);
}

/** Hands an item to a cell, which then shows it at its place. */
function give(cell: ElementInstance, entry: Entry): void {
  const last = shown.get(cell);
  shown.set(cell, entry);
  if (last) place(cell, entry.index, entry.section);
  else release_workflows(cell);
  // Also names the cell, by its item and its place.
  cell.message('set_group_data', entry.item);
  if (last && last !== nothing && last.key !== entry.key) begin_anew(cell);
}

/** What users did in the cell goes with its item. */
export function empty(cell: ElementInstance): void {
  const last = shown.get(cell);
  if (!last || last === nothing) return;
  shown.set(cell, nothing);
  reset_inputs_and_groups(cell, true);
  begin_anew(cell);
}
