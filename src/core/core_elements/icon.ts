/*
 * Defines the icon element, which can be clicked to start workflows and loads the Font Awesome
 * styles it draws from. Its look comes from the listed property applications, while the glyph, its
 * colour and its spinning are fields of the element.
 */
import { ToolTip } from '@/core/property_applications/behaviours';
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { FontShadow } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { start_workflow_field_names } from './core_elements_utilities/element_workflows';
import { get_default_icon_for_parent } from './shared/icons';
import { font_awesome, plain_element, press_events } from './shared/plain_element';

/**
 * For new icons the function get_default_icon_for_parent is handed over uncalled, so the glyph can
 * depend on where the icon is put; the checkered flag is the field's plain default. The sizes
 * differ too: defaults holds 80 by 80 and updated_default_sizing 30 by 30.
 */
export const Icon: ElementDefinition = {
  ...plain_element,
  category: 'visual elements',
  glyph_id: 'icon',
  list_order: 3,
  keyboard_shortcut: 'I',
  supported_platforms: 'both',
  change_cursor_style_if_clickable: true,
  events: press_events,
  css_files: font_awesome,
  field_names: {
    icon: { default: 'fa fa-flag-checkered' },
    icon_color: { default: '#6676F2', in_style: true },
    spin_icon: {},
    ...start_workflow_field_names,
  },
  styleable_properties: { icon: false },
  transition_properties: { icon_color: 'color' },
  defaults: {
    font_alignment: 'center',
    color: '#6676F2',
    background_style: 'none',
    border_style: 'none',
    border_roundness: 4,
    border_width: 2,
    border_color: '#6B6B6B',
    boxshadow_style: 'none',
    width: 80,
    height: 80,
  },
  property_applications: [
    new Dimensions(),
    new FontShadow(),
    new Border(),
    new BoxShadow(),
    new Background(),
    new ResponsiveElement(),
    new ToolTip(),
    new PaddingFields(),
    new Opacity(),
  ],
  properties_for_new: { icon: get_default_icon_for_parent },
  updated_default_sizing: { width: 30, height: 30 },
  default_states: {},
};
