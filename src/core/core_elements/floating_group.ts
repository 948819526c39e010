/*
 * Defines the floating group, a container whose place depends on its parent. Directly under a page
 * it is attached to the body in run mode, and under any other parent it is added to its container.
 * The root's responsive version further decides whether it can be dragged and whether it goes on
 * the document.
 */
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { start_workflow_field_names } from './core_elements_utilities/element_workflows';
import { check_error_floating_group, floating_field_names } from './shared/floating_groups';
import {
  container_field_names,
  group_element_definition,
  state_value_helper_for_group,
} from './shared/groups';
import { plain_element, press_events } from './shared/plain_element';

/** Right under a reusable element it takes its place in there. */
const added_to_container = (element: GenericElement): boolean =>
  element.parent()?.type() !== 'Page';

/**
 * A missing root or version counts as 0, which leaves the group draggable; version 1 or higher
 * does not.
 */
const not_draggable = (element: GenericElement): boolean =>
  (element.root()?.get_responsive_version() ?? 0) > 0;

export const FloatingGroup: ElementDefinition = {
  ...plain_element,
  display: 'Floating Group',
  category: 'containers',
  glyph_id: 'floating_group',
  list_order: 5,
  supported_platforms: 'both',
  contains_group_data: true,
  can_have_children: true,
  can_fit_width: true,
  can_fit_height: true,
  uses_inset_instead_of_margin: true,
  change_cursor_style_if_clickable: true,
  events: press_events,
  added_to_container,
  // Exactly the groups that added_to_container turns down are attached, and only in run mode.
  attach_to_body: (instance) => instance.run_mode() && !added_to_container(instance.element),
  not_draggable,
  // May be called without an element; that, or an element without a root, gives true.
  goes_on_document: (element) => !element?.root() || not_draggable(element),
  goes_on_document_for_drawing: true,
  get_state_value: state_value_helper_for_group,
  check_for_errors: check_error_floating_group,
  get_private_messages: () => ['child_movement', 'position_element'],
  field_names: {
    ...floating_field_names,
    ...start_workflow_field_names,
    ...container_field_names,
  },
  defaults: { floating_reference: 'top', width: 400, height: 250 },
  property_applications: group_element_definition.property_applications,
  properties_for_new: { container_layout: 'column' },
  updated_default_sizing: { width: 320 },
};
