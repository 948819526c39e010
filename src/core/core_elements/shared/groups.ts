/*
 * Describes a container that carries data of a type chosen by its author. The definition spreads
 * plain_element first, so each entry written after it wins over the inherited one. The field
 * records are exported apart from it, and the group spreads them into its own field_names. A
 * spread copies one level only: a type that copies the definition shares its nested objects, down
 * to the instances in property_applications, and has to replace those rather than change them in
 * place.
 */
import { start_workflow_field_names } from '@/core/core_elements/core_elements_utilities/element_workflows';
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions, ResponsiveContainer } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { _check_for_errors_datasource_set_to_self } from './data_source_check';
import { plain_element, press_events } from './plain_element';

/** Of every container that carries group data. */
export const container_field_names: Record<string, FieldRecord> = {
  group_type: { no_states: true },
  data_source: {},
};

/** How a group gives up its space, and scrolls, on web pages. */
export const group_field_names: Record<string, FieldRecord> = {
  collapse_animation: { default: false, no_states: true },
  animation_type: { default: 'slide', no_states: true },
  overflow_scroll: { default: false, no_states: true },
};

/**
 * The type of the group_data state is whatever the element's group_type property says, so it
 * differs from group to group. For another state the answer is undefined, which leaves its type
 * open here.
 */
export const state_value_helper_for_group = (element: GenericElement, state: string) =>
  state === 'group_data' ? element.get_static_property('group_type') : undefined;

/** Types that build on it begin with a copy. */
export const group_element_definition: ElementDefinition = {
  ...plain_element,
  uses_css_responsive: false,
  can_defer_drawing: false,
  category: 'containers',
  contains_group_data: true,
  can_have_children: true,
  change_cursor_style_if_clickable: true,
  events: press_events,
  get_state_value: state_value_helper_for_group,
  // Hands over the name of the getter as a string, because the check is shared and does not know
  // by itself which one reads this element's data.
  check_for_errors: (element, report) =>
    _check_for_errors_datasource_set_to_self(element, 'get_group_data', report),
  field_names: {
    collapse_when_hidden: { default: false, no_states: true },
    ...group_field_names,
    ...start_workflow_field_names,
    ...container_field_names,
  },
  defaults: { bgcolor: '#FFFFFF', background_style: 'bgcolor', width: 400, height: 250 },
  property_applications: [
    new Dimensions(),
    new Background(),
    new Border(),
    new BoxShadow(),
    new ResponsiveContainer(),
    new ResponsiveElement(),
    new PaddingFields(),
    new Opacity(),
  ],
  properties_for_new: {
    container_layout: 'column',
    min_height_css: '40px',
    min_width_css: '40px',
    single_width: false,
    fit_width: false,
  },
  updated_default_sizing: { width: 280, height: 280 },
};
