/*
 * Defines the mobile lists and their entries by layers of object spreads: `list` adds the data
 * handling to `plain_element`, `main_list` narrows it for the views that are lists themselves, and
 * the exported definitions change a few keys on top. A later key replaces an earlier one whole,
 * without merging nested objects. Data enters through `register`, which ties the state `list_data`
 * to the property `data_source`; `get_states` announces that state.
 */
import { ViewType } from '@/constants/mobile_views';
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { by_id, element_record } from '@/lang/mobile_views/element_records';
import { list_item } from './shared/list_item';
import {
  add_list_data_message,
  loading_message,
  state_value_helper_for_list,
} from './shared/lists';
import { plain_element } from './shared/plain_element';

const fixed = { no_states: true };

/**
 * Only a base for the definitions below. Nested values such as the empty `events` are shared by
 * reference among the lists built from it, so none of them may be changed in place.
 */
const list: ElementDefinition = {
  ...plain_element,
  supported_platforms: 'mobile',
  change_cursor_style_if_clickable: true,
  can_have_children: true,
  draws_own_children: true,
  events: [],
  get_states: () => ['list_data'],
  get_state_value: state_value_helper_for_list,
  register(instance) {
    // Handed over as a function, so that the state can follow the source instead of keeping its
    // first value. An undefined result becomes null.
    instance.state('list_data', () => evaluate_property(instance, 'data_source') ?? null);
  },
  add_specific_messages(messages, element) {
    add_list_data_message(messages, element);
    messages.get_loading_status = loading_message;
  },
};

/** The one list of a view, which comes and goes with the view's type. */
const main_list: ElementDefinition = {
  ...list,
  is_pseudo: true,
  cant_delete: true,
  not_draggable: true,
  not_resizable: true,
  goes_on_document: true,
  standard_container_layout: 'column',
  field_names: {
    separators: { default: 'none', in_style: true },
    separator_width: { default: 'hairline', in_style: true },
    separator_color: { default: '#969696', in_style: true },
    separator_inset: { default: 16, in_style: true },
    use_item_gap: { default: false, ...fixed },
    item_row_gap: { default: 0 },
    group_type: fixed,
  },
  property_applications: [new PaddingFields()],
};

/**
 * Makes a condition that compares the root's `view_type` with the given one. Without a root,
 * undefined is compared with a string, so the condition is false and doesn't throw.
 */
const of_views =
  (view_type: string): ElementDefinition['condition'] =>
  (root) =>
    root?.get_static_property('view_type') === view_type;

export const VerticalList: ElementDefinition = {
  ...main_list,
  display: 'Vertical List',
  condition: of_views(ViewType.VERTICAL_LIST),
};

/** Its entries stand in groups, each under a header. */
export const SectionList: ElementDefinition = {
  ...main_list,
  display: 'Section List',
  condition: of_views(ViewType.SECTION_LIST),
};

/** Cards in a row that scrolls sideways, among the other elements of a view. */
export const HorizontalList: ElementDefinition = {
  ...list,
  display: 'Horizontal List',
  is_restricted_container: true,
  standard_container_layout: 'row',
  property_applications: [
    new PaddingFields(),
    new ResponsiveElement(),
    new Dimensions(),
    new Opacity(),
    new Background(),
    new Border(),
  ],
  properties_for_new: {
    single_width: false,
    min_width_css: '0px',
    single_height: true,
    min_height_css: '150px',
    padding_left: 16,
    padding_right: 16,
    use_item_gap: true,
    item_row_gap: 6,
  },
  // `new_card` is a constant declared further down, so it can be called only later, from inside
  // this function, and not while this object is being built.
  generate_default_children: () => by_id(new_card()),
};

/**
 * Builds its records anew at each call, so the property objects of two cards are never the same
 * ones.
 */
const new_card = () =>
  element_record(
    'HorizontalListItem',
    'List Item',
    {
      container_layout: 'column',
      use_gap: 'true',
      row_gap: 4,
      single_width: true,
      min_width_css: '160px',
      border_style: 'solid',
      border_roundness: 10,
      border_color: '#999999',
      padding_top: 12,
      padding_bottom: 16,
      padding_left: 16,
      padding_right: 16,
    },
    element_record('Text', 'Text', {
      text: 'List Item',
      fit_height: true,
      font_size: 16,
      line_height: 1.5,
    }),
    element_record('Text', 'Text', {
      text: 'This is an example of some supporting text. You can add/delete elements to design this card however you’d like.',
      fit_height: true,
      line_height: 1.3,
      font_color: '#999999',
      font_size: 12,
    }),
  );

/**
 * A copy, so that the cursor flag doesn't reach the shared `list_item`.
 */
const template: ElementDefinition = { ...list_item, change_cursor_style_if_clickable: true };

export const SectionHeader: ElementDefinition = {
  ...template,
  display: 'Section Header',
  contains_group_data: true,
  only_fixed_or_fit_height: true,
  no_width: true,
};

/**
 * The `field_names` here take the place of any that `list_item` brings; a field added there won't
 * show up in this entry by itself.
 */
export const VerticalListItem: ElementDefinition = {
  ...template,
  display: 'Vertical List Item',
  only_fixed_or_fit_height: true,
  no_width: true,
  field_names: {
    allow_leading_full_swipe: { default: true },
    allow_trailing_full_swipe: { default: true },
  },
};

/**
 * Sized the other way round from the two entries above: they have no width and a fixed or fitting
 * height, this one fits its width and may fill the height.
 */
export const HorizontalListItem: ElementDefinition = {
  ...template,
  display: 'Horizontal List Item',
  only_fixed_or_fill_height: true,
  only_fixed_or_fit_width: true,
};
