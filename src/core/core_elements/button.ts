/*
 * Defines the button for web and mobile: its fields, default looks, the styles that can be applied
 * and the starting values of a new one. The fields and naming are shared helpers, and the events
 * come from press_events, so a change there reaches other elements too. The three font
 * applications are given with_label, while the remaining ones take no such argument.
 */
import { BUTTON_PROPERTIES } from '@/constants/layouts';
import { ToolTip } from '@/core/property_applications/behaviours';
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import {
  Background,
  Border,
  BoxShadow,
  Opacity,
  Rotation,
} from '@/core/property_applications/surfaces';
import { Font, FontShadow, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { start_workflow_field_names } from './core_elements_utilities/element_workflows';
import { buttonFieldNames, buttonPropertiesForName, with_label } from './shared/buttons';
import { get_default_icon } from './shared/icons';
import { font_awesome, plain_element, press_events } from './shared/plain_element';

/**
 * Spread into the defaults as it stands and also copied to each side, so one change here reaches
 * both.
 */
const border = {
  border_style: 'none',
  border_roundness: 3,
  border_width: 1,
  border_color: '#7F95EB',
};
/**
 * Four sides by four properties give 16 pairs, such as border_width_top with 1 or
 * border_style_left with 'none'. Object.fromEntries turns them into properties below.
 */
const border_of_sides = ['top', 'left', 'bottom', 'right'].flatMap((side) =>
  Object.entries(border).map(([name, value]) => [`${name}_${side}`, value]),
);

/**
 * New buttons fit their width with a minimum of 60px, but the mobile values switch that off, drop
 * the minimum width to 0px and ask for a height of at least 44px.
 */
export const Button: ElementDefinition = {
  ...plain_element,
  category: 'visual elements',
  glyph_id: 'button',
  list_order: 2,
  supported_platforms: 'both',
  can_fit_width: true,
  can_fit_height: true,
  change_cursor_style_if_clickable: true,
  events: press_events,
  css_files: font_awesome,
  field_names: { ...buttonFieldNames(), ...start_workflow_field_names },
  styleable_properties: { icon: false },
  extra_layout_props: BUTTON_PROPERTIES,
  defaults: {
    font_alignment: 'center',
    font_color: '#FFFFFF',
    background_style: 'bgcolor',
    bgcolor: '#7F95EB',
    ...border,
    ...Object.fromEntries(border_of_sides),
    boxshadow_style: 'none',
    width: 150,
    height: 44,
    use_max_width: true,
    max_width: 100,
    min_width: 50,
  },
  property_applications: [
    new Dimensions(),
    new Font(null, with_label),
    new FontShadow(null, with_label),
    new FontSpacing(null, with_label),
    new Border(),
    new BoxShadow(),
    new Background(),
    new ResponsiveElement(),
    new ToolTip(),
    new Rotation(),
    new PaddingFields(),
    new Opacity(),
  ],
  properties_for_new: {
    // Looked up on reading, so it reflects the default icon at that moment, not at loading.
    get icon() {
      return get_default_icon();
    },
    single_width: false,
    fit_width: true,
    min_width_css: '60px',
  },
  properties_for_mobile: { min_width_css: '0px', fit_width: false, min_height_css: '44px' },
  properties_for_name: buttonPropertiesForName,
};
