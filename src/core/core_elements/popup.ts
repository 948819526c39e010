/*
 * Describes the popup, a container that starts hidden, sits on the document rather than in the
 * page's flow, and is modal. It borrows its group data, container and greyout fields from shared
 * helpers, and its errors and state values from the group helpers. A reusable element of type
 * 'Popup' takes `modal`, `goes_on_document` and other listed behaviour from its base; since no
 * `goes_on_document_for_drawing` is set here, that falls back to true.
 */
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { ResponsiveContainer, ShortDimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { start_workflow_field_names } from './core_elements_utilities/element_workflows';
import { _check_for_errors_datasource_set_to_self } from './shared/data_source_check';
import { container_field_names, state_value_helper_for_group } from './shared/groups';
import { plain_element } from './shared/plain_element';
import { greyout_field_names } from './shared/popups';

/** A container that opens above a web page. */
export const Popup: ElementDefinition = {
  ...plain_element,
  category: 'containers',
  glyph_id: 'popup',
  list_order: 4,
  supported_platforms: 'web',
  starts_hidden: true,
  hidden_on_editor_load: true,
  contains_group_data: true,
  can_have_children: true,
  can_animate: true,
  can_fit_width: true,
  can_fit_height: true,
  goes_on_document: true,
  modal: true,
  not_draggable: true,
  no_margins: true,
  not_max_adjustable_legacy: true,
  change_cursor_style_if_clickable: true,
  events: ['ButtonClicked', 'PopupClosed', 'PopupOpened', 'ElementPressed'],
  get_state_value: state_value_helper_for_group,
  // A popup holds group data of its own, so the check is made on `get_group_data`, the property
  // that supplies it.
  check_for_errors: (element, report) =>
    _check_for_errors_datasource_set_to_self(element, 'get_group_data', report),
  // The opening and closing messages are listed as private here, separate from the workflow events
  // above.
  get_private_messages: () => [
    'popup_opened',
    'popup_closed',
    'child_movement',
    'position_element',
  ],
  field_names: {
    ...start_workflow_field_names,
    ...greyout_field_names,
    ...container_field_names,
  },
  defaults: {
    bgcolor: '#FFFFFF',
    background_style: 'bgcolor',
    border_style: 'none',
    border_roundness: 3,
    boxshadow_style: 'outset',
    boxshadow_horizontal: 2,
    boxshadow_vertical: 2,
    boxshadow_blur: 4,
    boxshadow_color: '#000000',
    width: 500,
    height: 350,
  },
  property_applications: [
    new ShortDimensions(),
    new Border(),
    new BoxShadow(),
    new Background(),
    new ResponsiveElement(),
    new ResponsiveContainer(),
    new PaddingFields(),
    new Opacity(),
  ],
  properties_for_new: {
    container_layout: 'column',
    single_width: false,
    fit_width: true,
    min_width_css: '296px',
    min_height_css: '296px',
  },
  updated_default_sizing: { width: 320, height: 320 },
};
