import { track } from '@/client/analytics';
import { to_icon_string } from '@/constants/icon_sets';
import type { EditedElement } from '@/editor/host';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import { type ElementRecord, element_record, only_one } from './element_records';

/* What the editor puts into a view that becomes a list, and into the items of lists. */

// The items that a user selects are counted from 1, the items of the list's data from 0.

export const list_wrapper_index_to_value = (index: number): number => index + 1;
export const value_to_list_wrapper_index = (value: number): number => Math.max(value - 1, 0);

const list_properties = {
  separators: 'full',
  separator_width: 'hairline',
  separator_color: '#969696',
  separator_inset: 16,
};
const row = (padding_vertical: number) => ({
  container_layout: 'row',
  padding_top: padding_vertical,
  padding_bottom: padding_vertical,
  padding_left: 16,
  padding_right: 16,
});
const new_text = (text: string, more?: object) =>
  element_record('Text', 'Text', { text, font_size: 16, line_height: 1.5, ...more });

const new_item = () =>
  element_record('VerticalListItem', 'List Item', row(12), new_text('List Item'));

const new_vertical_list = (): ElementRecord =>
  element_record('VerticalList', 'Vertical List', list_properties, new_item());

export const new_section_list = (): ElementRecord =>
  element_record(
    'SectionList',
    'Section List',
    list_properties,
    element_record(
      'SectionHeader',
      'Section Header',
      { ...row(4), background_style: 'bgcolor', bgcolor: '#F7F7F7' },
      new_text('Section Header', { font_weight: '600' }),
    ),
    new_item(),
  );

/** A button that shows when an item is swiped towards the other side. */
export const createSwipeActionJSON = (side: 'leading' | 'trailing', order = 1): ElementRecord =>
  element_record('SwipeAction', 'Swipe Action', {
    order,
    icon: to_icon_string({ set: 'fontawesome-6', icon: 'trash-can' }),
    fit_width: true,
    min_width: 0,
    fixed_width: false,
    single_width: false,
    min_width_css: '0px',
    single_height: false,
    swipe_action_side: side,
  });

// Into and out of a view. What makes room for a list comes back when the list goes.

const is_list = (element: GenericElement) =>
  ['VerticalList', 'SectionList'].includes(element.type());

const elements_of = (view: EditedElement) => view.elements().to_array() as EditedElement[];

function add_list(view: EditedElement, type: string, make: () => ElementRecord): void {
  const earlier = view.soft_deleted_elements().find((element) => element.type() === type);
  if (earlier) earlier.restore();
  else add_child(view, only_one(view, make()));
}
const add_child = (parent: EditedElement, record: ElementRecord) =>
  parent.new_child_element(record.id, record);

export const addVerticalList = (view: EditedElement): void =>
  add_list(view, 'VerticalList', new_vertical_list);
export const addSectionList = (view: EditedElement): void =>
  add_list(view, 'SectionList', new_section_list);

export function removeLists(view: EditedElement): void {
  for (const element of elements_of(view)) if (is_list(element)) element.soft_delete();
}
/** Bars and what floats above the view stay. */
export function removeViewElements(view: EditedElement): void {
  for (const element of elements_of(view)) {
    if (is_list(element) || !element.goes_on_document()) element.soft_delete();
  }
}
export function addViewElements(view: EditedElement): void {
  for (const element of view.soft_deleted_elements()) {
    if (!is_list(element) && element.type() !== 'AppBar') element.restore();
  }
}

/** Next to the edge from which the side's actions are swiped in. */
export function addSwipeAction(item: EditedElement, side: 'leading' | 'trailing'): ElementRecord {
  const orders = elements_of(item)
    .filter((element) => element.type() === 'SwipeAction')
    .filter((action) => action.get_static_property('swipe_action_side') === side)
    .map((action): number => action.get_static_property('order') ?? 0);
  const next = side === 'leading' ? Math.max(...orders) + 1 : Math.min(...orders) - 1;
  const record = createSwipeActionJSON(side, orders.length ? next : 0);
  add_child(item, record);
  track('Created New Element', {
    app: or_throw().appname(),
    type: 'SwipeAction',
    action: 'Swipe action added',
  });
  return record;
}
