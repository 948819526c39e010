import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import {
  Background,
  Border,
  BoxShadow,
  Opacity,
  Rotation,
} from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { start_workflow_field_names } from './core_elements_utilities/element_workflows';
import { plain_element, press_events } from './shared/plain_element';

/** A box without content. */
export const Shape: ElementDefinition = {
  ...plain_element,
  category: 'visual elements',
  glyph_id: 'rectangle',
  list_order: 5,
  keyboard_shortcut: 'R',
  supported_platforms: 'both',
  can_fix_aspect_ratio: true,
  change_cursor_style_if_clickable: true,
  events: press_events,
  field_names: {
    // Of the older web layout.
    keep_proportion_resize: { no_states: true },
    ...start_workflow_field_names,
  },
  defaults: { bgcolor: '#DEDEDE', background_style: 'bgcolor', width: 150, height: 150 },
  property_applications: [
    new Dimensions(),
    new Background(),
    new Border(),
    new BoxShadow(),
    new Rotation(),
    new ResponsiveElement(),
    new Opacity(),
  ],
};
