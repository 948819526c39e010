/*
 * Defines a hidden-at-first panel for web pages on top of the shared group definition. Its
 * field_names are built from container_field_names and replace the inherited ones whole, adding
 * the reference element and the offsets from it. The property applications are likewise a list of
 * its own, so an application added to the shared group does not reach this element.
 */
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { ResponsiveContainer, ShortDimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { container_field_names, group_element_definition } from './shared/groups';

/**
 * Marks the reference, both offsets and fixed_width alike.
 */
const fixed = { no_states: true };

/** A panel that opens beside another element of a web page. */
export const GroupFocus: ElementDefinition = {
  ...group_element_definition,
  display: 'Group Focus',
  supported_platforms: 'web',
  glyph_id: 'group_focus',
  list_order: 6,
  starts_hidden: true,
  hidden_on_editor_load: true,
  not_draggable: true,
  goes_on_document: true,
  no_margins: true,
  not_max_adjustable_legacy: true,
  // True only for a negative responsive version. A missing root or version counts as 0 and so does
  // not force a fixed size.
  must_be_fixed_size: (element) => (element.root()?.get_responsive_version() ?? 0) < 0,
  manual_position: false,
  uses_css_responsive: true,
  can_fit_height: true,
  can_animate: true,
  can_defer_drawing: true,
  get_private_messages: () => ['child_movement', 'position_element'],
  styleable_properties: { offset_top: false, offset_left: false },
  field_names: {
    ...container_field_names,
    reference: fixed,
    offset_left: { default: 0, ...fixed },
    offset_top: { default: 0, ...fixed },
    fixed_width: { default: true, ...fixed },
  },
  defaults: { bgcolor: '#E8E8E8', background_style: 'bgcolor', width: 250, height: 100 },
  property_applications: [
    new ShortDimensions(),
    new Background(),
    new Border(),
    new BoxShadow(),
    new ResponsiveElement(),
    new ResponsiveContainer(),
    new PaddingFields(),
  ],
  properties_for_new: {
    container_layout: 'column',
    single_width: false,
    single_height: false,
    min_height_css: '120px',
    min_width_css: '60px',
    max_width_css: '280px',
  },
};
