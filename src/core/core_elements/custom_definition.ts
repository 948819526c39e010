/*
 * Defines the element type at the root of a reusable element: its flags, fields, defaults and the
 * property applications that style it. It starts from `plain_element` and overrides what differs,
 * so the spread has to stay first. Rows, metadata and parameter messages come from functions that
 * are called later, most of them with the root at hand.
 */
import { PaddingFields } from '@/core/property_applications/paddings';
import {
  ResponsiveContainer,
  RootSizing,
  ShortDimensions,
} from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { custom_definition_metadata, custom_definition_rows } from './custom_definition_rows';
import { customParameterMessages } from './shared/custom_parameters';
import { floating_field_names } from './shared/floating_groups';
import { state_value_helper_for_group } from './shared/groups';
import { plain_element } from './shared/plain_element';
import { sheet_field_names } from './shared/sheets';

/**
 * Several fields below refer to this very object and others spread it, so changing it at run time
 * would affect all that share it.
 */
const fixed = { no_states: true };
/**
 * For fields that, besides having no states, matter only in edit mode.
 */
const edit_only = { no_states: true, only_edit_mode: true };

/** The root of a reusable element. What places it takes most of its properties from here. */
export const CustomDefinition: ElementDefinition = {
  ...plain_element,
  supported_platforms: 'both',
  contains_group_data: true,
  always_visible: true,
  can_have_children: true,
  no_margins: true,
  not_draggable: true,
  attach_to_body: false,
  change_cursor_style_if_clickable: false,
  get_state_value: state_value_helper_for_group,
  // Adds to the given object in place; a message of the same name that is already there is
  // replaced.
  add_specific_messages(messages, root) {
    Object.assign(messages, customParameterMessages(root, { isDefinition: true }));
  },
  // The rows depend on the root, for instance on its platform and page folders, so they are built
  // for each call.
  _fields: (root) => custom_definition_rows(root),
  _fields_metadata: () => custom_definition_metadata(),
  field_names: {
    element_type: { default: 'Group', ...fixed },
    group_type: fixed,
    delete_custom_definition: fixed,
    new_responsive: fixed,
    responsive_version: fixed,
    upgrade_responsive_version: edit_only,
    element_version: { default: 0, ...fixed },
    min_width: { default: 0, optional: true, ...fixed },
    use_max_width: fixed,
    max_width: { default: 100, optional: true, ...fixed },
    page_folder: { optional: true, ...edit_only },
    ...floating_field_names,
    ...sheet_field_names,
  },
  defaults: { bgcolor: '#FFFFFF', background_style: 'bgcolor' },
  property_applications: [
    new ShortDimensions(),
    new Background(),
    new Border(),
    new BoxShadow(),
    new RootSizing(),
    new ResponsiveContainer(),
    new PaddingFields(),
    new Opacity(),
  ],
};
