/*
 * Defines the ordinary group as the shared group definition plus sizing, drawing and palette
 * entries, which win over inherited ones of the same name.
 */
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { group_element_definition } from './shared/groups';

export const Group: ElementDefinition = {
  ...group_element_definition,
  supported_platforms: 'both',
  glyph_id: 'group',
  list_order: 1,
  keyboard_shortcut: 'G',
  uses_css_responsive: true,
  can_fit_width: true,
  can_fit_height: true,
  starts_variable_width: true,
  can_defer_drawing: true,
  can_animate: true,
  get_private_messages: () => ['child_movement'],
};
