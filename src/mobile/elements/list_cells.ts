import { useLayoutEffect } from 'react';
import { LIST_ITEMS } from '@/constants/mobile';
import { make_cell } from '@/core/core_elements/shared/cells';
import { GroupItem } from '@/core/core_elements/shared/group_item_node';
import {
  type Arranged,
  type Entry,
  ItemCells,
  place,
} from '@/core/core_elements/shared/item_cells';
import { key_of } from '@/core/core_elements/shared/lists';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { owner_error } from '@/logger';
import { show_changes } from '@/u/shared/async/autorun';
import { get_or_make } from '@/u/shared/get_or_make';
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
export const draw_key = (instance: ElementInstance): string =>
  get_or_make(keys, instance, () => String(++last_key));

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
  cell.do_show();
  return cell;
}

const pools = new WeakMap<ElementInstance, Record<'items' | 'headers', ItemCells>>();

const pools_of = (list: ElementInstance) =>
  get_or_make(pools, list, () => ({ items: new ItemCells(), headers: new ItemCells() }));

const no_cells: Arranged = { cells: [], settle: () => false };

/**
 * A cell that was another item's is never seen with that in its new place. `measure` is for a list that
 * places its rows by the heights which it has measured: they were those of the last items.
 */
export function useSettled(settle: Arranged['settle'], measure?: () => void): void {
  useLayoutEffect(() => {
    if (!settle()) return;
    show_changes();
    measure?.();
  }, [settle]);
}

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
    const { children = [] } = loaded[section] ?? {};
    const key = key_of(group);
    // Items that are on their way have left their header here. Without a connection a group outlives
    // its last item.
    const awaits_items = !loaded[section] && headers.has(key);
    if (header_template && (children.length || is_always_shown || awaits_items)) {
      of_headers.push({ item, key, index: section, section });
    }
    if (!template) return;
    children.forEach((item, index) => {
      of_items.push({ item, key: key_of(item), index, section });
    });
  });

  const make =
    (from: ElementInstance | null) =>
    ({ index, section }: Entry) =>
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
    settle: () => [heads, rows].map(({ settle }) => settle()).includes(true),
  };
}
