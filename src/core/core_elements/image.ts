/*
 * Describes the image element as one object of settings, fields and property applications. It
 * starts from the shared plain element, so whatever stands after that spread wins over it. Whether
 * the height can fit is not a fixed setting but is worked out for each element, from its page and
 * from where the picture comes from.
 */
import { ToolTip } from '@/core/property_applications/behaviours';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Border, BoxShadow, Opacity, Rotation } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { start_workflow_field_names } from './core_elements_utilities/element_workflows';
import { plain_element, press_events } from './shared/plain_element';

const fixed = { no_states: true };

/** Whether the author has chosen the picture itself, not where it comes from. */
export function has_static_source(element: GenericElement): boolean {
  // Nothing set, an expression and a static empty string all count as no static source.
  // `get_static` comes last, so it is read only from a value known to be static.
  const source = element.property('src');
  return !source.is_empty() && source.is_static() && source.get_static() !== '';
}

export const Image: ElementDefinition = {
  ...plain_element,
  category: 'visual elements',
  glyph_id: 'image',
  list_order: 4,
  supported_platforms: 'both',
  keep_proportion_resize: true,
  collapse_margin: 500,
  can_fix_aspect_ratio: true,
  // Off mobile, a picture that the author picked rules this out, while one from an expression, or
  // none yet, allows it.
  can_fit_height: (element) => element.root_is_mobile() || !has_static_source(element),
  change_cursor_style_if_clickable: true,
  use_legacy_in_editor: true,
  events: press_events,
  field_names: {
    src: {},
    stretch_or_rescale: { default: 'rescale', ...fixed },
    // Of web pages.
    crop_data: fixed,
    keep_proportion_resize: fixed,

    alt_tag: {},
    editor_preview_image: { no_states: true, only_edit_mode: true },
    ...start_workflow_field_names,
  },
  defaults: { width: 320, height: 240 },
  property_applications: [
    new Dimensions(),
    new Border(),
    new BoxShadow(),
    new ResponsiveElement(),
    new ToolTip(),
    new Rotation(),
    new Opacity(),
  ],
  properties_for_mobile: { single_width: false, min_width_css: '0px', use_aspect_ratio: true },
};
