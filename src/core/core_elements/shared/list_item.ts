/*
 * Defines the element that stands for one entry of a list, with its styling, press events and
 * workflow fields. The spread of plain_element comes first, so the keys written after it win. Its
 * register hook is marks_cells_of_list, which writes the layout type onto the instance it is
 * given.
 */
import { start_workflow_field_names } from '@/core/core_elements/core_elements_utilities/element_workflows';
import type { ElementInstance } from '@/core/element_instance';
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions, ResponsiveContainer } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { plain_element, press_events } from './plain_element';

/** Tells the cells how they are repeated. */
export const marks_cells_of_list = (instance: ElementInstance): void => {
  // Object.assign sets the field without ElementInstance having to declare it. A value already
  // there is overwritten, so marking twice changes nothing.
  Object.assign(instance, { repeating_layout_type: 'List' });
};

/** What a list repeats for each of its entries. */
export const list_item: ElementDefinition = {
  ...plain_element,
  supported_platforms: 'mobile',
  can_have_children: true,
  is_pseudo: true,
  is_repeating: true,
  cant_delete: true,
  not_draggable: true,
  events: press_events,
  field_names: start_workflow_field_names,
  property_applications: [
    new Border(),
    new BoxShadow(),
    new Background(),
    new Dimensions(),
    new PaddingFields(),
    new Opacity(),
    new ResponsiveElement(),
    new ResponsiveContainer(),
  ],
  register: marks_cells_of_list,
};
