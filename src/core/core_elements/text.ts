/*
 * Describes the element type that shows a text: its events, its fields, and the size and look that
 * a new one gets. The object starts from the members of `plain_element`, and a member written here
 * replaces one of the same name. The look comes from the list of property applications, while the
 * fields hold the text itself and how its links and markup are treated.
 */
import { ToolTip } from '@/core/property_applications/behaviours';
import {
  after_text_padding,
  PaddingFields,
  PaddingText,
} from '@/core/property_applications/paddings';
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
import { font_awesome, plain_element, press_events } from './shared/plain_element';

/**
 * Some fields are this very object and others spread it into their own, so changing it in place
 * would reach several fields at once.
 */
const fixed = { no_states: true };

/**
 * `field_names` stands here as a whole: fields that `plain_element` might bring are replaced, not
 * merged with these.
 */
export const Text: ElementDefinition = {
  ...plain_element,
  category: 'visual elements',
  glyph_id: 'type',
  list_order: 1,
  keyboard_shortcut: 'T',
  supported_platforms: 'both',
  can_fit_width: true,
  can_fit_height: true,
  change_cursor_style_if_clickable: true,
  events: press_events,
  css_files: font_awesome,
  field_names: {
    text: { default: '...edit me...' },
    editor_preview_text: { no_states: true, only_edit_mode: true },
    // Of the older web layout, up to the next blank line.
    stretch_to_fit: { default: false, ...fixed },
    cut_off_content: fixed,
    shrink_if_less_high: fixed,

    tag_type: { default: 'normal', in_style: true, ...fixed },
    recognize_links: fixed,
    link_color: { optional: true, ...fixed },
    nofollow: fixed,
    no_bbcode: fixed,
    ...start_workflow_field_names,
  },
  defaults: { width: 100, height: 36 },
  property_applications: [
    new Dimensions(),
    new Font(),
    new FontShadow(),
    new FontSpacing(),
    new PaddingText(),
    new PaddingFields(after_text_padding),
    new Border(),
    new BoxShadow(),
    new Background(),
    new ResponsiveElement(),
    new ToolTip(),
    new Rotation(),
    new Opacity(),
  ],
  properties_for_new: {
    single_width: false,
    fit_width: true,
    min_height_css: '0px',
    min_width_css: '0px',
  },
  properties_for_mobile: { min_height_css: '44px' },
};
