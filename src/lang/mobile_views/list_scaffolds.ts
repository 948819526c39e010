import { to_icon_string } from '@/constants/icon_sets';
import { type ElementRecord, element_record } from './element_records';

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

export const new_vertical_list = (): ElementRecord =>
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
