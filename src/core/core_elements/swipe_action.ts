/*
 * Declares a mobile button almost entirely as data. It starts from the plain element and adds the
 * fields shared by buttons, with icon as the default type, and those that start workflows. The
 * defaults hold the look, white text of size 12 on the destructive colour, and properties_for_new
 * adds a trash can, a fitted width and the leading side. Width and minimum width are zero, which
 * leaves room to the content and the padding of 20 on either side. Both text applications are
 * given with_label, so a change to that test reaches font and spacing alike.
 */
import { to_icon_string } from '@/constants/icon_sets';
import { BUTTON_PROPERTIES } from '@/constants/layouts';
import { PaddingFields } from '@/core/property_applications/paddings';
import { Background, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { start_workflow_field_names } from './core_elements_utilities/element_workflows';
import { buttonFieldNames, with_label } from './shared/buttons';
import { font_awesome, plain_element, press_events } from './shared/plain_element';

/** A button behind an entry of a list, which comes into view when the entry is swiped aside. */
export const SwipeAction: ElementDefinition = {
  ...plain_element,
  display: 'Swipe Action',
  category: 'visual elements',
  glyph_id: 'button',
  list_order: 2,
  supported_platforms: 'mobile',
  is_pseudo: true,
  always_visible: true,
  not_draggable: true,
  is_draggable_within_parent: true,
  can_fit_width: true,
  can_fit_height: true,
  change_cursor_style_if_clickable: true,
  events: press_events,
  css_files: font_awesome,
  extra_layout_props: BUTTON_PROPERTIES,
  field_names: {
    ...buttonFieldNames({ default_type: 'icon' }),
    ...start_workflow_field_names,
    collapse_when_hidden: { default: false, no_states: true },
    button_single_item_vert_alignment: { default: 'center' },
  },
  defaults: {
    font_alignment: 'center',
    font_size: 12,
    button_vert_alignment: 'center',
    button_single_item_vert_alignment: 'center',
    font_color: '#FFFFFF',
    background_style: 'bgcolor',
    bgcolor: 'var(--color_destructive_default)',
    width: 0,
    min_width: 0,
    icon_placement: 'top',
    padding_left: 20,
    padding_right: 20,
    text: 'Delete',
  },
  property_applications: [
    new Font(null, with_label),
    new FontSpacing(null, with_label),
    new Background(),
    new PaddingFields(),
    new Opacity(),
  ],
  properties_for_new: {
    icon: to_icon_string({ set: 'fontawesome-6', icon: 'trash-can' }),
    fit_width: true,
    fixed_width: false,
    single_width: false,
    min_width: 0,
    swipe_action_side: 'leading',
  },
  // Offers no property to name the element by. It stands after the spread of plain_element, so it
  // wins over an entry of the same key from there.
  properties_for_name: () => [],
};
