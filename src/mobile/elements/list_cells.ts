import { LIST_ITEMS } from '@/constants/mobile';
import { make_cell, release_workflows } from '@/core/core_elements/shared/cells';
import { GroupItem } from '@/core/core_elements/shared/group_item_node';
import { key_of } from '@/core/core_elements/shared/lists';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { owner_error } from '@/logger';
import { begin_anew } from './fresh_cells';
import type { Grouping, LoadedItems } from './list_sections';

const is_template = ({ element }: ElementInstance) => LIST_ITEMS.includes(element.type());
const order_of = (instance: ElementInstance): number => instance.get_static_property('order') ?? 0;

/** What stands around the cells, and what they are made from, is found once for each list. */
export function initialize(list: ElementInstance): void {
  if (list.state('list_initialized')) return;
  const { children } = list;
  const template = children.find(is_template);
  const header = children.find(({ element }) => element.type() === 'SectionHeader');
  const others = children
    .filter((child) => child !== header && !is_template(child))
    .sort((a, b) => order_of(a) - order_of(b));
  const place = template ? order_of(template) : Number.POSITIVE_INFINITY;
  const before = others.filter((child) => order_of(child) < place);
  const after = others.filter((child) => order_of(child) >= place);
  if (!template) {
    owner_error('List without an item', {
      display: `List "${list.element.get_name(true)}" has no item to repeat`,
      element_id: list.element_id(),
    });
  }

  list.state('loading', true);
  if (template) list.state('repeating_instance', template);
  if (header) list.state('section_header_instance', header);
  list.state('header_elements', before);
  list.state('footer_elements', after);
  list.state('list_initialized', true);
}

/** The type of what a cell repeats; nothing for other elements. */
export const getRepeatingType = ({ element }: ElementInstance): string | undefined =>
  element instanceof GroupItem ? element.repeating_instance.element.type() : undefined;

const keys = new WeakMap<ElementInstance, string>();
let last_key = 0;

/**
 * For whatever draws the elements of a list: the drawn row moves with its cell, and so do the focus
 * and the keyboard. The id of a cell changes with its place.
 */
export function draw_key(instance: ElementInstance): string {
  let key = keys.get(instance);
  if (!key) {
    key = String(++last_key);
    keys.set(instance, key);
  }
  return key;
}

/** An item, and where the list shows it. */
interface Entry {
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

interface Arranged {
  /** In the order of their items. */
  cells: ElementInstance[];
  /** Hands the cells what is new to them. To be called once they are on the screen. */
  settle(): void;
}

type Make = (entry: Entry) => ElementInstance;

/**
 * The cells of a list, or the headers of its sections. They live as long as the list, whoever draws
 * it. An item keeps the cell that shows it, wherever it moves: who types in a row, or has swiped it,
 * goes on. A new item takes the cell of one that is gone.
 */
class Pool {
  /** As they stand on the screen, then those whose items are gone. */
  private cells: ElementInstance[] = [];

  has(key: unknown): boolean {
    return this.cells.some((cell) => key_in(cell) === key);
  }

  /** Missing cells are made, and have their item from the start: they are drawn but once. */
  arrange(entries: Entry[], make: Make): Arranged {
    const found = this.find(entries);
    const known = new Set(found);
    const gone = this.cells.filter((cell) => !known.has(cell));
    const add = (entry: Entry) => {
      const cell = make(entry);
      give(cell, entry);
      this.cells.push(cell);
      return cell;
    };
    const cells = entries.map((entry, at) => found[at] ?? gone.pop() ?? add(entry));
    return { cells, settle: () => this.settle(cells, entries) };
  }

  private settle(cells: ElementInstance[], entries: Entry[]): void {
    const on_screen = new Set(cells);
    this.cells = [...cells, ...this.cells.filter((cell) => !on_screen.has(cell))];
    entries.forEach((entry, at) => {
      const cell = cells[at] as ElementInstance;
      if (!is_same(shown.get(cell), entry)) give(cell, entry);
    });
  }

  /** The cell that shows each item; of equal items the first has the first cell. */
  private find(entries: Entry[]): (ElementInstance | undefined)[] {
    const { cells } = this;
    const same = entries.findIndex(({ key }, at) => !cells[at] || key_in(cells[at]) !== key);
    // Most often nothing has changed, or the list has grown at its end.
    if (same < 0) return cells.slice(0, entries.length);
    const others = new Map<unknown, ElementInstance[]>();
    for (const cell of cells.slice(same)) {
      const equal = others.get(key_in(cell));
      if (equal) equal.push(cell);
      else others.set(key_in(cell), [cell]);
    }
    return entries.map(({ key }, at) => (at < same ? cells[at] : others.get(key)?.shift()));
  }
}

const key_in = (cell: ElementInstance): unknown => shown.get(cell)?.key;

const is_same = (a: Entry | undefined, b: Entry): boolean =>
  a !== undefined && a.key === b.key && a.index === b.index && a.section === b.section;

/** Adds a cell to the list, at the place `index` of a section where it has any. */
export function addChild(
  list: ElementInstance,
  index: number,
  section: number | undefined,
  template: ElementInstance,
): ElementInstance {
  const cell = make_cell(template, index, list);
  place(cell, index, section);
  cell.register_self(list);
  list.children.push(cell);
  return cell;
}

function place(cell: ElementInstance, index: number, section?: number): void {
  (cell.element as GroupItem).num = index;
  cell.state('cell_index', index + 1);
  if (section !== undefined) cell.state('grouping_index', section);
}

/** Hands an item to a cell, which then shows it at its place. */
function give(cell: ElementInstance, entry: Entry): void {
  const last = shown.get(cell);
  shown.set(cell, entry);
  if (last) place(cell, entry.index, entry.section);
  else {
    release_workflows(cell);
    cell.do_show();
  }
  // Also names the cell, by its item and its place.
  cell.message('set_group_data', entry.item);
  if (last && last.key !== entry.key) begin_anew(cell);
}

interface Pools {
  items: Pool;
  headers: Pool;
}

const pools = new WeakMap<ElementInstance, Pools>();

function pools_of(list: ElementInstance): Pools {
  const known = pools.get(list) ?? { items: new Pool(), headers: new Pool() };
  pools.set(list, known);
  return known;
}

const no_cells: Arranged = { cells: [], settle() {} };

/** The cells for the items of a list without sections. */
export function arrange_items(list: ElementInstance, items: readonly AuthorValue[]): Arranged {
  const template: ElementInstance | null = list.state('repeating_instance');
  if (!template) return no_cells;
  const entries = items.map((item, index) => ({ item, key: key_of(item), index }));
  return pools_of(list).items.arrange(entries, ({ index }) =>
    addChild(list, index, undefined, template),
  );
}

/** The cells for the loaded items, each section after its header. */
export function arrange(
  list: ElementInstance,
  groupings: Grouping[],
  loaded: (LoadedItems | undefined)[],
): Arranged {
  const template: ElementInstance | null = list.state('repeating_instance');
  const header_template: ElementInstance | null = list.state('section_header_instance');
  const { items, headers } = pools_of(list);
  const of_items: Entry[] = [];
  const of_headers: Entry[] = [];
  groupings.forEach(({ group, rawGrouping: item = null, is_always_shown }, section) => {
    const children = loaded[section]?.children ?? [];
    const key = key_of(group);
    if (header_template && (children.length || is_always_shown || headers.has(key))) {
      of_headers.push({ item, key, index: section, section });
    }
    if (!template) return;
    children.forEach((item, index) => {
      of_items.push({ item, key: key_of(item), index, section });
    });
  });

  const make =
    (from: ElementInstance | null): Make =>
    ({ index, section }) =>
      addChild(list, index, section, from as ElementInstance);
  const rows = items.arrange(of_items, make(template));
  if (!header_template) return rows;
  const heads = headers.arrange(of_headers, make(header_template));
  const sections = [...of_headers, ...of_items].map(({ section }) => section as number);
  return {
    cells: [...heads.cells, ...rows.cells]
      .map((cell, at) => ({ cell, section: sections[at] as number }))
      // Within a section they keep their order, in which its header comes first.
      .sort((a, b) => a.section - b.section)
      .map(({ cell }) => cell),
    settle() {
      heads.settle();
      rows.settle();
    },
  };
}
