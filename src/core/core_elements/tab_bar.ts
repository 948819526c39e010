/*
 * Defines the bar of tabs in a mobile app and the single tab within it. The bar is a row that
 * holds children and can be neither deleted nor dragged, while a tab can be dragged within its
 * parent and points to a view through target_view. Which tab is selected is not worked out here:
 * it is a state of the tab's instance, which the definition declares, types and lets expressions
 * read. These three places must use the same state name.
 */
import { BUTTON_PROPERTIES } from '@/constants/layouts';
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions, ResponsiveContainer } from '@/core/property_applications/sizes';
import { Background, Border, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { buttonFieldNames } from './shared/buttons';
import { get_default_icon } from './shared/icons';
import { plain_element } from './shared/plain_element';
import { state_message } from './shared/state_message';
import { DEFAULT_TAB_BAR_HEIGHT, DEFAULT_TAB_ITEM_HEIGHT } from './shared/tab_bar_utils';

/** The tabs of an app, which all its views share. */
export const TabBar: ElementDefinition = {
  ...plain_element,
  display: 'Tab Bar',
  category: 'visual elements',
  glyph_id: 'table',
  list_order: 3,
  supported_platforms: 'mobile',
  is_global: true,
  is_pseudo: true,
  is_restricted_container: true,
  always_visible: true,
  cant_delete: true,
  not_draggable: true,
  goes_on_document: true,
  can_fit_width: false,
  can_fit_height: true,
  can_have_children: true,
  change_cursor_style_if_clickable: true,
  standard_container_layout: 'row',
  // Takes no account of the element, so the name carries no number or other mark to tell two bars
  // apart.
  generate_name: () => 'Tab Bar',
  get_orphaned_thumbnail_width: 300,
  get_orphaned_thumbnail_height: 100,
  field_names: { tab_items: { no_states: true, only_edit_mode: true } },
  defaults: {
    bgcolor: 'var(--color_surface_default)',
    background_style: 'bgcolor',
    width: 300,
    height: DEFAULT_TAB_BAR_HEIGHT,
  },
  property_applications: [
    new Dimensions(),
    new Border(),
    new Background(),
    new Opacity(),
    new ResponsiveContainer(),
    new ResponsiveElement(),
    new PaddingFields(),
  ],
};

/**
 * A button in its fields and layout properties, with a look of its own: neither background nor
 * border, and an icon of size 24 above a label of size 10, with a gap of 8. Icon and text share
 * one grey.
 */
export const TabItem: ElementDefinition = {
  ...plain_element,
  display: 'Tab Item',
  category: 'visual elements',
  glyph_id: 'button',
  list_order: 3,
  supported_platforms: 'mobile',
  is_global: true,
  is_pseudo: true,
  is_draggable_within_parent: true,
  can_fit_width: true,
  can_fit_height: true,
  change_cursor_style_if_clickable: true,
  styleable_properties: { icon: false },
  extra_layout_props: BUTTON_PROPERTIES,
  field_names: { target_view: { no_states: true }, ...buttonFieldNames() },
  defaults: {
    width: 100,
    height: DEFAULT_TAB_ITEM_HEIGHT,
    background_style: 'none',
    border_style: 'none',
    button_gap: 8,
    button_type: 'label_icon',
    title: '',
    icon: 'fa fa-star-o',
    icon_placement: 'top',
    icon_size: 24,
    icon_color: '#999999',
    button_vert_alignment: 'center',
    font_family: 'var(--font_default)',
    font_weight: '500',
    font_size: 10,
    font_color: '#999999',
    text_align: 'center',
    line_height: 1.2,
  },
  property_applications: [
    new Dimensions(),
    new Font(),
    new FontSpacing(),
    new Border(),
    new Background(),
    new ResponsiveElement(),
    new PaddingFields(),
    new Opacity(),
  ],
  properties_for_new: {
    // A getter, so the default icon is looked up when the property is read and not while this
    // module loads. Copying these properties with a spread or Object.assign reads it once and
    // fixes the result in the copy.
    get icon() {
      return get_default_icon();
    },
  },

  get_states: () => ['tab_item_selected'],
  // Gives the type of the state, not its value. Any other state is unknown here and gives
  // undefined.
  get_state_value: (_item, state) => (state === 'tab_item_selected' ? 'sys.bool' : undefined),
  add_specific_messages(messages) {
    // The key has the prefix get_, while the state it reads has none. Without an instance the
    // answer is undefined instead of an error.
    messages.get_tab_item_selected = state_message(' is selected', 'sys.bool', (instance) =>
      instance?.state('tab_item_selected'),
    );
  },
};
