import { LIST_ITEMS } from '@/constants/mobile';
import { GroupItem } from '@/core/core_elements/shared/group_item_node';
import type { ElementInstance } from '@/core/element_instance';
import { ClientDBObject } from '@/db/values/ClientDBObject';
import type { AuthorValue } from '@/lang/contracts/values';
import { owner_error } from '@/logger';
import { page_loaded_key } from '@/u/client/page_loaded';
import { WaitFor } from '@/u/shared/async/k_async';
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

/** Makes the cell at the place `index`. Whoever asks for it keeps it. */
export function make_cell(
  list: ElementInstance,
  index: number,
  template: ElementInstance,
): ElementInstance {
  const node = new GroupItem(template, 0, index, list);
  const cell = list.make(node);
  cell._is_visible_me = true;
  node.instance = cell;
  cell.state('cell_index', index + 1);
  cell.register_self(list);
  return cell;
}

/** Adds the cell at the place `index` of a section to the list. */
export function addChild(
  list: ElementInstance,
  index: number,
  section: number,
  template: ElementInstance | null | undefined,
): ElementInstance | undefined {
  if (!template) return undefined;
  const cell = make_cell(list, index, template);
  cell.state('grouping_index', section);
  list.children.push(cell);
  return cell;
}

interface Section {
  header?: ElementInstance;
  /** In the order of their items. */
  cells: ElementInstance[];
}

/** The cells of a list live as long as the list, whoever draws it. */
const sections_of = new WeakMap<ElementInstance, Section[]>();

/** Cells that exist, and now have another item. */
export type Changed = [cell: ElementInstance, item: AuthorValue][];

/**
 * The cells for the loaded items, each section after its header. Those that are missing are made, and
 * have their item from the start: they are drawn but once. For the others `changed` tells the items.
 */
export function arrange(
  list: ElementInstance,
  groupings: Grouping[],
  loaded: (LoadedItems | undefined)[],
): { cells: ElementInstance[]; changed: Changed } {
  const sections = sections_of.get(list) ?? [];
  sections_of.set(list, sections);
  const template = list.state('repeating_instance');
  const header_template = list.state('section_header_instance');
  const cells: ElementInstance[] = [];
  const changed: Changed = [];

  const show = (cell: ElementInstance, item: AuthorValue, is_new: boolean) => {
    if (is_new) give(cell, item);
    else if (!is_same(items.get(cell), item)) changed.push([cell, item]);
    cells.push(cell);
  };

  groupings.forEach((grouping, at) => {
    sections[at] ??= { cells: [] };
    const section = sections[at];
    const children = loaded[at]?.children ?? [];
    if (header_template && (section.header || children.length || grouping.is_always_shown)) {
      const is_new = !section.header;
      section.header ??= addChild(list, at, at, header_template);
      if (section.header) show(section.header, grouping.rawGrouping ?? null, is_new);
    }
    children.forEach((item, index) => {
      const known = section.cells[index];
      const cell = known ?? addChild(list, index, at, template);
      if (!cell) return;
      section.cells[index] = cell;
      show(cell, item, !known);
    });
  });
  return { cells, changed };
}

/** Each page reads all things of the list again, as other objects. */
const is_same = (item: AuthorValue, other: AuthorValue): boolean =>
  item === other || (item instanceof ClientDBObject && item.is_equal_to(other));

/** What each cell was given last. */
const items = new WeakMap<ElementInstance, AuthorValue>();

/** Hands an item to a cell, which then shows it. */
export function give(cell: ElementInstance, item: AuthorValue): void {
  const is_new = !items.has(cell);
  items.set(cell, item);
  if (is_new) {
    WaitFor(page_loaded_key, () => cell.can_register_workflows()?.turn());
    cell.do_show();
  }
  cell.message('set_group_data', item);
}
