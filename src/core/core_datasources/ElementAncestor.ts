/*
 * Finds an element of a wanted type around the current one and gives that element or, with
 * fetch_data, the data of a cell. The type is worked out in two ways: get_ktype climbs the
 * definition and uses content_type, while get_runmode_ktype climbs the live instances and uses
 * shown_type. Evaluation and shown_type both start from find_cell, so that value and type rest on
 * the same cell when one matches.
 */
import { LIST_ITEMS, LIST_TYPES } from '@/constants/mobile';
import { get_group_by_ktype_id } from '@/db/query_utils';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import {
  get_ancestor_element,
  get_runmode_element_ancestor_instance,
} from '@/lang/evaluation/element_ancestors';
import type { Instance } from '@/lang/evaluation/instance';
import * as state_keys from '@/lang/evaluation/state_keys';
import * as ktypes from '@/lang/ktypes';

type Node = GenericElement | null | undefined;

const _get_ktype_for_element = (node: Node): KtypeObject =>
  ktypes.get(node?.get_static_property('group_type') ?? 'null');

/** An element of a type around this one or, with `fetch_data`, what that one's cell shows. */
export const ElementAncestor: DatasourcePlugin & {
  _get_ktype_for_element: typeof _get_ktype_for_element;
} = {
  field_names: { fetch_data: {}, ancestor_type: {} },
  get_ktype(get_property, node) {
    const ancestor = get_ancestor_element(get_property('ancestor_type'), node);
    return get_property('fetch_data')
      ? content_type(ancestor)
      : (ancestor?.get_ktype_id() ?? 'null');
  },
  get_runmode_ktype(_stored, { element }, { fetch_data, ancestor_type }) {
    return fetch_data
      ? shown_type(ancestor_type, element)
      : get_runmode_element_ancestor_instance(ancestor_type, element)?.element.get_ktype_id();
  },
  evaluate({ fetch_data, ancestor_type }, { element }, ktype) {
    // If no cell up the chain sits in an element of the wanted type, the nearest cell of whatever
    // kind answers.
    const found = fetch_data
      ? (find_cell(ancestor_type, element) ?? nearest_cell(element))?.state('group_data')
      : get_runmode_element_ancestor_instance(ancestor_type, element);
    return found ?? ktype.get_kestro_null();
  },
  get_unique_string: ({ ancestor_type }) => state_keys.ElementAncestor() + ancestor_type,
  is_client_state: () => true,
  _get_ktype_for_element,
};

/** The type of what the element shows, as far as the definition tells. */
function content_type(element: Node): string | KtypeObject {
  // For the item types below, the parent is the list, and the list is what carries the type.
  const list = element?.parent();
  switch (element?.type()) {
    case 'ShortListItem':
    case 'SelectableListItem':
      // list_data is itself a list, so its inner type is that of one item.
      return list?.get_state_value('list_data').inner() ?? 'null';
    case 'SectionHeader':
      return section_type(_get_ktype_for_element(list).id(), element);
    case 'TableCrossAxis':
    case 'VerticalListItem':
    case 'HorizontalListItem':
      return _get_ktype_for_element(list);
    default:
      return _get_ktype_for_element(element);
  }
}

interface Header {
  get_static_property(name: string): AuthorValue;
}

/** A section's header shows the row of the group that the section is. */
function section_type(item_type: string, header: Header): string {
  // The header's fn and message make up a single grouping, and the section's type is that of the
  // groups it yields over item_type.
  const [fn, message] = ['fn', 'message'].map((name) => header.get_static_property(name));
  return get_group_by_ktype_id(item_type, [{ fn, message }], []);
}

const nearest_cell = (instance: Instance | null | undefined): Instance | undefined =>
  get_runmode_element_ancestor_instance('GroupItem', instance);

/** The nearest cell that repeats an element of the type: lists may lie in the cells of others. */
function find_cell(type: string, instance: Instance | null | undefined): Instance | undefined {
  let cell = nearest_cell(instance);
  // Going on from the parent of a cell that doesn't match keeps the climb from finding the same
  // cell again; it ends with undefined at the top.
  while (cell && cell.element.parent()?.type() !== type) cell = nearest_cell(cell.parent());
  return cell;
}

function shown_type(type: string, instance: Instance | undefined): string | null {
  const cell = find_cell(type, instance);
  // With a cell, the list is looked for above it. Without one, the search starts at the instance,
  // or past it if that is such a list itself.
  const start = cell ? cell.parent() : above_own_list(type, instance);
  const list = get_runmode_element_ancestor_instance(holders_of(type), start);
  if (!list) return null;
  if (type === 'SectionHeader') {
    // Without a cell, the list's own header instance supplies fn and message, and the group_type
    // is read from that header's parent.
    const header = cell ?? list.state('section_header_instance');
    const item_type = (cell ? list : header?.parent())?.get_static_property('group_type');
    return item_type ? section_type(item_type, header) : null;
  }
  if (type !== 'SelectableListItem') return list.get_static_property('group_type');
  // Static choices count as 'text'; for other styles the list names the type in dynamic_type.
  const is_fixed = list.get_static_property('choices_style') === 'static';
  return is_fixed ? 'text' : list.get_static_property('dynamic_type');
}

/** The types of what repeats elements of the type. */
function holders_of(type: string): string | readonly string[] {
  // A type that isn't repeated by a list is its own holder: the search then looks for an element
  // of that very type.
  if (type === 'TableCrossAxis') return 'Table';
  return type === 'SectionHeader' || LIST_ITEMS.includes(type) ? LIST_TYPES : type;
}

/** What a list asks of the cells around it, its own cells don't answer. */
function above_own_list(type: string, instance: Instance | undefined) {
  const own_type = instance?.element.type() ?? '';
  // For example, a list in LIST_TYPES that asks for one of LIST_ITEMS starts at its parent, so it
  // can't find itself.
  const is_own =
    type === 'TableCrossAxis'
      ? own_type === 'Table'
      : LIST_ITEMS.includes(type) && LIST_TYPES.includes(own_type);
  return is_own ? instance?.parent() : instance;
}
